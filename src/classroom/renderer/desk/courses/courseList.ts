import { computed, ref, shallowRef } from 'vue';
import { turns } from '@/common/turns';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { ReportResult } from '../../../common/classroomEnums';
import { DESK_EVENTS } from '../../../common/messages';
import type { SeriesInfo } from '../../../common/records';
import { api } from '../../server/api';
import { classroomReporter } from '../../server/reports';
import { askTwice, succeeded, troubleOf } from '../../server/secondTry';

/** `status` of an entry that is the heading of a group. */
export const GROUP_HEADING = 9;

interface Query {
  text: string;
  /** One of the service's, 0 for all. */
  status: number;
}

type Page = Awaited<ReturnType<typeof api.querySeriesList>>;

/** The person's courses, page by page. `loaded` hears when they have come anew. */
export function courseList(loaded: () => void) {
  const searchText = ref('');
  const showStatus = ref(0);
  /** What the courses below are asked for by; another record each time that this is something else. */
  const query = shallowRef<Query>({ text: '', status: 0 });
  const courses = shallowRef<SeriesInfo[]>([]);
  const total = ref(0);
  /** Nothing shows yet of what the person wants to see. */
  const isLoading = ref(false);
  const isLoadingMore = ref(false);
  /** Why something is missing, as the key of a text; empty while all has come that was asked for. */
  const trouble = ref('');
  const hasMore = computed(() => courses.value.length > 0 && courses.value.length < total.value);
  const begin = turns();
  /** None while the courses are still those of the last query. */
  let pages = 0;
  let isReloading = false;

  const request = (pageIndex: number) => {
    const { text, status } = query.value;
    return api.querySeriesList({ pageIndex, ...(text && { query: text }), ...(status && { showStatus: status }) });
  };

  /** As many pages as the person has seen already: nobody loses their place in a long list. */
  async function fetchPages(): Promise<{ last?: Page; all: SeriesInfo[]; count: number }> {
    let last = await askTwice(() => request(0), 'courseList');
    const all: SeriesInfo[] = [];
    for (let count = 1; ; count++) {
      all.push(...(last?.data ?? []));
      if (!succeeded(last) || count >= pages || all.length >= last.totalCount) return { last, all, count };
      last = await request(count).catch(() => undefined);
    }
  }

  /** Ends with "overtaken" where a newer request has taken its place. */
  async function reload(): Promise<Page | 'overtaken' | undefined> {
    const isCurrent = begin();
    isReloading = true;
    isLoading.value = !pages;
    const { last, all, count } = await fetchPages();
    if (!isCurrent()) return 'overtaken';
    isReloading = isLoading.value = isLoadingMore.value = false;
    trouble.value = troubleOf(last);
    if (succeeded(last)) {
      pages = count;
      courses.value = all;
      total.value = last.totalCount;
      runtime.send(DESK_EVENTS.CLASS_DATA_CHANGED);
      loaded();
    } else if (!pages) {
      courses.value = [];
    }
    return last;
  }

  /** What the person wants to see now. `since`: when they have opened the list, for the first time. */
  async function load(since?: number): Promise<void> {
    const wanted = { text: searchText.value, status: showStatus.value };
    if (wanted.text !== query.value.text || wanted.status !== query.value.status) {
      query.value = wanted;
      pages = 0;
    }
    trouble.value = '';
    const page = await reload();
    if (page === 'overtaken') return;
    if (since !== undefined) {
      const result = succeeded(page) ? ReportResult.SUCCEED : ReportResult.FAILED;
      classroomReporter.reportEnterClassroom({ delay: Date.now() - since, result });
    }
    if (!page && !document.hidden) toast(i18n.t('KVT_Liveportal_Connected_Failed'), 'error');
  }

  async function loadMore(): Promise<void> {
    if (isReloading || isLoadingMore.value || !hasMore.value) return;
    const isCurrent = begin();
    isLoadingMore.value = true;
    const page = await request(pages).catch(() => undefined);
    if (!isCurrent()) return;
    isLoadingMore.value = false;
    trouble.value = troubleOf(page);
    if (!succeeded(page)) return;
    pages++;
    courses.value = [...courses.value, ...page.data];
    total.value = page.totalCount;
  }

  /** Takes out one that is gone. */
  function remove(courseId: string): void {
    const others = courses.value.filter(({ id }) => id !== courseId);
    total.value -= courses.value.length - others.length;
    courses.value = others;
  }

  /** All of the person's courses have come, and this one isn't among them. */
  function lacks(courseId: string): boolean {
    const { text, status } = query.value;
    return pages > 0 && !text && !status && !hasMore.value && courses.value.every(({ id }) => id !== courseId);
  }

  return { searchText, showStatus, query, courses, isLoading, isLoadingMore, trouble, load, reload, loadMore, remove, lacks };
}
