import { MAIN_WINDOW, OWN_WINDOWS, PERSON_WINDOWS, WINDOW_KIND } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';
import type { BrowserLoginResult } from './login/browserLogin';
import type { TrayNotice } from './trayNotice';

/** Messages from a window to the controller. */
export const MAIN_EVENTS = {
  /** Maximises the sender's window; one that is maximised is restored unless `only` is set. */
  MAXIMISE: channel<[only?: boolean]>('maximise', OWN_WINDOWS),
  MINIMISE: channel('minimise', OWN_WINDOWS),
  /** The close button: the window's own module decides what follows. */
  CLOSE: channel('close', OWN_WINDOWS),
  /** The person was asked whether the window may close, and goes on in it. */
  STAYS: channel('stays', OWN_WINDOWS),
  /** They were asked in the main window, and give up what isn't saved. */
  LEAVES: channel('leaves', MAIN_WINDOW),
  /** The sender's window answers under the given name whenever it is maximised or restored. */
  REPORT_MAXIMISED: channel<[replyName: string]>('report-maximised', OWN_WINDOWS),
  /** No page asks for it yet. */
  IS_MAIN_WINDOW: channel<[], boolean>('is-main-window', OWN_WINDOWS),
  COOKIE_QUERY: channel<[address: string], string>('cookie-query', [...MAIN_WINDOW, WINDOW_KIND.CLASSROOM]),
  /** No page sends any yet. */
  COOKIE_STORE: channel<[requestAddress: string, setCookie: string]>('cookie-store', MAIN_WINDOW),
  /** Sign-in is about to start: the controller loads its feature modules, once a run. */
  BEFORE_LOGIN: channel('before-login', MAIN_WINDOW),
  SHOW_LOGIN_VIEW: channel<[address: string, encodedRedirect: string]>('show-login-view', MAIN_WINDOW),
  /** The window has taken over the sign-in page's result; the page can go. */
  LOGIN_RESULT_TAKEN: channel('login-result-taken', MAIN_WINDOW),
  /** Whether this window may ask the person to sign in again; false while another one is asking. */
  MAY_ASK_TO_RELOGIN: channel<[], boolean>('may-ask-to-relogin', PERSON_WINDOWS),
  /** The person has read that they must sign in again. */
  RELOGIN_CONFIRMED: channel('relogin-confirmed', PERSON_WINDOWS),
  /** The signed-in person has another name now. */
  NICKNAME_CHANGED: channel('nickname-changed', MAIN_WINDOW),
  SIGN_DATA_CHANGED: channel<[change: { userCountryCode?: string; locale?: string }]>('sign-data-changed', MAIN_WINDOW),
  /** Whether the system starts the application when the person logs on; fails where it can't be told. */
  SET_AUTOMATIC_STARTUP: channel<[on: boolean], void>('set-automatic-startup', MAIN_WINDOW),
  TRAY_NOTICE: channel<[notice: TrayNotice]>('tray-notice', MAIN_WINDOW),
  /** The person is reading the chat at this path. */
  CHAT_READ: channel<[path: string]>('chat-read', MAIN_WINDOW),
  /** Asks the person where to save what the page has at the address, under this name. Ends when that is done, or given up. */
  SAVE_AS: channel<[address: string, name: string], void>('save-as', [...MAIN_WINDOW, WINDOW_KIND.CLASSROOM]),
  OPEN_SOURCE_NOTICE: channel('open-source-notice', MAIN_WINDOW),
  /** Fails where the desktop can't open it. */
  OPEN_EXTERNALLY: channel<[address: string], void>('open-externally', PERSON_WINDOWS),
  EXIT: channel('exit', MAIN_WINDOW),
  /** Ends the application and starts it again, unless the person stays with what would be lost. */
  START_ANEW: channel('start-anew', PERSON_WINDOWS),
} as const;

/** Notices of the controller to a window. */
export const RENDERER_EVENTS = {
  MAXIMISED: channel<[maximised: boolean]>('maximised'),
  /** Raised inside the window by its HTTP client. Nothing listens to it yet. */
  PROXY_AUTH_FAILED: channel<[code: 'EPROXYAUTHFAILED']>('proxy-auth-failed'),
  /** Nothing sends it yet. */
  LOG_OUT: channel('log-out'),
  /** The person wants to end the application: the page asks them whether they give up what isn't saved. */
  MAY_LEAVE: channel('may-leave'),
  /** The sign-in page could not be loaded. */
  LOGIN_OFFLINE: channel<[failure: { statusCode: string }]>('login-offline'),
  /** The sign-in page reports that signing in has failed. */
  LOGIN_FAILED: channel<[failure: { statusCode: unknown }]>('login-failed'),
  LOGIN_RESULT: channel<[result: BrowserLoginResult]>('login-result'),
  /** Some window's session is gone: the main window signs out and shows the way back in. */
  RELOGIN: channel('relogin'),
  /** The person has clicked the tray after a notice, which carried this route. */
  TRAY_NOTICE_CLICKED: channel<[path: string]>('tray-notice-clicked'),
  /** The controller's feature modules are loaded, or why they could not be. */
  MODULES_READY: channel<[failure: string | undefined]>('modules-ready'),
} as const;
