import type { MeetingInvitation } from '@/common/offers/conference';
import type { ContactItem } from '@/common/offers/im';
import { MAIN_WINDOW, WINDOW_KIND } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';
import type { ConferenceConstants } from './constants';

const MEETING = [WINDOW_KIND.CONFERENCE];

type Constant<Name extends keyof typeof ConferenceConstants> = (typeof ConferenceConstants)[Name];

export type JoinFailure = Constant<'CONF_JOIN_FAIL' | 'CONF_JOIN_PASSWORD_WRONG' | 'CONF_JOIN_LOCKED'>;

/** How the meeting window is to close. */
export interface ConfWinCloseRequest {
  closeType: Constant<'CLOSE_WIN_TYPE_DIRECTLY' | 'CLOSE_WIN_TYPE_DELAY' | 'CLOSE_WIN_TYPE_WAIT'>;
  /**
   * "delay": milliseconds. "wait": why joining failed, or any other text; the window stays, and its page is told.
   * Empty for "directly".
   */
  value: string;
}

/** Messages from a window to the controller. */
export const CONFERENCE_MAIN_EVENTS = {
  /** Opens the meeting window. The text is JSON; the window's page finds it as `handed.conferenceData`. */
  OPEN: channel<[conferenceData: string]>('conference-open', MAIN_WINDOW),
  CLOSE: channel<[request: ConfWinCloseRequest]>('conference-close', [...MAIN_WINDOW, ...MEETING]),
  /** The meeting window's page can't be seen any more. */
  HIDDEN: channel('conference-hidden', MEETING),
  /** Brings the sender's window before all others. */
  SHOW: channel('conference-show', MEETING),
} as const;

/** Notices of the controller to the meeting window. */
export const CONFERENCE_EVENTS = {
  /** The person wants to leave: the page asks, and then sends its request to close. */
  EXIT: channel('conference-exit'),
  FOCUSED: channel('conference-focused'),
  /** The window is about to be minimised. */
  STOP_VIDEO: channel('conference-stop-video'),
  /** True: the screen was locked, or the page is hidden although its window isn't minimised. */
  SCREEN_LOCKED: channel<[isLocked: boolean]>('conference-screen-locked'),
  /** The page doesn't listen to it yet. */
  JOIN_RESULT: channel<[failure: JoinFailure]>('conference-join-result'),
  BEFORE_CLOSE: channel<[value: string]>('conference-before-close'),
  /** With these values the page stops sharing its screen. */
  OPEN_BAND: channel<[band: { bandValue: 0; bandFlag: 1 }]>('conference-open-band'),
} as const;

/** Messages that the controller passes on as they are. */
export const CONFERENCE_RELAYS = {
  /** From the meeting to the main window, which answers with the contacts. */
  CONTACTS_WANTED: channel('conference-contacts-wanted', MEETING),
  /** From the main window to the meeting: the person's contacts, as messaging knows them; none when it couldn't tell. */
  CONTACTS: channel<[contacts: readonly ContactItem[]]>('conference-contacts', MAIN_WINDOW),
  /** From the meeting to the main window, which sends the invitations. */
  INVITATION: channel<[invitation: MeetingInvitation]>('conference-invitation', MEETING),
} as const;
