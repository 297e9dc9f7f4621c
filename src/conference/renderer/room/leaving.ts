import { reactive, ref } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { END_REASON, type ConfResponse } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { ConferenceConstants } from '../../common/constants';
import type { ConfWinCloseRequest } from '../../common/messages';

const logger = scopedLogger('leaving', 'conference');

const { CLOSE_WIN_TYPE_DIRECTLY, CLOSE_WIN_TYPE_DELAY, CLOSE_WIN_TYPE_WAIT, TIMER_INTERVAL_3000_MS } = ConferenceConstants;

/** Value of a request to close that the controller gives back before anything closes. */
const BEFORE_CLOSE = 'before-close-conference-window';

/** What the person reads when the meeting is over for them; for any other reason that it has ended. */
const END_TEXTS: Record<number, string> = {
  [END_REASON.NETWORK]: 'CONFERENCE_MODULE.CONF_NETWORR_ERR',
  [END_REASON.KICKED_OUT]: 'CONFERENCE_MODULE.CONF_BE_KICKOUT',
  [END_REASON.UNKNOWN]: 'CONFERENCE_MODULE.CONF_NETWORR_ERR',
};

/** Asks the controller to close the window. */
export type CloseWindow = (closeType: ConfWinCloseRequest['closeType'], value?: string) => void;

interface Surroundings {
  conference: Conference;
  close: CloseWindow;
  /** Whether the system has a network. */
  isOnline(): boolean;
  isJoined(): boolean;
  /** The meeting is over for this person. */
  left(): void;
  toast(text: string): void;
}

/** The ways out of the meeting. */
export function createLeaving({ conference, close, isOnline, isJoined, left, toast }: Surroundings) {
  /** The person is asked whether to leave. */
  const isShowExitWin = ref(false);
  /** The window closes by itself. */
  let hasLeft = false;

  /** `answered` is called whatever the server says. */
  function leave(endsForAll: boolean, answered?: (code: ConfResponse['code']) => void): void {
    isShowExitWin.value = false;
    if (!isJoined()) return;
    hasLeft = true;
    left();
    conference.leaveConference(endsForAll, ({ code }) => {
      logger.info('left with code', code);
      answered?.(code);
    });
  }

  /** The window closes once the text, if there is one, could be read. */
  function closeWith(text?: string): void {
    if (text) toast(text);
    close(CLOSE_WIN_TYPE_DELAY, String(TIMER_INTERVAL_3000_MS));
  }

  return reactive({
    isShowExitWin,
    closeWith,

    clickOpenExitWinBtn(): void {
      if (hasLeft) return;
      if (isOnline()) isShowExitWin.value = true;
      else close(CLOSE_WIN_TYPE_DIRECTLY);
    },

    /** The window is to close, by its own button or by the desktop. */
    exitRequested(): void {
      if (hasLeft) return;
      // Without a meeting there is nothing to ask.
      if (isJoined()) isShowExitWin.value = true;
      else close(CLOSE_WIN_TYPE_WAIT, BEFORE_CLOSE);
    },

    /** The controller would now close the window. */
    beforeClose(): void {
      isShowExitWin.value = false;
      close(CLOSE_WIN_TYPE_DIRECTLY);
    },

    /** The person's own wish. The host may end the meeting for all, and reads it if the others may still be in it. */
    confirmExit(endsForAll: boolean): void {
      leave(endsForAll, (code) => {
        if (code && endsForAll) closeWith(i18n.t('CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));
        else close(CLOSE_WIN_TYPE_DIRECTLY);
      });
    },

    /** The meeting is over for this device: one of `END_REASON`. */
    exit(reason: number): void {
      leave(false);
      closeWith(i18n.t(END_TEXTS[reason] ?? 'CONFERENCE_MODULE.CONF_OVER'));
    },
  });
}
