import { defineStore } from 'pinia';
import { deskActions } from './desk';
import { discussionActions } from './discussion';
import { orderActions } from './orders';
import { initialState } from './state';

export type { SeriesDraft, StageTile } from './state';

/**
 * What desk and lesson keep in one window. Pages set the plain fields themselves; the operations are for what takes more
 * than that.
 */
export const useClassroomStore = defineStore('classroom', {
  state: initialState,
  actions: {
    ...orderActions,
    ...discussionActions,
    ...deskActions,

    /** The person has signed out: nothing of theirs stays. */
    cleanClassroomCache() {
      for (const { messageTimer } of this.msgContainer) if (messageTimer) clearTimeout(messageTimer);
      this.$reset();
    },
  },
});
