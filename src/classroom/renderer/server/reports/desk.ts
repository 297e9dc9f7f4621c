import { sha256 } from '@/common/sha256';
import type { Id } from '@/common/socialNetwork';
import { report } from '@/framework/renderer';
import { ReportResult, type ValueOf } from '../../../common/classroomEnums';
import type { Result } from '../../../common/records';
import { lesson } from './lesson';

type Outcome = ValueOf<typeof ReportResult>;

interface Timed {
  /** Milliseconds. */
  delay: number;
  result: Outcome;
}

const { SUCCEED, FAILED } = ReportResult;

/** What went wrong; nothing for a result that is none. */
const failure = (result?: Result) =>
  result?.resultCode ? { resultCode: result.resultCode, resultDesc: result.resultDesc } : {};

const outcome = (result?: Result) => ({ result: result?.resultCode ? FAILED : SUCCEED, ...failure(result) });

/** The same event in the catalogue of products and in that of operations. */
function reportBoth(eventIds: [string, string], label: string, body: Record<string, unknown>): void {
  for (const eventId of eventIds) report(eventId, label, body);
}

/** Classes, courses and the way to teaching. A `Result` is what the server has answered. */
export const deskReports = {
  reportCreateClass(result: Outcome, schoolClass?: { name: string }, error?: Result): void {
    const details = result === FAILED ? failure(error) : {};
    const body = { result, ...(schoolClass && { className: schoolClass.name }), ...details };
    reportBoth(['12020601', '671810601'], 'CreateClass', body);
  },
  reportDeleteMember(classId: Id, groupId: Id, error?: Result): void {
    report('12020603', 'DeleteMember', { classId, groupId, ...outcome(error) });
  },
  reportModifyClassName(classId: Id, error?: Result): void {
    report('12020604', 'ModifyClassName', { classId, ...failure(error) });
  },
  /** 1: who knows the class's number may join. */
  reportJoinClassSet(classId: Id, isOn: 0 | 1, error?: Result): void {
    report('12020605', 'JoinClassSet', { classId, switch: isOn, ...outcome(error) });
  },
  reportCopyClass(classId: Id, error?: Result): void {
    report('12020606', 'CopyClass', { classId, ...outcome(error) });
  },
  reportApplyClass(classId: Id, result?: number): void {
    report('12020607', 'ApplyJoinClass', { classId, result: result || -1 });
  },
  reportDismissClass(result: Outcome, classId: Id, answer?: Result): void {
    report('12020609', 'DismissClass', { classId, result, ...failure(answer) });
  },
  reportExistClass(result: Outcome, classId: Id, answer?: Result): void {
    report('12020610', 'ExistClass', { classId, result, ...failure(answer) });
  },
  async reportUpdateClassTeachers(result: Outcome, classId: Id, request?: { userIdList: string[] }, answer?: Result): Promise<void> {
    const teacherList = await Promise.all((request?.userIdList ?? []).map(sha256));
    const body = { classId, result, ...(teacherList.length && { teacherList }), ...failure(answer) };
    report('12020611', 'UpdateClassTeachers', body);
  },
  reportOpenClassInfo(body: Timed & { classId: Id }): void {
    report('671810602', 'OpenClassInfo', { ...body });
  },

  reportCreateCourse(result: Outcome): void {
    reportBoth(['12020701', '671810701'], 'CreateCourse', { result });
  },
  reportCreateSection(result: Outcome): void {
    report('12020703', 'CreateSection', { result });
  },
  reportDeleteCourse(result: Outcome, courseId: Id, answer?: Result): void {
    report('12020705', 'DeleteCourse', { result, courseId, ...failure(answer) });
  },
  reportTeacherEnterCourse(courseId: Id, result: Outcome): void {
    reportBoth(['12020801', '671810801'], 'TeacherEnterCourse', { courseId, result });
  },
  reportEnterClassroom(body: Timed): void {
    report('671810001', 'EnterClassroom', { ...body });
  },
  reportViewPlayBack(body: Timed & { courseId: Id }): void {
    report('671810803', 'ViewPlayBack', { role: lesson().roleInCurrentSeries, ...body });
  },
  reportPlayBackCatton(courseId: Id): void {
    report('671810804', 'PlayBackCatton', { courseId });
  },
  reportComplain(result: Outcome, objectType: number, category: number | undefined, objectId: Id, answer?: Result): void {
    report('12020901', 'ComplainCourse', { result, objectType, objectId, category, ...failure(answer) });
  },

  /** `source` is one of `AccreditationSource`. */
  reportGoAccreditation(source: number, result: Outcome, reason?: string): void {
    const body = { source, result, ...(result === FAILED && { reason }) };
    reportBoth(['12020501', '671810501'], 'GoAccreditation', body);
  },
  reportTrialApplication(source: number, result: Outcome): void {
    reportBoth(['12020502', '671810502'], 'TrialApplication', { source, result });
  },
};
