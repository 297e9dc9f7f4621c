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
import { askTwice, succeeded } from '../../server/secondTry';

/** `status` of an entry that is the heading of a group. */
export const GROUP_HEADING = 9;

/** The person's courses, page by page. `changed` hears of each first page. */
export function courseList(changed: (courses: SeriesInfo[]) => void) {
  const searchText = ref('');
  /** One of the service's, 0 for all. */
  const showStatus = ref(0);
  const courses = shallowRef<SeriesInfo[]>([]);
  const total = ref(0);
  const isLoading = ref(false);
  const isLoadingMore = ref(false);
  const hasMore = computed(() => courses.value.length > 0 && courses.value.length < total.value);
  const begin = turns();
  let nextPage = 0;

  const request = (pageIndex: number) =>
    api.querySeriesList({
      pageIndex,
      ...(searchText.value && { query: searchText.value }),
      ...(showStatus.value && { showStatus: showStatus.value }),
    });

  /** From the beginning. `since`: when the person has opened the list, for the first time. */
  async function load(since?: number): Promise<void> {
    const isCurrent = begin();
    isLoading.value = true;
    const page = await askTwice(() => request(0), 'courseList');
    if (!isCurrent()) return;
    isLoading.value = false;
    isLoadingMore.value = false;
    const isLoaded = succeeded(page);
    if (since !== undefined) {
      const result = isLoaded ? ReportResult.SUCCEED : ReportResult.FAILED;
      classroomReporter.reportEnterClassroom({ delay: Date.now() - since, result });
    }
    if (!isLoaded) {
      if (!page && !document.hidden) toast(i18n.t('KVT_Liveportal_Connected_Failed'), 'error');
      return;
    }
    nextPage = 1;
    courses.value = page.data;
    total.value = page.totalCount;
    runtime.send(DESK_EVENTS.CLASS_DATA_CHANGED);
    changed(page.data);
  }

  async function loadMore(): Promise<void> {
    if (isLoading.value || isLoadingMore.value || !hasMore.value) return;
    const isCurrent = begin();
    isLoadingMore.value = true;
    const page = await request(nextPage).catch(() => undefined);
    if (!isCurrent()) return;
    isLoadingMore.value = false;
    if (!succeeded(page)) return;
    nextPage++;
    courses.value = [...courses.value, ...page.data];
    total.value = page.totalCount;
  }

  return { searchText, showStatus, courses, isLoading, isLoadingMore, hasMore, load, loadMore };
}
