import { onActivated, onDeactivated, onMounted, onScopeDispose, ref, shallowRef } from 'vue';
import type { ConferenceInfo } from '@/platform/media/renderer/conference';
import { onBusEvent } from '@/ui/onBusEvent';
import { ConferenceConstants } from '../../common/constants';
import { getConfList } from './conferenceService';

/** The person's meetings that aren't over, kept up to date. What could be read stays when the server doesn't tell. */
export function useMeetingList() {
  const confList = shallowRef<readonly ConferenceInfo[]>([]);
  /** How many there are; nothing while nobody knows. */
  const total = ref<number>();
  /** Where the next page begins, if there is one. */
  const cursor = ref<string>();
  /** The first answer is there, whatever it is. */
  const isLoaded = ref(false);
  /** The last answer wasn't the list. */
  const hasFailed = ref(false);
  let latest = 0;
  let timer: ReturnType<typeof setInterval> | undefined;

  /** As far as the person has come already, and one page at least. */
  async function load(): Promise<void> {
    const turn = ++latest;
    let answer = await getConfList();
    const found = [...(answer?.confList ?? [])];
    while (answer?.cursor && found.length < confList.value.length && turn === latest) {
      answer = await getConfList(answer.cursor);
      found.push(...(answer?.confList ?? []));
    }
    if (turn !== latest) return;
    isLoaded.value = true;
    hasFailed.value = !answer;
    total.value = answer?.total;
    if (!answer) return;
    confList.value = found;
    cursor.value = answer.cursor;
  }

  async function loadMore(): Promise<void> {
    const turn = ++latest;
    const answer = await getConfList(cursor.value);
    if (turn !== latest) return;
    hasFailed.value = !answer;
    if (!answer) return;
    confList.value = [...confList.value, ...answer.confList];
    cursor.value = answer.cursor;
  }

  function start(): void {
    if (timer) return;
    timer = setInterval(load, ConferenceConstants.CONF_SCHEDULE_TIMER);
    void load();
  }

  function stop(): void {
    clearInterval(timer);
    timer = undefined;
  }

  onBusEvent('meeting-schedule-changed', load);
  onMounted(start);
  onActivated(start);
  onDeactivated(stop);
  onScopeDispose(stop);

  return { confList, total, cursor, isLoaded, hasFailed, loadMore };
}
