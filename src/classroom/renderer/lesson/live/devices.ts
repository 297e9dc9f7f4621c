import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { LiveParticipant } from '@/platform/media/renderer/liveCast';
import { toast } from '@/ui/toast';
import { onClassroomEvent } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from './livecastRTCUtils';

export type Device = 'audio' | 'video';

/** The own microphone and camera. The store says which are off, for as long as the page that calls this is there. */
export function createDevices(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  let switching = 0;

  const isOn = (device: Device) => !(device === 'audio' ? store.mute : store.videoMute);

  function show(device: Device, on: boolean): void {
    if (device === 'audio') store.mute = !on;
    else store.videoMute = !on;
  }

  function tellFailure(device: Device): void {
    const hasCamera = live.getVideoDevices().length > 0;
    if (device === 'audio') toast(i18n.t('KVT_Teacher_MicrophoneFailed'), 'error');
    else toast(hasCamera ? i18n.t('OV_BeautyFailedStartCamera') : i18n.t('KVT_Teacher_NoCameraIsDetected'), 'error');
  }

  const follow = (userId: string, { micState, cameraState }: Pick<LiveParticipant, 'micState' | 'cameraState'>) => {
    if (switching || userId !== injector.get(ACCOUNT)!.getAccountInfo().userInfo.userId) return;
    show('audio', micState === 1);
    show('video', cameraState === 1);
  };
  // A device may be pulled out; both go off with the stage.
  onClassroomEvent('onReportParticipantStatusNotify', ({ result }) => {
    if (result) follow(result.participant.participantId, result.participant);
  });
  onClassroomEvent('onReportLinkMicStatusNotify', ({ result }) => {
    if (result) follow(result.linkMicParticipantId, result);
  });

  return {
    isOn,

    /** The button shows it at once, and the truth after a failure, of which the person is told. */
    async turnDevice(device: Device, on: boolean): Promise<boolean> {
      show(device, on);
      switching++;
      try {
        const flag = on ? 1 : 0;
        const { code } = await (device === 'audio' ? live.enableLocalAudioStream(flag) : live.enableLocalVideoStream(flag));
        if (code === 0) return true;
        show(device, false);
        if (on) tellFailure(device);
        return false;
      } finally {
        switching--;
      }
    },
  };
}
