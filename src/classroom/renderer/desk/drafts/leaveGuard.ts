import { onScopeDispose } from 'vue';
import { useRouter } from 'vue-router';
import { useAppStore } from '@/renderer/store/app';
import { useUnsavedWork } from '@/renderer/unsavedWork';
import { askToDiscard } from '../../components/tell';
import { useClassroomStore } from '../../server/store';
import { DRAFT_PAGE, DRAFT_SECTION_PAGE, errandOf, forgetDraft, refreshDrafts } from './drafts';

const PAGES = [DRAFT_PAGE, DRAFT_SECTION_PAGE];

/** What brings the open draft to the service, with all its changes. */
function delivery() {
  const { selectDraftInfo } = useClassroomStore();
  const errand = errandOf(selectDraftInfo);
  return errand?.draft === selectDraftInfo ? errand : undefined;
}

/** Whether the open draft is saved, or the person would give its changes up. */
async function mayLoseDraft(): Promise<boolean> {
  const store = useClassroomStore();
  if (store.selectDraftInfo.draftStatu) await delivery()?.done;
  if (!store.selectDraftInfo.draftStatu) return true;
  return askToDiscard();
}

/** Whether the open draft can give way to something else; one whose changes the person gives up is forgotten. */
export async function mayLeaveDraft(): Promise<boolean> {
  if (!(await mayLoseDraft())) return false;
  if (useClassroomStore().selectDraftInfo.draftStatu) {
    forgetDraft();
    void refreshDrafts();
  }
  return true;
}

/**
 * Asks before any way out of an unsaved draft, unless somebody is signed out against their will. For a page that lives as long
 * as the draft, which may be kept while others are shown.
 */
export function useLeaveGuard(): void {
  const app = useAppStore();
  const store = useClassroomStore();
  // Whoever then stays in a meeting after all, and so in the application, still has the draft.
  useUnsavedWork(() => Boolean(store.selectDraftInfo.draftStatu), mayLoseDraft);
  const end = useRouter().beforeEach((to, from) => {
    const isLeaving = PAGES.includes(from.path) && !PAGES.includes(to.path);
    // One that doesn't get to the service is still there when the person comes back.
    return !isLeaving || !app.isShowMenu || delivery() !== undefined || mayLeaveDraft();
  });
  onScopeDispose(end);
}
