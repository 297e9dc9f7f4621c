import { ref, watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { useInSight } from '@/ui/inSight';
import { $alertDialog, type AlertOptions } from '../../components/alertDialog';
import { classroomEventBus, onClassroomEvent } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';

declare module '../../server/eventBus' {
  interface ClassroomEvents {
    /** Nothing has the number that was searched for: 0 no course, 1 no class. */
    'show-course-not-exist-dialog': [kind: 0 | 1];
  }
}

const NOT_FOUND = [
  { alertTitle: 'KVT_Course_Not_Exist', alertText: 'KVT_Course_Not_Search' },
  { alertTitle: 'KVT_Liveportal_Class_NotExist', alertText: 'KVT_class_Search_No_Result' },
] as const;

const log = scopedLogger('home', 'desk');

/** True when the person has pressed the button. */
const tell = (options: AlertOptions) =>
  $alertDialog({ alertClass: 'alert-close-dialog', ...options }).then(
    () => true,
    () => false,
  );

/** What the pages of courses and classes have to say in a dialog. Whoever is elsewhere by then hears it when they come back. */
export function useNotices(): void {
  const store = useClassroomStore();
  const isInSight = useInSight();
  const isOverrun = ref(false);

  onClassroomEvent('show-course-not-exist-dialog', (kind) => {
    void tell({ ...NOT_FOUND[kind], alertConfirm: 'KVT_Button_Knowed', alertIcon: true, closesOn: 'anything' });
  });
  onClassroomEvent('show-trial-overrun', () => (isOverrun.value = true));
  watch(() => isInSight.value && isOverrun.value, async (isWanted) => {
    if (!isWanted) return;
    isOverrun.value = false;
    const texts = { alertTitle: 'KVT_Trial_Overrun_limit', alertText: 'KVT_Trial_Liveportal_Tip' };
    await tell({ ...texts, alertConfirm: 'KVT_Liveportal_Knowed', alertIcon: true });
    log.info('dialogClose', 'user click close button');
  });
  watch(
    () => isInSight.value && store.classBoxShow,
    async (isWanted) => {
      if (!isWanted) return;
      const alertText = 'KVT_Liveportal_ClassContNotExist';
      const isConfirmed = await tell({ alertText, alertConfirm: 'KVT_Liveportal_yes', closesOn: 'nothing' });
      store.classBoxShow = false;
      if (isConfirmed) classroomEventBus.emit('class-infor-not-exist');
    },
    { immediate: true },
  );
}
