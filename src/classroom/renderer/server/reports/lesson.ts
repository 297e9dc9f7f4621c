import { getActivePinia } from 'pinia';
import { report } from '@/framework/renderer';
import type { ClassroomState } from '../store/state';

/** The open lesson. By the store's name, because the store itself reports too. */
export const lesson = () => getActivePinia()!.state.value.classroom as ClassroomState;

/** 1 success, 2 failure. */
type Outcome = 1 | 2;

/** The tutor's part in events of the camera. */
const TUTOR = 1001;

/** The live room with its streams and people. */
export const lessonReports = {
  reportInLive(roomId: string, role = lesson().roles, time = Date.now()): void {
    report('12020101', 'EnterLive', { roomId, time, role });
  },
  /** `duration` in seconds, `totals` the most members seen at once. */
  reportOutLive(roomId: string, duration: number, totals: number): void {
    report('12020102', 'OutLive', { roomId, duration, totals, role: lesson().roles });
  },
  reportStartShare(): void {
    report('12020202', 'ScreenShare', { roomId: lesson().roomId });
  },
  reportStartAtive(roomId: string): void {
    report('12020203', 'StartAtive', { roomId });
  },
  /** Such as "720P". */
  reportSwitchVideoResolution(videoResolution: string, roomId: string): void {
    report('661810204', 'SwitchVideoResolution', { videoResolution, roomId });
  },
  reportSwitchBeauty({ status, result }: { status: 1 | 2; result: Outcome }): void {
    report('671810101', 'SwitchBeauty', { roomId: lesson().roomId, role: TUTOR, status, result });
  },
  /** Type 1 blurs the background, 2 replaces it; `error` is the media client module's result. */
  reportSetBackground({ type, error }: { type: 1 | 2; error: unknown }): void {
    report('671810103', 'SetBackground', { roomId: lesson().roomId, role: TUTOR, type, error });
  },

  reportStartPlay(roomId: string, streamId?: string | number, streamUrl?: string, stream?: { id?: string | number; url?: string }): void {
    const details = { streamId: streamId || stream?.id || '', streamUrl: streamUrl || stream?.url || '' };
    report('12020201', 'StartPlay', { roomId, role: lesson().roles, ...details });
  },
  /** How often the picture has stopped since the last report; `isFirst` 1 for the first one. */
  reportPeriodMdedia(roomId: string, isFirst: 0 | 1, totalLags: number, streamId: string | number): void {
    report('22020202', 'PeriodMdedia_Vedio', { roomId, role: lesson().roles, isFirst, streamId, totalLags });
  },
  reportPlayError(roomId: string, streamId: string | number, error = ''): void {
    report('22020203', 'PlayError', { roomId, streamId, error });
  },
  /** `delay` in milliseconds, until the first picture. */
  reportStartPlayOperation(body: { streamId: string | number; delay: number; result: Outcome }): void {
    report('671810201', 'StartPlay', { ...body, roomId: lesson().roomId, role: lesson().roles });
  },
  reportLiveCatton(): void {
    report('671810202', 'LiveCatton', { roomId: lesson().roomId });
  },
  reportLiveError(scenario: string, error: unknown): void {
    report('22020209', 'LiveError', { scenario, error, roomId: lesson().roomId, role: lesson().roles });
  },
  reportRecordError(scenario: string, error: unknown): void {
    report('22020210', 'RecordError', { scenario, error, roomId: lesson().roomId });
  },

  reportSendMsg(roomId: string): void {
    report('12020401', 'SendMsg', { roomId, role: lesson().roles });
  },
  /** Code 0 when the message was confirmed, -1 when it never was. */
  reportIMSendFailed(msgId: string, code: 0 | -1): void {
    report('22020402', 'IMSend', { msgId, code, roomId: lesson().roomId, snsGroupId: lesson().groupId });
  },
  reportTeacherMuted(command: string, roomId: string): void {
    if (command === 'mutemessage') report('12020403', 'TeacherMuted', { roomId });
    else report('12020404', 'TeacherUnMuted', { roomId });
  },
  reportTeacherAskQuestion(roomId: string): void {
    report('12020303', 'AskQuestion', { roomId });
  },
  studentRiseHand(roomId: string): void {
    report('12020301', 'RiseHand', { roomId });
  },
  teacherAgree(roomId: string): void {
    report('12020302', 'AgreeRiseHand', { roomId });
  },
  reportCallRoll(courseId: string, operType: number, result: unknown): void {
    report('671810805', 'CallRoll', { result, operType, courseId, role: lesson().roles });
  },
  /** One event for each thing that was done on the stage at all. */
  reportManyPeopleWheat(counters: ClassroomState['manyLineOperModel'] | undefined, roomId: string): void {
    for (const [scenario, totalCount] of Object.entries(counters ?? {})) {
      if (totalCount) report('22020211', 'ManyPeopleLive', { roomId, scenario, totalCount });
    }
  },
  /** For how many milliseconds that many students were on the stage. */
  reportManyPeopleTime(times: ReadonlyMap<number, number>, roomId: string): void {
    for (const [liveStudentNum, time] of times) report('22020212', 'ManyPeopleLiveDuration', { roomId, liveStudentNum, time });
  },
};
