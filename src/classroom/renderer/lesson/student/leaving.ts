import { ref, watch } from 'vue';
import { endLiveActivity } from '@/common/liveActivity';
import { MAIN_EVENTS } from '@/common/messages';
import { scopedLogger } from '@/framework/renderer';
import { END_REASON, LIVE_STATE } from '@/platform/media/renderer/liveCast';
import { runtime } from '@/platform/runtime/renderer';
import { DESK_EVENTS } from '../../../common/messages';
import { $alertDialog } from '../../components/alertDialog';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { onPushedOut } from '../live/pushedOut';
import { closeClassroomWindow, NoEntry, OUT_OF_CLASS, tellEnd } from '../window/closing';
import { createStay } from '../window/stay';

const log = scopedLogger('studentPort', 'classroom');

const NOTICE = { alertTitle: 'KVT_Liveportal_Remind' };

/** The student's ways out of the lesson, and the lesson's end. */
export function createLeaving(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  const isLive = () => store.teacherComponentsStatus.isStudentLive;
  /** The window closes once the room has answered. */
  const isLeaving = ref(false);
  const reportStay = createStay(isLive);

  function tearDown(): void {
    reportStay();
    endLiveActivity('classroom');
    void live.release();
    store.resetBaseData();
  }

  /** One that has ended needs no more than its figures. */
  async function leaveRoom(): Promise<void> {
    if (store.liveCastState === LIVE_STATE.ENDED) {
      if (store.endLiveReason === END_REASON.REPORTED) return;
      runtime.send(DESK_EVENTS.SHOW_STATISTICS, { ...store.startCourseInfo, id: store.courseId });
      return;
    }
    const { code } = await live.leaveLiveRoom();
    const result = code === 0 ? `student leaveLiveRoom code: ${code}` : { resultCode: -1, resultDesc: 'System Error' };
    classroomReporter.reportDevEvent('student/StuPort', 'leaveLive', 'live/leave', result);
  }

  function leave(): void {
    tearDown();
    closeClassroomWindow();
  }

  onPushedOut((reason) => {
    tearDown();
    void tellEnd(reason);
  });

  watch(
    () => store.endLiveStatus,
    (hasEnded) => {
      if (!hasEnded) return;
      runtime.send(DESK_EVENTS.CLASS_DATA_CHANGED);
      const outOfClass = OUT_OF_CLASS[store.endLiveReason];
      if (outOfClass) {
        tearDown();
        void tellEnd(new NoEntry(outOfClass));
        return;
      }
      const alertText = store.endLiveReason === END_REASON.REPORTED ? 'KVT_Liveportal_TeacherPort_CourStopToast2' : 'KVT_CourseEnded';
      $alertDialog({ ...NOTICE, alertText, alertConfirm: 'KVT_Liveportal_Knowed', comesByItself: true }).catch(() => undefined);
    },
  );

  return {
    isLeaving,
    leave,

    /** Asks first, where there is something to leave. */
    async logoutClick(): Promise<void> {
      if (isLive()) {
        const question = { ...NOTICE, alertText: 'KVT_Liveportal_ConfirmExitCourse', alertIcon: true, needCancel: true };
        try {
          await $alertDialog({ ...question, alertConfirm: 'KVT_Liveportal_yes', alertCancel: 'KVT_Liveportal_no' });
        } catch {
          log.info('The student stays.');
          runtime.send(MAIN_EVENTS.STAYS);
          return;
        }
        isLeaving.value = true;
        await leaveRoom();
      }
      leave();
    },
  };
}
