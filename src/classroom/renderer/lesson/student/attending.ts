import { LIVE_ROLE } from '@/platform/media/renderer/liveCast';
import { runtime } from '@/platform/runtime/renderer';
import { DESK_EVENTS, type CourseRecord } from '../../../common/messages';
import { RESULT_CODE } from '../../../common/records';
import { api } from '../../server/api';
import { initClassroom } from '../../server/connection';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { ImHandler } from '../live/imHandler';
import { enterLive } from '../live/joining';
import { insist } from '../live/insist';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { NoEntry } from '../window/closing';

/** The class's records let the student in. */
async function joinSection(sectionId: string) {
  const { result, ...section } = await api.joinSection({ sectionId });
  if (result.resultCode === RESULT_CODE.OK) return section;
  const isGone = result.resultCode === RESULT_CODE.LESSON_GONE;
  throw new NoEntry(isGone ? 'KVT_Liveportal_ClassContNotExist' : 'KVT_Liveportal_GetCourseInfoFailed');
}

/** What of the lesson is going on already, for those who come later. */
async function queryLive(live: LivecastRTCUtils, liveId: string): Promise<void> {
  const store = useClassroomStore();
  const result = await insist(
    async () => (await live.queryLive({ liveId })).result,
    () => store.liveId === liveId,
  );
  if (!result) return;
  const [share] = result.desktopShare?.desktopShares ?? [];
  const { muteAllStatus } = result.businessStates;
  store.$patch({
    studentShareState: share !== undefined,
    ...(share && { teacherShareMediaUid: share.mediaUid }),
    ...(muteAllStatus !== undefined && { stuAudiomuteallStatus: Number(muteAllStatus) === 0 }),
  });
}

interface Attendance {
  course: CourseRecord;
  live: LivecastRTCUtils;
  imHandler: ImHandler;
}

/** The student's way into the lesson. Fails with a `NoEntry` for whoever doesn't belong to it. */
export async function attendLesson({ course, live, imHandler }: Attendance): Promise<void> {
  const store = useClassroomStore();
  const { id = '', liveroomId = '', role = '', displayId, seriesId, courseType = course.type } = course;
  store.$patch({ roles: role, roomId: liveroomId, courseId: id });
  await initClassroom();
  const { ownerId, name, startTime, endTime, recordPlayback } = await joinSection(id);
  store.$patch({ creatorId: ownerId, roomName: name, recordPlayback });

  const joined = await enterLive({
    live,
    imHandler,
    role: LIVE_ROLE.CDN_AUDIENCE,
    join: (forceJoin) => live.joinLiveRoom({ forceJoin }),
    otherwise: 'KVT_Liveportal_GetRoomInfoFailed',
    refused: (resultCode) =>
      classroomReporter.reportDevEvent('StudentHome', 'joinLiveRoom', '', { resultCode, resultDesc: 'System Error' }),
  });
  runtime.send(DESK_EVENTS.CLOSE_DIALOGS);
  classroomReporter.reportInLive(liveroomId, 'student');
  store.$patch({
    cdnLivePlayInfos: joined.cdnLive.cdnLiveInfos,
    liveId: joined.live?.liveId,
    liveCastState: joined.live?.state,
    groupId: joined.chatRoom.chatRoomId,
    startCourseInfo: { courseType, displayCourseId: displayId, startTime, endTime, seriesId },
  });
  imHandler.takeStates(joined);
  store.teacherComponentsStatus.isStudentLive = true;
  if (joined.live) await queryLive(live, joined.live.liveId);
}
