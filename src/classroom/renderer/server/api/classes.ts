/*
 * Holds the requests about classes, their members and their teachers. Plain reads go through
 * `bodyOf`, which asks only for a body, so callers have to look at the result code themselves.
 * Most changes go through `changeOf` inside `reported`: a missing answer first raises the event
 * that makes pages ask again, then is reported as failed, and then reaches the caller as an error.
 */
import type { HttpResponse } from '@/framework/common/http';
import { ReportResult } from '../../../common/classroomEnums';
import type { Answer, ClassRole, Result } from '../../../common/records';
import { classroomReporter as reporter } from '../reports';
import { request } from '../request';
import { bodyOf, changeOf, reported, resultOf, type With } from './answers';
import { classroomApiPaths as paths } from './paths';

const { SUCCEED, FAILED } = ReportResult;

export interface ClassItem {
  classId: string;
  className: string;
  groupId: string;
  totalMemberCount: number;
  role: ClassRole;
}

export interface ClassMember {
  userId: string;
  role: ClassRole;
  userNickname: string;
  /** The name in the class. */
  mbNickName: string;
  imageURL: string;
}

export interface ClassSearchResult {
  className: string;
  displayId: string;
  classIcon: string;
  creatorName: string;
  creatorPortrait: string;
  groupId: string;
  isAlreadyIn: boolean;
  /** The class's id is the second field between "|". */
  classDetailUri: string;
}

/**
 * Any code but 0 is a failure, including the -1 that `reported` passes on when no answer came.
 */
const outcomeOf = ({ resultCode }: Result) => (resultCode ? FAILED : SUCCEED);

/** Leaving or disbanding a class: no answer is false, never an error. */
async function end(way: 'dismiss' | 'quit', classId: string, tell: (result: Result) => void): Promise<Answer | false> {
  // The way is the last part of the path as well as part of the operation's name in errors.
  const sent = request.post<Answer>(`${paths.getUserClassDetail}${way}`, { classId });
  // The catch comes after `reported`, so a missing answer is still reported before it turns into
  // false. A refusal by the service is no false: it comes back as an answer with its code. With
  // `resultOf` in place of `changeOf`, no 'change-unanswered' goes out.
  return reported(resultOf(`${way} class`, sent), tell).catch(() => false);
}

export const classCalls = {
  getClassList: () =>
    bodyOf('get Class List', request.get<With<{ classItems: ClassItem[] }>>(paths.createAndQueryClassUrl)),

  createClass: (given: { requestId: string; name: string; orgId?: string }) =>
    reported(
      changeOf('create Course', request.post<With<{ classId: string; groupId: string }>>(paths.createAndQueryClassUrl, given)),
      (result) => reporter.reportCreateClass(outcomeOf(result), given, result),
    ),

  /** The whole response. */
  updateClassName: (given: { classId: string; name: string }): Promise<HttpResponse<Answer>> =>
    request.put(paths.updateClass, given),

  // Uses the same path as `updateClassName`, but resolves to the body and reports the setting as 1
  // or 0.
  changeClassJoin: (given: { classId: string; name: string; allowJoinRequest: boolean }) =>
    reported(changeOf('change Class Join', request.put<With<{ displayId: string }>>(paths.updateClass, given)), (result) =>
      reporter.reportJoinClassSet(given.classId, given.allowJoinRequest ? 1 : 0, result),
    ),

  searchClass: (given: { displayId: string }) =>
    bodyOf('search Class', request.post<With<ClassSearchResult>>(paths.searchClass, given)),

  dismissClass: (classId: string) =>
    end('dismiss', classId, (result) => reporter.reportDismissClass(outcomeOf(result), classId, result)),

  quitClass: (classId: string) =>
    end('quit', classId, (result) => reporter.reportExistClass(outcomeOf(result), classId, result)),

  getClassMemberList: (classId: string) =>
    bodyOf(
      'get Class Member List',
      request.get<With<{ role: ClassRole; displayId: string; allowJoinRequest: boolean; classMemberList: ClassMember[] }>>(
        `${paths.getUserClassDetail}${classId}/memberlist`,
      ),
    ),

  // `groupId` goes into the report only; the request names the class in its path and the members
  // in its body.
  deleteClassMember: (classId: string, groupId: string, members: { memberIdList: string[] }) =>
    reported(
      changeOf('delete class member', request.delete<Answer>(`${paths.delClassMember}${classId}/member`, members)),
      (result) => reporter.reportDeleteMember(classId, groupId, result),
    ),

  getClassTeacherList: (classId: string) =>
    bodyOf(
      'get Class Teacher List',
      request.get<With<{ teacherInfoList: { userId: string }[] }>>(`${paths.getUserClassDetail}${classId}/teacher`),
    ),

  updateClassTeacherList: (classId: string, teachers: { userIdList: string[] }) =>
    reported(
      changeOf('update Class Teacher List', request.put<Answer>(`${paths.updateClassTeacherList}${classId}/teacher`, teachers)),
      (result) => void reporter.reportUpdateClassTeachers(outcomeOf(result), classId, teachers, result),
    ),

  // A read in spite of the POST, hence `resultOf`: a failure changes nothing that pages would have
  // to ask for again.
  getClassData: (classId: string, dataList: 'invitationText') =>
    reported(
      resultOf(
        'get invitationText List',
        request.post<With<{ invitationText: string }>>(`${paths.getUserClassDetail}${classId}/data`, { dataList }),
      ),
      (result) => reporter.reportCopyClass(classId, result),
    ),
};
