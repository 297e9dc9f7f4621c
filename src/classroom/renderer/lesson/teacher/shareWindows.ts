import { computed, onScopeDispose, ref, watch, type Ref } from 'vue';
import { barOn, screenOf, SHARE, type Place, type ShareBar, type ShareTools } from '@/common/offers/share';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast, useRepeatedToast } from '@/ui/toast';
import { WebsocketState } from '../../../common/classroomEnums';
import { CLASSROOM_EVENTS, CLASSROOM_MAIN_EVENTS } from '../../../common/messages';
import type { ToolletDescriptor } from '../../../common/toollets';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { signalIcon } from '../window/network';
import { createTimer } from '../window/timer';
import { createAnnotation } from './annotation';
import type { TeacherCamera } from './camera';
import type { TeacherSharing } from './sharing';
import type { Clock } from './starting';

const BAR = { width: 408, height: 92 };
const TOOLS = { width: 140, top: 108, padding: 20, row: 30 };

interface Surroundings {
  live: LivecastRTCUtils;
  camera: Pick<TeacherCamera, 'handleAudioOrVideo'>;
  sharing: TeacherSharing;
  toolList: Readonly<Ref<readonly ToolletDescriptor[]>>;
  clock: Readonly<Ref<Clock | undefined>>;
}

/** While the class sees the tutor's screen, the lesson's window is away and a few small ones stand around the screen. */
export function useShareWindows({ live, camera, sharing, toolList, clock }: Surroundings): void {
  const store = useClassroomStore();
  const { timeFormart, initTimer } = createTimer();
  watch(clock, (given) => given && initTimer(given.duration));

  const notice = useRepeatedToast(() => sharing.shared !== undefined);

  const annotation = createAnnotation(live);
  const toolsOpended = ref(false);
  const bar = computed((): Place | undefined => {
    const place = sharing.shared?.shareObject;
    return place && barOn(screenOf(place, sharing.screens), BAR);
  });

  const buttons = computed(() => [
    {
      name: 'audio',
      icon: store.mute ? 'ic_voice_mute' : 'ic_voice_normal',
      label: i18n.t('KVT_Liveportal_Toolbar_Audio'),
      isOn: !store.mute,
      run: () => camera.handleAudioOrVideo('audio'),
    },
    {
      name: 'video',
      icon: store.videoMute ? 'ic_port_in_video_gb' : 'ic_port_in_video',
      label: i18n.t('KVT_Liveportal_Toolbar_Video'),
      isOn: !store.videoMute,
      run: () => camera.handleAudioOrVideo('video'),
    },
    {
      name: 'tools',
      icon: 'ic_lesson_tools',
      label: i18n.t('KVT_Liveportal_Toolbar_ClassroomTools'),
      isOn: toolsOpended.value,
      isMissing: !toolList.value.length,
      run: () => (toolsOpended.value = !toolsOpended.value),
    },
    {
      name: 'marker',
      icon: 'ic_band_brush',
      label: i18n.t('KVT_Liveportal_Band_Button'),
      isOn: annotation.isAnnotaion,
      isMissing: !annotation.screen,
      run: annotation.toggle,
    },
  ]);
  const stop = {
    name: 'stop',
    run: () => sharing.stopShare().catch(() => toast(i18n.t('KVT_Liveportal_Connected_Failed'), 'error')),
  };

  /** That the class is gone, while it is. */
  function lineText(): string {
    const { RECONNECTING, DISCONNECTED } = WebsocketState;
    if (store.websocketState === RECONNECTING) return i18n.t('KVT_Liveportal_Network_Reconnecting');
    return store.websocketState === DISCONNECTED ? i18n.t('KVT_Liveportal_Network_Disconnected') : '';
  }

  const barLook = computed(
    (): ShareBar => ({
      title: notice.value || lineText() || (store.roomName ?? ''),
      status: { time: timeFormart.value, icon: signalIcon(store.txQuality) },
      buttons: buttons.value.filter(({ isMissing }) => !isMissing).map(({ name, icon, label, isOn }) => ({ name, icon, label, isOn })),
      stop: { name: stop.name, label: i18n.t('KVT_Liveportal_TopBarStopScreenShare') },
      isHeld: toolsOpended.value,
      mirror: i18n.isMirrorLanguage(),
    }),
  );
  const toolsLook = computed(
    (): ShareTools => ({
      tools: toolList.value.map(({ id, name, iconUri }) => ({ id, name, picture: iconUri && encodeURI(iconUri) })),
      mirror: i18n.isMirrorLanguage(),
    }),
  );

  // At once: the window may be about to close.
  watch(
    () => sharing.shared,
    (shared) => {
      toolsOpended.value = false;
      if (!shared) {
        void annotation.follow();
        runtime.send(SHARE.HIDE);
        runtime.send(CLASSROOM_MAIN_EVENTS.SHOW);
        return;
      }
      const { x, y, width, height } = shared.shareObject;
      const place = { x, y, width, height };
      runtime.send(CLASSROOM_MAIN_EVENTS.HIDE);
      if (shared.shareType === 'screen') {
        runtime.send(SHARE.SHOW, 'box', place, null);
        void annotation.follow(place);
      }
    },
    { flush: 'sync' },
  );
  watch([bar, barLook], ([place, look]) => place && runtime.send(SHARE.SHOW, 'bar', place, look));
  watch([toolsOpended, toolsLook], ([isOpen, look]) => {
    const place = bar.value;
    if (!isOpen || !place) return runtime.send(SHARE.HIDE, 'tools');
    const { width, top, padding, row } = TOOLS;
    const x = look.mirror ? place.x + place.width - width : place.x;
    runtime.send(SHARE.SHOW, 'tools', { x, y: place.y + top, width, height: padding + row * look.tools.length }, look);
  });

  const ends = [
    runtime.on(SHARE.MESSAGE, async (type, data) => {
      const button = [...buttons.value, stop].find(({ name }) => name === type);
      if (button) await button.run();
      else if (type === 'tool') {
        toolsOpended.value = false;
        runtime.send(CLASSROOM_MAIN_EVENTS.OPEN_TOOL, String(data));
      } else await annotation.heed(type, data);
    }),
    // The lesson's window closes without a word from this page.
    runtime.on(CLASSROOM_EVENTS.CLOSING, sharing.destroy),
  ];
  onScopeDispose(() => {
    for (const end of ends) end();
  });
}
