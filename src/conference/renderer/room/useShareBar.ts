import { computed, onScopeDispose, watch } from 'vue';
import { barOn, SHARE, type ShareBar } from '@/common/offers/share';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { useRepeatedToast } from '@/ui/toast';
import { useRoom } from './room';
import { useSwitches } from './useSwitches';

const BAR = { width: 580, height: 76 };

/** Keeps the person's own controls above the shared screen while the meeting's window is away. */
export function useShareBar(openParticipants: () => void): void {
  const { annotation, people, question, sharing, stage, toast, windows } = useRoom();
  const switches = useSwitches();

  const buttons = computed(() => [
    ...switches.value.map(({ label, icon, run }, index) => ({ name: index ? 'camera' : 'microphone', icon, label, run })),
    {
      name: 'participants',
      icon: 'ic_participants',
      label: i18n.t('CONFERENCE_MODULE.CONF_TOOLBAR_BTN_PARTICIPANT_STR'),
      run() {
        windows.bringBack();
        openParticipants();
      },
    },
  ]);
  const marker = computed(() => ({
    name: 'marker',
    icon: 'ic_band_brush',
    label: i18n.t('CONFERENCE_MODULE.CONF_BAND'),
    run: annotation.isAnnotaion ? annotation.endShareAnnotationUI : annotation.startShareAnnotationUI,
  }));
  const stop = computed(() => ({ name: 'stop', label: i18n.t('CONFERENCE_MODULE.CONF_SHARE_SCREEN_STOP'), run: sharing.stopShareSelf }));

  const repeated = useRepeatedToast(() => sharing.shareScreenId !== undefined);
  const look = computed(
    (): ShareBar => ({
      title: i18n.t('CONFERENCE_MODULE.CONF_SHARING_SCREEN', [people.localUserMediaInfo?.nickname ?? '']),
      notice: toast.isShown ? toast.text : repeated.value,
      buttons: [...buttons.value, marker.value].map(({ name, icon, label }) => ({ name, icon, label })),
      stop: { name: stop.value.name, label: stop.value.label },
      mirror: i18n.isMirrorLanguage(),
    }),
  );
  watch([() => sharing.screen, look], ([screen]) => {
    if (screen) windows.show('bar', barOn(screen, BAR), look.value);
  });
  let wasAway = false;
  // The person can only answer in the meeting's window.
  watch(
    () => question.isOpen,
    (isOpen) => {
      if (isOpen) wasAway = stage.isPaused;
      if (!sharing.shareScreenId || !wasAway) return;
      if (isOpen) windows.bringBack();
      else windows.minimise();
    },
  );
  onScopeDispose(
    runtime.on(SHARE.MESSAGE, (type, data) => {
      const button = [...buttons.value, marker.value, stop.value].find(({ name }) => name === type);
      if (button) button.run();
      else annotation.heed(type, data);
    }),
  );
}
