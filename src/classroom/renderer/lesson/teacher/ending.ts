import { reactive, ref, watch } from 'vue';
import { endLiveActivity } from '@/common/liveActivity';
import { MAIN_EVENTS } from '@/common/messages';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { END_REASON } from '@/platform/media/renderer/liveCast';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { DESK_EVENTS } from '../../../common/messages';
import { tellError } from '../../components/tell';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { onPushedOut } from '../live/pushedOut';
import { closeClassroomWindow, NoEntry, OUT_OF_CLASS, tellEnd } from '../window/closing';
import { createStay } from '../window/stay';
import type { TeacherCamera } from './camera';
import type { TeacherLinkMic } from './linkMic';
import { createRest } from './rest';
import type { TeacherSharing } from './sharing';
import { createStageTimes } from './stageTimes';

const log = scopedLogger('Port', 'classroom');

/** Why the service ends a lesson that its tutor is in, with what the tutor reads. */
const SERVICE_REASONS: Record<string, string> = {
  [END_REASON.TUTOR_SUSPENDED]: 'KVT_Liveportal_ForcedClassTermination',
  [END_REASON.REPORTED]: 'KVT_Liveportal_TeacherPort_CourStopToast',
  ...OUT_OF_CLASS,
};

interface Surroundings {
  live: LivecastRTCUtils;
  camera: TeacherCamera;
  linkMic: TeacherLinkMic;
  sharing: TeacherSharing;
  seriesId?: string;
}

/** The tutor's breaks and the ways out of the lesson. */
export function createEnding({ live, camera, linkMic, sharing, seriesId }: Surroundings) {
  const store = useClassroomStore();
  /** The tutor is asked whether to end the lesson. */
  const exitPopupShow = ref(false);
  /** The tutor has said that the lesson is to end. */
  const endLiveDisabled = ref(false);
  const rest = createRest(live);
  const isLive = () => store.teacherComponentsStatus.isTeacherLive === 1;
  const reportStay = createStay(isLive, createStageTimes().report);

  function tearDown(): void {
    exitPopupShow.value = false;
    camera.destroy();
    sharing.destroy();
    reportStay();
    endLiveActivity('classroom');
    void live.release();
    store.resetBaseData();
  }

  function leave(): void {
    tearDown();
    closeClassroomWindow();
  }

  const endFailed = (reason: unknown) => {
    log.error('The lesson goes on:', reason);
    toast(i18n.t('KVT_Teacher_EndCourseFailed'), 'error');
  };

  /** The lesson is over: its figures show. */
  function finish(): void {
    runtime.send(DESK_EVENTS.SHOW_STATISTICS, { id: store.courseId, seriesId });
    runtime.send(DESK_EVENTS.CLASS_DATA_CHANGED);
    leave();
  }

  onPushedOut((reason) => {
    tearDown();
    void tellEnd(reason);
  });

  watch(
    () => store.endLiveStatus,
    (hasEnded) => {
      if (!hasEnded || !isLive()) return;
      const text = SERVICE_REASONS[store.endLiveReason];
      if (!text) {
        // The tutor has ended it, and the answer was lost; or it has ended with its time, while they were away.
        finish();
        return;
      }
      tearDown();
      runtime.send(DESK_EVENTS.CLASS_DATA_CHANGED);
      void tellEnd(new NoEntry(text));
    },
  );

  // The question goes with the lesson, too.
  watch(exitPopupShow, (isAsked) => isAsked || !isLive() || runtime.send(MAIN_EVENTS.STAYS));

  return reactive({
    exitPopupShow,
    endLiveDisabled,
    leave,

    /** The lesson stays open; the tutor's next click on a device goes on with it. */
    async handleRest(): Promise<void> {
      const ends = await Promise.allSettled([camera.rest(), sharing.stopShare(), linkMic.hangUpAll()]);
      const isTold = await rest.begin();
      if (!isTold || ends.some(({ status }) => status === 'rejected')) tellError('KVT_Liveportal_RestFailed');
    },

    exitClass(): void {
      exitPopupShow.value = true;
    },

    /** Ends the lesson for everybody. What can't be ended goes on, and can be ended again. */
    async determine(): Promise<void> {
      if (endLiveDisabled.value) return;
      endLiveDisabled.value = true;
      try {
        await linkMic.hangUpAll();
        await sharing.stopShare();
        await camera.closeAudioAndVideo();
        const { code } = await live.stopLiveCast(true);
        classroomReporter.reportDevEvent('Port', 'endLive', 'live/end', `teacher stopLiveCast success code:${code}`);
        if (code !== 0) throw new Error(`refused with code ${code}`);
        finish();
      } catch (error) {
        endFailed(error);
      } finally {
        endLiveDisabled.value = false;
      }
    },

    /** The window is to close. Who teaches just now is asked first. */
    exitRequested(): void {
      if (isLive() && store.teacherActive) exitPopupShow.value = true;
      else leave();
    },
  });
}
