import type { Answer, TeacherStatus } from '../../../common/records';
import { request } from '../request';
import { bodyOf, resultOf, type With } from './answers';
import { classroomApiPaths as paths } from './paths';

interface Applicable {
  applicable: boolean;
  /** 1: a child's account. */
  reason?: number;
  reasonDescrption?: string;
  needRealName: boolean;
  needSignAgreement: boolean;
  needUploadCertificate: boolean;
}

export interface TrialDays {
  trialDay: number;
  /** Most people in a lesson. */
  numberLimit: number;
  dataRetention: number;
  assertRetention: number;
}

interface CertificateTypes {
  certificates: { certificateId: string; certificateName: string; description: string }[];
}

/** The way to teaching. */
export const teacherCalls = {
  getTeacher: () =>
    resultOf(
      'get teacher Application Status',
      request.get<With<TeacherStatus & { organizations: { orgId: string; orgName: string }[] }>>(paths.getTeacher),
    ),

  isTeacherApplicable: () => bodyOf('isTeacherApplicable', request.get<With<Applicable>>(paths.isTeacherApplicable)),

  createTeacherApplication: (form: FormData) =>
    resultOf('create Teacher Application', request.post<Answer>(paths.createTeacherApplicationV2, form)),

  getCertificateType: () =>
    resultOf('get CertificateType List', request.get<With<CertificateTypes>>(paths.getCertificateType)),

  getTrialDays: () => resultOf('get TrialDays', request.get<With<TrialDays>>(paths.getTrialDaysUrl)),

  getSignStatus: (given: { country: string; language: string; agreements: number[] }) =>
    resultOf('teacher get Sign Status', request.post<With<{ areementToSign: { url: string }[] }>>(paths.getSignStatus, given)),

  /** `rtnCode` 0: signed. The agreements are those that `getSignStatus` has given. */
  signAgreement: (given: { areementToSign: unknown }) =>
    bodyOf('sign agreement', request.post<{ rtnCode: number }>(paths.signAgreement, given)),

  scanId: (pictures: FormData) =>
    resultOf('scanId RealName', request.post<With<{ cipherId: string; name: string }>>(paths.scanId, pictures)),

  verifyRealName: (given: { cipherId: string; name: string }) =>
    resultOf('verify RealName', request.post<Answer>(paths.verify, given)),

  /** `rtnCode` 0: answered; `status` 1: verified. */
  getRealNameStatus: () =>
    bodyOf('get realName Status', request.post<{ rtnCode: number; rtnDesc: string; status: number }>(paths.realNameStatus)),
};
