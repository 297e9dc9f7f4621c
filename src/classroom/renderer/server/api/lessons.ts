import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import type { Answer, SectionEntry, SectionInfo, SectionPlan, SectionStatistics } from '../../../common/records';
import { request } from '../request';
import { changeOf, resultOf, type With } from './answers';
import { classroomApiPaths as paths } from './paths';

/** What a tutor says of a lesson. */
export interface SectionRequest extends SectionPlan {
  seriesId: string;
  id?: string;
  requestId: string;
}

/** Who was there, or who wasn't. */
export interface Attendees {
  members: { avatar: string; nickName: string }[];
  totalCount: number;
}

export interface SigninRound {
  signinId: string;
  startTime: string;
  finishTime: string;
  duration: number;
  signinCount: number;
  totalCount: number;
}

type SectionAnswer = With<{ data: SectionInfo }>;

const recordOf = (id: string) => `${paths.operateSection}${id}/record`;

export const lessonCalls = {
  createSection: (lesson: SectionRequest) =>
    changeOf('create section', request.post<SectionAnswer>(paths.createSection, lesson)),

  updateSection: (id: string, lesson: SectionRequest) =>
    changeOf('update section', request.put<SectionAnswer>(`${paths.operateSection}${id}`, lesson)),

  getSection: (id: string) => resultOf('get section', request.get<SectionAnswer>(`${paths.operateSection}${id}`)),

  deleteSection: (id: string) => resultOf('delete section', request.delete<Answer>(`${paths.operateSection}${id}`)),

  /** Goes into the lesson to attend it. */
  joinSection: (params: { sectionId: string }) =>
    resultOf('join section', request.get<With<SectionEntry>>(paths.joinSection, { params })),

  /** Goes into the lesson to teach it. */
  enterSection: ({ sectionId }: { sectionId: string }) => {
    const serviceCountry = injector.get(ACCOUNT)!.getAccountInfo().userInfo.homeCountry || 'CN';
    const params = { sectionId, serviceCountry };
    return resultOf('enter section', request.get<With<SectionEntry>>(paths.enterSection, { params }));
  },

  getSectionPlaybackInfo: (given: { sectionId: string; playbackFileId: string }) =>
    resultOf('get section playback', request.post<With<{ playUrl: string }>>(paths.getSectionPlaybackInfo, given)),

  /** The figures of the lesson. */
  getSectionRecord: (id: string) => resultOf('get section record', request.get<With<SectionStatistics>>(recordOf(id))),

  /** 1: those who watched, 0: those who didn't. */
  getSectionLiveRecord: (id: string, status: 0 | 1) =>
    resultOf(
      'get section live record',
      request.get<With<Attendees & { viewerCount: number }>>(`${recordOf(id)}/live`, { params: { status } }),
    ),

  getSectionSigninRecord: (id: string) =>
    resultOf('get section signin record', request.get<With<{ records: SigninRound[] }>>(`${recordOf(id)}/signin`)),

  /** 1: those who have answered, 0: those who haven't. */
  getSectionSigninDetail: (roundId: string, params: { sectionId: string; status: 0 | 1 }) =>
    resultOf(
      'get section signin detail',
      request.get<With<Attendees & { signinCount: number }>>(`${paths.operateSection}record/signin/${roundId}`, { params }),
    ),
};
