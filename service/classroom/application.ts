import { createHmac } from 'node:crypto';
import { RESULT_CODE, TUTOR_AGREEMENT } from '@/classroom/common/records';
import { pictureTypeOf } from '@/common/pictureType';
import { isMinor } from '@/framework/common/account';
import { textsIn } from '../langs';
import type { AgreementKey } from '../record';
import { Refusal } from '../refusal';
import type { Call, Operations } from './call';
import { isUnderReview, TRIAL } from './school';

const SCHOOL = '/edu/edge/ecocs';
const AGREEMENT = '/edu/edge/user-info-service/v1/agreement';
const REAL_NAME = '/edu/edge/user/v1/realName';

const CHILD_ACCOUNT = 1;
const OTHER_NAME = 1142886403;

const CERTIFICATES = ['tutor.teachingCertificate', 'tutor.degree', 'tutor.otherCertificate'] as const;

const refusal = (description: string) => new Refusal(RESULT_CODE.NOT_ALLOWED, description);

const agreementOf = ({ account }: Call): AgreementKey => ({
  agrType: TUTOR_AGREEMENT,
  branchId: 0,
  country: account.country,
});

/** What the service still expects before somebody may teach for good. */
function needsOf(call: Call) {
  const { school, userId } = call;
  const status = school.tutors.get(userId);
  const signature = call.context.record.agreements.signature(userId, agreementOf(call));
  const isCertified = isUnderReview(status) || (status.approveStatus === 1 && status.trialStatus === 0);
  return {
    needSignAgreement: !signature || signature.needSign,
    needRealName: !school.tutors.isVerified(userId),
    needUploadCertificate: !isCertified,
  };
}


async function mustBePictures(files: readonly File[]): Promise<void> {
  const types = await Promise.all(files.map(pictureTypeOf));
  if (!types.every(Boolean)) throw refusal('A file is no picture');
}

/** Somebody on trial may not begin another one, unless the service offers it again. */
function startTrial({ school, userId }: Call): object {
  const { approveStatus, trialStatus, enableStatus } = school.tutors.get(userId);
  const isFree = enableStatus === 2 || (approveStatus <= 0 && trialStatus === 0);
  if (!isFree) throw refusal('There is no trial for this user');
  school.tutors.startTrial(userId);
  return {};
}

async function applyFormally(call: Call): Promise<object> {
  const { school, userId } = call;
  const { approveStatus, enableStatus } = school.tutors.get(userId);
  if (approveStatus === 1 && enableStatus === 0) throw refusal('This tutor is disabled');
  const { needRealName, needUploadCertificate } = needsOf(call);
  const photos = call.files('photos');
  if (needRealName || (needUploadCertificate && !photos.length)) throw refusal('Something is still needed');
  await mustBePictures(photos);
  school.tutors.apply(userId);
  return {};
}

/** The same text each time, and no use for anybody else. */
const cipherId = ({ context, userId }: Call) =>
  createHmac('sha256', context.record.secret('classroom')).update(`identity ${userId}`).digest('base64url');

/** The way to teaching: agreement, identity, certificates. */
export const applicationOperations: Operations = {
  [`GET ${SCHOOL}/v1/teacher/applicable`](call) {
    if (!isMinor(call.account.ageGroup)) return { applicable: true, ...needsOf(call) };
    return { applicable: false, reason: CHILD_ACCOUNT, reasonDescrption: textsIn(call.language)['tutor.noChildren'], ...needsOf(call) };
  },

  [`GET ${SCHOOL}/v1/teacher/trialDays`]: () => TRIAL,

  [`GET ${SCHOOL}/v1/teacher/certificateType`]: ({ language }) => ({
    certificates: CERTIFICATES.map((key, index) => {
      const certificateName = textsIn(language)[key];
      return { certificateId: String(index + 1), certificateName, description: certificateName };
    }),
  }),

  [`POST ${SCHOOL}/v2/teacher/application`](call) {
    if (isMinor(call.account.ageGroup) || needsOf(call).needSignAgreement) throw refusal('This user may not apply, or not yet');
    return call.text('trialStatus') === '1' ? startTrial(call) : applyFormally(call);
  },

  [`POST ${AGREEMENT}/signStatus`](call) {
    if (!call.list('agreements').some((type) => Number(type) === TUTOR_AGREEMENT) || !needsOf(call).needSignAgreement) return { areementToSign: [] };
    const { language } = call;
    const url = `${call.context.addresses.WEB}/agreement/tutor?language=${language}`;
    return { areementToSign: [{ ...agreementOf(call), language, url }] };
  },

  [`POST ${AGREEMENT}/sign`](call) {
    if (!call.list('areementToSign').some(({ agrType }) => agrType === TUTOR_AGREEMENT)) throw refusal('Nothing is signed');
    call.context.record.agreements.sign(call.userId, agreementOf(call), call.language);
    return { rtnCode: RESULT_CODE.OK };
  },

  [`POST ${REAL_NAME}/getStatus`]: ({ school, userId }) => ({
    rtnCode: RESULT_CODE.OK,
    rtnDesc: 'success',
    status: Number(school.tutors.isVerified(userId)),
  }),

  async [`POST ${REAL_NAME}/scanId`](call) {
    const photos = call.files('photos');
    if (photos.map(({ name }) => name).join() !== 'FRONT,BACK') throw refusal('A side of the ID card is missing');
    await mustBePictures(photos);
    return { cipherId: cipherId(call), name: call.account.nickname };
  },

  [`POST ${REAL_NAME}/verify`](call) {
    if (call.text('cipherId') !== cipherId(call)) throw refusal('This ID card was never read');
    if (call.text('name') !== call.account.nickname) throw new Refusal(OTHER_NAME, 'The name differs from the ID card');
    call.school.tutors.verify(call.userId);
    return {};
  },
};
