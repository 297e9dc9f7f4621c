import { computed, ref, shallowRef } from 'vue';
import { turns } from '@/common/turns';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';
import { api } from '../../server/api';
import type { ClassItem } from '../../server/api/classes';
import { askTwice, succeeded, troubleOf } from '../../server/secondTry';
import { useClassroomStore } from '../../server/store';

/** The person's classes, and the one that is selected, which the store knows too. */
export function classList() {
  const store = useClassroomStore();
  const all = shallowRef<readonly ClassItem[]>([]);
  /** Part of a name; empty for all. */
  const filter = ref('');
  const classes = computed(() => all.value.filter(({ className }) => className.includes(filter.value)));
  /** Another record each time, so that its page knows when to begin anew. */
  const selected = shallowRef<ClassItem>();
  const isLoading = ref(false);
  /** Why the classes didn't come, as the key of a text. */
  const trouble = ref('');
  /** Rises when something has changed and the person is still in the open class: only then can its page ask for more. */
  const follows = ref(0);
  const begin = turns();
  /** The group of the class that is to be open: the person's choice, also while the classes are still coming. */
  let wanted: string | undefined;

  function select(item: ClassItem | undefined): void {
    wanted = item?.groupId;
    selected.value = item && { ...item };
    store.selectClassId = item?.classId ?? '';
    store.selectClassInfo = selected.value ?? {};
  }

  /** `groupId`: the class to select, if it is there; else the one that was, else the first. */
  async function load(groupId = wanted): Promise<void> {
    const isCurrent = begin();
    wanted = groupId;
    isLoading.value = true;
    trouble.value = '';
    const answer = await askTwice(api.getClassList, 'TeClass');
    if (!isCurrent()) return;
    isLoading.value = false;
    trouble.value = troubleOf(answer);
    if (!succeeded(answer)) {
      if (!document.hidden) toast(i18n.t('KVT_Liveportal_Connected_Failed'), 'error');
      return;
    }
    all.value = answer.classItems ?? [];
    select(classes.value.find((item) => item.groupId === wanted) ?? classes.value[0]);
  }

  /**
   * Quietly, because somebody else has changed the classes, or because they didn't come: what is open stays open, unless it is
   * gone.
   */
  async function follow(): Promise<void> {
    if (isLoading.value) return load(wanted);
    const isCurrent = begin();
    const answer = await api.getClassList().catch(() => undefined);
    if (!isCurrent()) return;
    trouble.value = troubleOf(answer);
    if (!succeeded(answer)) return;
    all.value = answer.classItems ?? [];
    const next = classes.value.find((item) => item.groupId === wanted) ?? classes.value[0];
    const isOpen = (['groupId', 'className', 'role'] as const).every((key) => next?.[key] === selected.value?.[key]);
    if (isOpen) follows.value++;
    else select(next);
  }

  function search(text: string): void {
    filter.value = text;
    select(classes.value[0]);
  }

  function setMemberCount(groupId: string, totalMemberCount: number): void {
    all.value = all.value.map((item) => (item.groupId === groupId ? { ...item, totalMemberCount } : item));
  }

  return { all, filter, classes, selected, isLoading, trouble, follows, select, load, follow, search, setMemberCount };
}
