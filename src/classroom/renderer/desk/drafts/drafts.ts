import { ref } from 'vue';
import { turns } from '@/common/turns';
import type { SectionInfo } from '../../../common/records';
import { api } from '../../server/api';
import { succeeded } from '../../server/secondTry';
import { useClassroomStore, type SeriesDraft } from '../../server/store';

export const DRAFT_PAGE = '/desk/classroom/course/draftInfo';
export const DRAFT_SECTION_PAGE = '/desk/classroom/draftSectionInfo';

const begin = turns();

/** Lessons come from the service without ids. */
const withIds = (draft: SeriesDraft): SeriesDraft => ({
  ...draft,
  sectionList: draft.sectionList?.map((section) => ({ ...section, id: section.id || crypto.randomUUID() })),
});

/** The open draft is now this one, as the service has it. */
export function showSaved(draft: SeriesDraft): void {
  begin();
  useClassroomStore().selectDraftInfo = { ...withIds(draft), draftStatu: false };
}

/** Opens a draft; one that the service has is fetched anew. Without an answer it stays as the list had it. */
export async function selectDraft(draft: SeriesDraft): Promise<void> {
  const isCurrent = begin();
  useClassroomStore().selectDraftInfo = withIds(draft);
  if (draft.draftStatu || !draft.id) return;
  const answer = await api.getSeriesDraftDetail(draft.id).catch(() => undefined);
  if (isCurrent() && answer?.result.resultCode === 0) showSaved(answer.data);
}

/** Changes the open draft here; the service has it once it is saved. */
export function changeDraft(change: Partial<SeriesDraft>): void {
  const store = useClassroomStore();
  begin();
  store.selectDraftInfo = { ...store.selectDraftInfo, ...change, draftStatu: true };
}

export function removeSections(ids: readonly string[]): void {
  const { sectionList = [] } = useClassroomStore().selectDraftInfo;
  changeDraft({ sectionList: sectionList.filter(({ id }) => !ids.includes(id)) });
}

/** Puts a lesson in the place of the one with its id, or behind the others. */
export function putSection(section: SectionInfo): void {
  const { sectionList = [] } = useClassroomStore().selectDraftInfo;
  const isKnown = sectionList.some(({ id }) => id === section.id);
  changeDraft({
    sectionList: isKnown ? sectionList.map((each) => (each.id === section.id ? section : each)) : [...sectionList, section],
  });
}

export function forgetDraft(): void {
  begin();
  useClassroomStore().selectDraftInfo = {};
}

/** The list may lack some of the service's drafts. */
export const isDraftMissing = ref(false);

/** The drafts that the service has. Of those that were never saved only the open one stays. */
export async function refreshDrafts(): Promise<void> {
  const store = useClassroomStore();
  const answer = await api.querySeriesDraftList().catch(() => undefined);
  isDraftMissing.value = !succeeded(answer);
  if (!succeeded(answer)) return;
  const { timestamp } = store.selectDraftInfo;
  store.draftList = [...answer.data, ...store.draftList.filter((draft) => !draft.id && draft.timestamp === timestamp)];
}
