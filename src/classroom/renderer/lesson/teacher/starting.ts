/*
 * Takes the tutor from a course record to a running live lesson. `startLesson` goes through its
 * steps strictly in turn: the gate, the section's entry, the live room, a leftover screen, the
 * clock. What they learn is kept in the classroom store, so the room id has to be there before
 * `startClock` ties its repeated message to it. A step that throws ends the whole way in, and the
 * store's live mark, set last, is then never reached.
 */
import { localToUtc } from '@/langs/dateTimeUtil';
import { LIVE_ROLE, LIVE_STREAM, type LiveJoinResult } from '@/platform/media/renderer/liveCast';
import { runtime } from '@/platform/runtime/renderer';
import { ReportResult } from '../../../common/classroomEnums';
import { CLASSROOM_MAIN_EVENTS, DESK_EVENTS, type CourseRecord } from '../../../common/messages';
import { RESULT_CODE, type Result, type TeacherStatus } from '../../../common/records';
import { api } from '../../server/api';
import { initClassroom } from '../../server/connection';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { ImHandler } from '../live/imHandler';
import { insist } from '../live/insist';
import { enterLive } from '../live/joining';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { NoEntry } from '../window/closing';

/** The tutor's certificate isn't there yet. */
const NO_CERTIFICATE = 1076166416;

/**
 * Without a `later` key `offerRemedy` shows no second choice; it calls `take` once the dialog is
 * confirmed.
 */
const supplement = (label: string) => ({ label, take: () => runtime.send(DESK_EVENTS.SUPPLEMENT_INFORMATION) });

/**
 * Functions, so that each refusal gets an error of its own, made when it is thrown.
 */
const refusals: Record<number, () => NoEntry> = {
  [RESULT_CODE.NOT_APPROVED]: () =>
    new NoEntry('KVT_Liveportal_EnterCourseCertificationFailed', supplement('KVT_Liveportal_EnterCourseCertificationButton')),
  [NO_CERTIFICATE]: () =>
    new NoEntry('KVT_Liveportal_EnterCourseQualificationFailed', supplement('KVT_Liveportal_EnterCourseQualificationButton')),
};

async function enterSection(sectionId: string): Promise<void> {
  const told = (result: Result) => classroomReporter.reportDevEvent('Port', 'startCourse', 'liveRoom', result);
  // A request that fails is reported under -1 and passed on as it is, without being turned into a
  // `NoEntry`.
  const { result, name, ownerId, recordPlayback } = await api.enterSection({ sectionId }).catch((error: unknown) => {
    told({ resultCode: -1, resultDesc: 'System Error' });
    throw error;
  });
  told(result);
  // Codes that have no entry in `refusals` get the general reason. The store is filled on success
  // alone.
  if (result.resultCode !== RESULT_CODE.OK) {
    throw refusals[result.resultCode]?.() ?? new NoEntry('KVT_Liveportal_GetRoomInfoFailed');
  }
  useClassroomStore().$patch({ roomName: name, creatorId: ownerId, recordPlayback });
}

/** When the lesson has begun, in UTC, and how many seconds ago. */
export interface Clock {
  startTime: string;
  duration: number;
}

/** A lesson that is going on keeps its beginning, and whether students may write. The room hears of it until it has taken it. */
function startClock({ live, imHandler }: Start, { businessStates }: LiveJoinResult): Clock {
  const store = useClassroomStore();
  const { roomId } = store;
  const { mutemessage, room_start_time: known } = businessStates;
  // An empty string counts as unknown, too: the lesson then begins now.
  const startTime = known || localToUtc(Date.now());
  live.adoptStates({ ...(mutemessage && { mutemessage }), room_start_time: startTime });
  imHandler.takeStates({ businessStates: { mutemessage } });
  // A refusal gives undefined, not false. Nobody waits for the outcome, so a slow room doesn't
  // hold up the lesson, and the condition below fails once the store holds another room.
  const tell = async () => (await live.businessStatesChanged({ enableim: true, muteAllStatus: 1 })).code === 0 || undefined;
  void insist(tell, () => store.roomId === roomId);
  // Whole seconds by this computer's clock: 90.7 give 90. A beginning that lies five seconds ahead
  // gives -5, which isn't raised to 0 here.
  return { startTime, duration: Math.trunc((Date.now() - new Date(startTime).getTime()) / 1000) };
}

/** Ends what another device, or this one before it broke off, has shared. Nobody shares it any more. */
async function endLeftScreen(live: LivecastRTCUtils, { cdnLive }: LiveJoinResult): Promise<void> {
  const left = cdnLive.cdnLiveInfos.some(({ streamId, cdnLivePlay }) => streamId === LIVE_STREAM.SCREEN && cdnLivePlay);
  if (!left) return;
  // The students are told only after the stream has ended. A refusal is passed over, and the
  // lesson starts all the same.
  const { code } = await live.updateCdnLive({ cdnLiveConverter: { streamId: LIVE_STREAM.SCREEN, stopStream: true } });
  if (code === 0) await live.stopCdnLiveCastNotify({ streamIds: [LIVE_STREAM.SCREEN] });
}

interface Start {
  /** Ends with the person's status where they may teach. */
  passGate(): Promise<TeacherStatus>;
  course: CourseRecord;
  live: LivecastRTCUtils;
  imHandler: ImHandler;
}

/** The tutor's way into the lesson, which is live when this ends. Fails with a `NoEntry` for whoever may not teach it. */
export async function startLesson(start: Start): Promise<Clock & { status: TeacherStatus }> {
  const { passGate, course, live, imHandler } = start;
  const store = useClassroomStore();
  // The defaults stand in for undefined only; a null would go through to the store and the
  // reports.
  const { id = '', liveroomId = '', role = '', status: courseStatus = 1 } = course;
  store.roles = role;
  store.teacherComponentsStatus.courseStatus = courseStatus;
  await initClassroom();
  const status = await passGate().catch((error: unknown) => {
    classroomReporter.reportTeacherEnterCourse(id, ReportResult.FAILED);
    throw error;
  });
  // The ids enter the store only past the gate, so the report of a failure above takes its id from
  // the course.
  store.$patch({ roomId: liveroomId, courseId: id });
  classroomReporter.reportTeacherEnterCourse(id, ReportResult.SUCCEED);
  await enterSection(id);

  const joined = await enterLive({
    live,
    imHandler,
    role: LIVE_ROLE.ANCHOR,
    // The tutor joins with camera and microphone off; `enterLive` decides about `forceJoin`.
    join: (forceJoin) => live.joinAndStartLiveCast({ enableCamera: false, enableMic: false, forceJoin }),
    otherwise: 'KVT_Liveportal_GetRoomToCourseFailed',
    refused: (code) => classroomReporter.reportDevEvent('Port', 'startLive', 'live/start', `fail code: ${code}`),
  });

  runtime.send(DESK_EVENTS.CLOSE_DIALOGS);
  runtime.send(CLASSROOM_MAIN_EVENTS.CLASS_ID, joined.chatRoom.chatRoomId);
  classroomReporter.reportInLive(liveroomId, 'creator');
  store.$patch({
    teacherMediaUid: joined.rtc?.mediaUid,
    cdnLivePushInfos: joined.cdnLive.cdnLiveInfos,
    liveId: joined.live?.liveId,
    liveCastState: joined.live?.state,
    groupId: joined.chatRoom.chatRoomId,
  });
  await endLeftScreen(live, joined);
  const clock = startClock(start, joined);
  store.teacherComponentsStatus.isTeacherLive = 1;
  return { ...clock, status };
}
