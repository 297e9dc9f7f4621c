import { onScopeDispose } from 'vue';
import { useRouter } from 'vue-router';
import { i18n } from '@/langs';
import { useAppStore } from '@/renderer/store/app';
import { useUnsavedWork } from '@/renderer/unsavedWork';
import { ask } from '@/ui/ask';
import { useClassroomStore } from '../../server/store';
import { DRAFT_PAGE, DRAFT_SECTION_PAGE, forgetDraft, refreshDrafts } from './drafts';

const PAGES = [DRAFT_PAGE, DRAFT_SECTION_PAGE];

/** Whether the open draft can be left: it is saved, or the person gives its changes up. */
export async function mayLeaveDraft(): Promise<boolean> {
  if (!useClassroomStore().selectDraftInfo.draftStatu) return true;
  const answer = await ask({
    text: i18n.t('KVT_Class_Draft_No_Save'),
    yes: i18n.t('KVT_Liveportal_Confirm'),
    no: i18n.t('KVT_Button_Cancel'),
  });
  if (answer) {
    forgetDraft();
    await refreshDrafts();
  }
  return answer;
}

/** Asks before any way out of an unsaved draft, unless somebody is signed out against their will. */
export function useLeaveGuard(): void {
  const app = useAppStore();
  const store = useClassroomStore();
  useUnsavedWork(() => Boolean(store.selectDraftInfo.draftStatu), mayLeaveDraft);
  const end = useRouter().beforeEach((to, from) => {
    const isLeaving = PAGES.includes(from.path) && !PAGES.includes(to.path);
    return !isLeaving || !app.isShowMenu || mayLeaveDraft();
  });
  onScopeDispose(end);
}
