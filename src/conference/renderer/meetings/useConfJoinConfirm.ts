/*
 * Holds the state of one dialog in a reactive object that the page reads and the two functions
 * change; closing only hides it, so its type and meeting stay.
 */
import { reactive } from 'vue';
import type { ConferenceInfo } from '@/platform/media/renderer/conference';
import { ConferenceConstants } from '../../common/constants';

/** What a page with `ConfJoinConfirm` keeps for it. */
export function useConfJoinConfirm() {
  const dialog = reactive({
    confJoinConfirmVisible: false,
    confDialogType: ConferenceConstants.DIALOG_CONF_JOIN as string,
    curConf: undefined as ConferenceInfo | undefined,
    noCacheTag: 0,
  });
  return {
    dialog,
    openConfJoinConfirm(confDialogType: string, curConf?: ConferenceInfo): void {
      // Without `curConf` the meeting of the previous opening is cleared.
      Object.assign(dialog, { confJoinConfirmVisible: true, confDialogType, curConf, noCacheTag: Date.now() });
    },
    closeConfJoinConfirm(): void {
      dialog.confJoinConfirmVisible = false;
    },
  };
}
