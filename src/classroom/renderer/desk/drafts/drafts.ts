import { ref, shallowRef } from 'vue';
import { turns } from '@/common/turns';
import type { SectionInfo } from '../../../common/records';
import { api } from '../../server/api';
import { succeeded } from '../../server/secondTry';
import { useClassroomStore, type SeriesDraft } from '../../server/store';

export const DRAFT_PAGE = '/desk/classroom/course/draftInfo';
export const DRAFT_SECTION_PAGE = '/desk/classroom/draftSectionInfo';

/** One draft, however it was changed. Until the service has given it an id, it is known by when it was made. */
export const isSameDraft = (one: SeriesDraft, other: SeriesDraft): boolean =>
  (one.id !== undefined && one.id === other.id) || (one.timestamp !== undefined && one.timestamp === other.timestamp);

/** Something that the service does with a draft. */
interface Errand {
  /** As it was sent. */
  draft: SeriesDraft;
  /** It makes an end of the draft, which can't be changed any more. */
  isLast: boolean;
  done: Promise<void>;
}

const errands = shallowRef<readonly Errand[]>([]);

/** What is under way with a draft; there is never more than one thing. */
export const errandOf = (draft: SeriesDraft): Errand | undefined => errands.value.find((each) => isSameDraft(each.draft, draft));

export async function runErrand(draft: SeriesDraft, isLast: boolean, work: () => Promise<void>): Promise<void> {
  const errand = { draft, isLast, done: work() };
  errands.value = [...errands.value, errand];
  await errand.done.finally(() => (errands.value = errands.value.filter((each) => each !== errand)));
}

/** When those drafts were made that were sent without an answer: the service may have them, under ids that nobody here knows. */
export const unanswered = new Set<SeriesDraft['timestamp']>();

/** Services may keep no ids of lessons: those that are shown keep theirs, place by place. */
const withIds = (draft: SeriesDraft, shown: SeriesDraft = {}): SeriesDraft => ({
  ...draft,
  sectionList: draft.sectionList?.map((section, at) => ({
    ...section,
    id: section.id || shown.sectionList?.[at]?.id || crypto.randomUUID(),
  })),
});

/**
 * The service has told how it has a draft, for which it was asked when that was `asked`. Another one that is open by now
 * stays as it is, and so does what was changed since. True when the open draft is the one that the service has.
 */
export function showSaved(asked: SeriesDraft, saved: SeriesDraft): boolean {
  const store = useClassroomStore();
  const open = store.selectDraftInfo;
  if (!isSameDraft(asked, open)) return false;
  if (open === asked) store.selectDraftInfo = { ...withIds(saved, open), timestamp: open.timestamp, draftStatu: false };
  else open.id = saved.id;
  return open === asked;
}

/** Opens a draft; one that the service has is fetched anew. Without an answer it stays as the list had it. */
export async function selectDraft(draft: SeriesDraft): Promise<void> {
  const store = useClassroomStore();
  store.selectDraftInfo = withIds(draft);
  const shown = store.selectDraftInfo;
  if (draft.draftStatu || !draft.id) return;
  const answer = await api.getSeriesDraftDetail(draft.id).catch(() => undefined);
  if (answer?.result.resultCode === 0) showSaved(shown, answer.data);
}

/** Changes the open draft here; the service has it once it is saved. */
export function changeDraft(change: Partial<SeriesDraft>): void {
  const store = useClassroomStore();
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
  useClassroomStore().selectDraftInfo = {};
}

/** The list may lack some of the service's drafts. */
export const isDraftMissing = ref(false);

const begin = turns();
/** The drafts that the service has. Of those that were never saved only the open one stays. */
export async function refreshDrafts(): Promise<void> {
  const store = useClassroomStore();
  const isCurrent = begin();
  const answer = await api.querySeriesDraftList().catch(() => undefined);
  if (!isCurrent()) return;
  isDraftMissing.value = !succeeded(answer);
  if (!succeeded(answer)) return;
  const open = store.selectDraftInfo;
  store.draftList = [...answer.data, ...store.draftList.filter((draft) => !open.id && isSameDraft(draft, open))];
}
