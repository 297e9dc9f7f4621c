import { reactive, ref } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { Surface } from '@/platform/media/common/screens';
import { LIVE_PERSON_REFUSED, LIVE_STREAM, type ShareRequest } from '@/platform/media/renderer/liveCast';
import { toast } from '@/ui/toast';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import { insist } from '../live/insist';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import type { TeacherCamera } from './camera';
import type { TeacherLinkMic } from './linkMic';
import { captureSize, SCREEN_QUALITY, screenLayout } from './screenLayout';

const log = scopedLogger('TeScreenShare', 'classroom');

const STREAM = { streamIds: [LIVE_STREAM.SCREEN] };
/** Milliseconds between two screens, in which the students' players let the first one go. */
const SWITCH_PAUSE = 2000;

export type ShareChoice = Pick<ShareRequest, 'shareType'> & { shareObject: Surface };

interface Surroundings {
  live: LivecastRTCUtils;
  camera: Pick<TeacherCamera, 'handleAudioOrVideo' | 'goOnAir'>;
  linkMic: Pick<TeacherLinkMic, 'muteAll'>;
}

/** The screen or window that the tutor shows to the class. The store's `shareActive` is false while there is one. */
export function createTeacherSharing({ live, camera, linkMic }: Surroundings) {
  const store = useClassroomStore();
  const selectScreenActive = ref(false);
  const screens = ref<ReturnType<LivecastRTCUtils['getShareScreenList']>>([]);
  const windows = ref<ReturnType<LivecastRTCUtils['getShareWindowsList']>>([]);
  /** What the class sees. */
  const shared = ref<ShareChoice>();
  /** One begins or ends just now. */
  const isBusy = ref(false);
  /** What this computer plays can be heard, too, and is. */
  const hasAudio = ref(false);
  let shareAudioState = false;
  /** What was captured last has been closed, perhaps before anybody saw it. */
  let isClosed = false;

  async function addSound(): Promise<void> {
    if (store.mute) await camera.handleAudioOrVideo('audio');
    if ((await live.enableLoopbackRecording(true)) !== 0) {
      store.teShareAudio = false;
      toast(i18n.t('OV_ShareAudioFailed'), 'error');
      return;
    }
    shareAudioState = true;
    // It goes with the tutor's voice, also where there is no microphone.
    await camera.goOnAir();
    await linkMic.muteAll(true);
  }

  async function endSound(): Promise<void> {
    if (!shareAudioState) return;
    shareAudioState = false;
    if ((await live.enableLoopbackRecording(false)) !== 0) log.error("The computer's sound goes on.");
    if (!store.livePortOn.size) await linkMic.muteAll(false);
  }

  function reset(): void {
    shared.value = undefined;
    store.$patch({ shareActive: true, shareMediaUid: null });
  }

  /** Puts the captured screen on air and tells the students. */
  async function publish(mediaUid: number): Promise<void> {
    const size = { width: store.screenWidth, height: store.screenHeight };
    const steps = [
      () => live.updateCdnLive({ cdnLiveConverter: screenLayout(mediaUid, size) }),
      () => live.startCdnLiveCastNotify(STREAM),
    ];
    for (const step of steps) {
      const { code } = await step();
      if (code !== 0) throw new Error(`refused with code ${code}`);
    }
  }

  /** Nobody may be shown or muted for a screen that isn't there. */
  const abandon = () => Promise.all([live.updateCdnLive({ cdnLiveConverter: { ...STOP } }), live.stopShare(), endSound()]);

  async function start({ shareType, shareObject }: ShareChoice): Promise<void> {
    isClosed = false;
    const size = captureSize(shareType, shareObject, screen);
    store.$patch({ screenWidth: size.width, screenHeight: size.height, teacherActive: true });
    const { code, result } = await live.startShare({ shareType, shareObject, encodeParams: { ...size, ...SCREEN_QUALITY } });
    if (code === LIVE_PERSON_REFUSED) return;
    try {
      if (!result) throw new Error(`nothing is captured: ${code}`);
      if (store.teShareAudio) await addSound();
      if (isClosed) {
        await abandon();
        return;
      }
      await publish(result.mediaUid);
      store.$patch({ shareActive: false, shareMediaUid: result.mediaUid });
      shared.value = { shareType, shareObject };
      classroomReporter.reportStartShare();
      if (isClosed) endForAll();
    } catch (error) {
      log.error('Failed to share the screen:', error);
      toast(i18n.t('KVT_Liveportal_teaZmErrorAgain'), 'error');
      await abandon();
    }
  }

  /** Fails where the stream can't be ended: it is shared on then. */
  async function stop(): Promise<void> {
    if (store.shareActive) return;
    await endSound();
    const { code } = await live.updateCdnLive({ cdnLiveConverter: { ...STOP } });
    if (code !== 0) throw new Error(`The screen's stream goes on: ${code}`);
    await live.stopShare();
    const told = await live.stopCdnLiveCastNotify(STREAM);
    if (told.code !== 0) log.error('The students have not been told of the end:', told.code);
    reset();
  }

  async function alone(work: () => Promise<void>): Promise<void> {
    if (isBusy.value) return;
    isBusy.value = true;
    await work().finally(() => (isBusy.value = false));
  }

  /** The class has to hear of it. */
  function endForAll(): void {
    const closed = shared.value;
    void insist(() => stop().then(() => true), () => shared.value === closed);
  }

  // The person has closed the shared window, or ended the sharing in the browser.
  onClassroomEvent('onReportDeskShareStateNotify', ({ result }) => {
    if (result?.shareState !== 0) return;
    isClosed = true;
    endForAll();
  });

  return reactive({
    selectScreenActive,
    screens,
    windows,
    hasAudio,
    shared,
    isBusy,

    /** Lets the tutor choose. The sound is wanted for one share at a time. */
    startShare(): void {
      screens.value = live.getShareScreenList(store.provider);
      windows.value = live.getShareWindowsList(store.provider);
      store.teShareAudio = false;
      void live.hasLoopback().then((isThere) => (hasAudio.value = isThere));
      selectScreenActive.value = true;
    },

    /** The tutor chooses nothing. */
    dismiss(): void {
      selectScreenActive.value = false;
    },

    /** In place of the one before. */
    selectSource: (choice: ShareChoice) =>
      alone(async () => {
        if (!store.shareActive) {
          await stop();
          await new Promise((resolve) => setTimeout(resolve, SWITCH_PAUSE));
        }
        selectScreenActive.value = false;
        await start(choice);
      }),

    stopShare: stop,

    /** Another device has taken the lesson over, or it is over: nothing is captured any more. */
    destroy(): void {
      selectScreenActive.value = false;
      reset();
    },
  });
}

const STOP = { streamId: LIVE_STREAM.SCREEN, stopStream: true };

export type TeacherSharing = ReturnType<typeof createTeacherSharing>;
