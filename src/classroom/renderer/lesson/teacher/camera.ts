import { watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { LIVE_STREAM } from '@/platform/media/renderer/liveCast';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { DESK_EVENTS } from '../../../common/messages';
import { LESSON_STATUS } from '../../../common/records';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import { createDevices, type Device } from '../live/devices';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { cameraLayout } from './cameraLayout';

const log = scopedLogger('TeCameraContainer', 'classroom');

const RETRIES = 3;
/** Milliseconds. */
const RETRY_PAUSE = 2000;

const STREAM = { streamIds: [LIVE_STREAM.CAMERA] };

/** The tutor's microphone and camera, and the stream that takes them to the students. */
export function createTeacherCamera(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  /** The students have not been told of the stream yet. */
  let isFirstPushStream = true;
  /** Another one makes what is under way void. */
  let turn = 0;
  /** A second stream would fight with the first for the students. */
  let isStarting = false;
  const { isOn, turnDevice } = createDevices(live);

  async function tellStudents(): Promise<void> {
    const { code } = await live.startCdnLiveCastNotify(STREAM);
    if (code === 0) isFirstPushStream = false;
    else log.error('The students have not been told of the camera.');
  }

  async function push(): Promise<boolean> {
    const students = [...store.livePortOn.values()].map(({ streamId }) => streamId);
    const answer = await live.updateCdnLive({ cdnLiveConverter: cameraLayout(store.teacherMediaUid, students) });
    if (answer.code === 0) return true;
    log.error('Failed to push camera live stream.');
    classroomReporter.reportLiveError('liveStreamingFailed', answer);
    return false;
  }

  /** Ends with the stream on its way to the students, or after some tries with the devices off: so the next click begins anew. */
  async function startPublishStream(): Promise<void> {
    const own = ++turn;
    for (let retries = 0; !(await push()); retries++) {
      if (own !== turn) return;
      if (retries === RETRIES) {
        toast(i18n.t('KVT_Teacher_NetworkExceptionBeginClassFail'), 'error');
        return rest();
      }
      await new Promise((resolve) => setTimeout(resolve, RETRY_PAUSE));
      if (own !== turn) return;
    }
    if (own !== turn) return;
    store.$patch({ teacherShowCamera: true, teacherActive: true });
    const status = store.teacherComponentsStatus;
    if (status.courseStatus === LESSON_STATUS.NOT_STARTED) {
      status.courseStatus = LESSON_STATUS.IN_PROGRESS;
      runtime.send(DESK_EVENTS.REFRESH_COURSES);
    }
    if (isFirstPushStream) await tellStudents();
  }

  /** The students get the stream, if they don't yet. */
  async function goOnAir(): Promise<void> {
    if (isStarting || (store.teacherShowCamera && !isFirstPushStream)) return;
    isStarting = true;
    await startPublishStream().finally(() => (isStarting = false));
  }

  /** The devices go off; the stream goes on without them. */
  async function rest(): Promise<void> {
    await Promise.all([turnDevice('audio', false), turnDevice('video', false)]);
  }

  // Whoever comes is to be seen, also beside a tutor who isn't.
  watch(
    () => [...store.livePortOn.keys()],
    (now, before) => {
      if (store.teacherShowCamera || now.length > before.length) void startPublishStream();
    },
  );

  /** Nothing of the tutor is sent any more. */
  function destroy(): void {
    turn++;
    isFirstPushStream = true;
    store.teacherShowCamera = false;
  }

  return {
    async handleAudioOrVideo(device: Device): Promise<void> {
      const on = !isOn(device);
      if (!(await turnDevice(device, on)) || !on) return;
      if (device === 'video') classroomReporter.reportStartAtive(store.roomId ?? '');
      await goOnAir();
    },

    goOnAir,

    /** Has the tutor's volume reported on the bus. */
    monitorVioce(): void {
      const answer = live.enableAudioVolumeIndication(500, 3, true);
      if (answer !== 0) log.error('No volume is reported:', answer);
    },

    rest,

    /** Devices and stream end. Fails where the service doesn't let it. */
    async closeAudioAndVideo(): Promise<void> {
      await rest();
      if (!store.teacherShowCamera) return;
      const stop = { streamId: LIVE_STREAM.CAMERA, stopStream: true };
      const answers = [await live.updateCdnLive({ cdnLiveConverter: stop })];
      if (answers[0]!.code === 0) answers.push(await live.stopCdnLiveCastNotify(STREAM));
      const refused = answers.find(({ code }) => code !== 0);
      if (refused) throw new Error(`The camera's stream goes on: ${refused.code}`);
      destroy();
    },

    destroy,
  };
}

export type TeacherCamera = ReturnType<typeof createTeacherCamera>;
