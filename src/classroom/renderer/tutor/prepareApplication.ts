import { ACCOUNT } from '@/framework/common/account';
import { injector, scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';
import { AccreditationSource, ReportResult, TeacherType, type ValueOf } from '../../common/classroomEnums';
import { TUTOR_AGREEMENT } from '../../common/records';
import { api } from '../server/api';
import { classroomEventBus, type ClassroomEvents } from '../server/eventBus';
import { classroomReporter } from '../server/reports';
import { useClassroomStore } from '../server/store';
import { gateWay, type SettleInPage } from './gate';
import { tellFailure } from '../components/tell';

type TeacherType = ValueOf<typeof TeacherType>;

const log = scopedLogger('prepareApplication', 'classroom');
const { FOMAL, TRIAL, SUPPLEMENT } = TeacherType;
const { AUTOMATIC } = AccreditationSource;

/** Milliseconds in which the person reads that their trial has begun, before the client goes on with what they wanted. */
const READING = 1000;

interface Dialog {
  open(page: SettleInPage): void;
  close(): void;
  /** The person has closed it since the operation began: they don't want to go on. */
  isLeft(): boolean;
}

/** How somebody applies. Each operation ends when the person has the next word. */
export function prepareApplication({ open, close, isLeft }: Dialog) {
  const store = useClassroomStore();

  const reportFailure = (reason: string) =>
    classroomReporter.reportGoAccreditation(AUTOMATIC, ReportResult.FAILED, reason);

  /** Starts an application: finds out what the service still needs, and leads the person through it. */
  async function startApplication(kind: TeacherType): Promise<void> {
    store.trialStatus = kind;
    const answer = await api.isTeacherApplicable().catch(() => undefined);
    if (!answer) {
      tellFailure(answer);
      return reportFailure('isTeacherApplicable request timeout or response is null');
    }
    if (!answer.applicable) {
      const isChildOnTrial = kind === TRIAL && answer.reason === 1;
      const text = isChildOnTrial ? i18n.t('KVT_Trial_Apply_Not_Adult') : answer.reasonDescrption;
      if (text) toast(text, 'error');
      else tellFailure(answer);
      return reportFailure(text ?? String(answer.result?.resultCode));
    }
    // Who is on trial proves the rest when they want to be certified.
    const isOnTrial = kind === SUPPLEMENT && store.currentTeacherType === TRIAL;
    store.updatedApplyCondition({
      needSignAgreement: answer.needSignAgreement,
      needRealName: answer.needRealName && !isOnTrial,
      needUploadCertificate: answer.needUploadCertificate && !isOnTrial,
    });
    await (kind === TRIAL ? handleTrialApplication() : handleFormalApplication());
  }

  async function handleTrialApplication(): Promise<void> {
    if (store.needSignAgreement && !(await getAgreementSignStatus())) return;
    if (isLeft()) return;
    if (store.needSignAgreement) open('SignAgreement');
    else await trialTeacherApplication();
  }

  async function trialTeacherApplication(): Promise<void> {
    const form = new FormData();
    form.append('requestBody', JSON.stringify({ applyChannel: 1 }));
    form.append('trialStatus', String(TRIAL));
    const answer = await api.createTeacherApplication(form).catch(() => undefined);
    if (answer?.result.resultCode !== 0 && !(await mayTeach(answer, false))) {
      return classroomReporter.reportTrialApplication(AUTOMATIC, ReportResult.FAILED);
    }
    store.updatedApplyCondition({ isTeacher: true, teacherEnableStatus: 1 });
    const next = store.eventBeforeApply as keyof ClassroomEvents | '';
    if (next) setTimeout(() => (classroomEventBus.emit as (event: string) => void).call(classroomEventBus, next), READING);
    toast(i18n.t('KVT_Trial_Apply_Success'), 'success');
    close();
    classroomReporter.reportTrialApplication(AUTOMATIC, ReportResult.SUCCEED);
  }

  /**
   * Whether somebody teaches already whose application was refused: an earlier one may have been taken, and its answer lost.
   * All others are told why it was refused.
   */
  async function mayTeach(refusal: unknown, fromTrial: boolean): Promise<boolean> {
    const teacher = refusal ? await api.getTeacher().catch(() => undefined) : undefined;
    const way = teacher && gateWay(teacher, fromTrial);
    if (way === 'SettleInApplying' || way === 'SettleInStop') open(way);
    else if (way !== 'pass') tellFailure(refusal);
    return way === 'pass';
  }

  async function handleFormalApplication(): Promise<void> {
    if (store.needSignAgreement && !(await getAgreementSignStatus())) return;
    if (await checkRealName()) await formalApplication();
  }

  /** False when it can't be told whether the person has proved their identity. */
  async function checkRealName(): Promise<boolean> {
    if (!store.needRealName) return true;
    const answer = await api.getRealNameStatus().catch(() => undefined);
    if (!answer) {
      tellFailure(answer);
      reportFailure('realNameStatus request timeout or response is null');
      return false;
    }
    const { rtnCode, rtnDesc, status } = answer;
    if (rtnCode !== 0) {
      log.error('real-name status:', rtnCode, rtnDesc, status);
      toast(i18n.t('KVT_Liveportal_Application_QueryRealNameFailed'), 'error');
      reportFailure(String(rtnCode));
      return false;
    }
    store.isRealName = status === 1;
    store.needRealName = !store.isRealName;
    return true;
  }

  async function formalApplication(): Promise<void> {
    if (isLeft()) return;
    if (store.needSignAgreement || store.needRealName || store.needUploadCertificate) open('SettleInStep');
    else await submitFormalApplication();
  }

  async function submitFormalApplication(): Promise<void> {
    const { contact, certificatesFileList = [] } = store.needUploadCertificate ? store.qualification : {};
    const form = new FormData();
    for (const file of certificatesFileList) form.append('photos', file);
    form.append('requestBody', JSON.stringify({ applyChannel: 1, trialStatus: FOMAL, contact: contact || undefined }));
    const answer = await api.createTeacherApplication(form).catch(() => undefined);
    if (answer?.result.resultCode === 0) open('SettleInApplying');
    else if (await mayTeach(answer, true)) close();
  }

  /** Finds out where the agreement is, or that nothing is to be signed. False when the service doesn't say. */
  async function getAgreementSignStatus(): Promise<boolean> {
    const tell = (event: string, result: unknown) =>
      classroomReporter.reportDevEvent('SettleIn', 'reGetSignStatus', event, result);
    const country = injector.get(ACCOUNT)!.getAccountInfo().userInfo.homeCountry || 'CN';
    tell('getSignStatus start', '');
    const request = { country, language: i18n.locale, agreements: [TUTOR_AGREEMENT] };
    const answer = await api.getSignStatus(request).catch(() => undefined);
    if (answer?.result.resultCode !== 0) {
      tellFailure(answer);
      tell('getSignStatus failed', answer?.result ?? 'getSignStatus request timeout or response is null');
      if (answer) reportFailure(String(answer.result.resultCode));
      return false;
    }
    tell('getSignStatus start', 'success');
    const agreementUrl = answer.areementToSign.map(({ url }) => url).filter(Boolean).at(-1) ?? '';
    const isSigned = !agreementUrl;
    store.updatedApplyCondition({
      agreementList: answer.areementToSign,
      agreementUrl,
      isSigned,
      needSignAgreement: !isSigned,
    });
    return true;
  }

  return { startApplication, trialTeacherApplication, submitFormalApplication };
}
