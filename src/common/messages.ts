import { channel } from '@/platform/runtime/common/channel';
import type { BrowserLoginResult } from './login/browserLogin';
import type { TrayNotice } from './trayNotice';

/** Windows of the application, by what their page shows. The kind decides which messages a page may send. */
export const WINDOW_KIND = {
  MAIN: 'main',
  CONFERENCE: 'conference',
  CLASSROOM: 'classroom',
  TEAM_SERVICES: 'teamservices',
  IMAGE_VIEWER: 'im',
  /** A teaching tool: made by others, and kept apart from the rest. */
  TOOLLET: 'toollet',
  /** A page without a script. */
  OPEN_SOURCE: 'open-source',
} as const;

/** Messages from a window to the controller. */
export const MAIN_EVENTS = {
  /** Maximises the sender's window; one that is maximised is restored unless `only` is set. */
  MAXIMISE: channel<[only?: boolean]>('maximise'),
  MINIMISE: channel('minimise'),
  /** The close button: the window's own module decides what follows. */
  CLOSE: channel('close'),
  /** The sender's window answers under the given name whenever it is maximised or restored. */
  REPORT_MAXIMISED: channel<[replyName: string]>('report-maximised'),
  IS_MAIN_WINDOW: channel<[], boolean>('is-main-window'),
  COOKIE_QUERY: channel<[address: string], string>('cookie-query'),
  COOKIE_STORE: channel<[requestAddress: string, setCookie: string]>('cookie-store'),
  /** Sign-in is about to start: the controller loads its feature modules, once a run. */
  BEFORE_LOGIN: channel('before-login'),
  SHOW_LOGIN_VIEW: channel<[address: string, encodedRedirect: string]>('show-login-view'),
  /** The window has taken over the sign-in page's result; the page can go. */
  LOGIN_RESULT_TAKEN: channel('login-result-taken'),
  /** Whether this window may ask the person to sign in again; false while another one is asking. */
  MAY_ASK_TO_RELOGIN: channel<[], boolean>('may-ask-to-relogin'),
  /** The person has read that they must sign in again. */
  RELOGIN_CONFIRMED: channel('relogin-confirmed'),
  /** The signed-in person has another name now. */
  NICKNAME_CHANGED: channel('nickname-changed'),
  SIGN_DATA_CHANGED: channel<[change: { userCountryCode?: string; locale?: string }]>('sign-data-changed'),
  /** Whether the system starts the application when the person logs on; fails where it can't be told. */
  SET_AUTOMATIC_STARTUP: channel<[on: boolean], void>('set-automatic-startup'),
  TRAY_NOTICE: channel<[notice: TrayNotice]>('tray-notice'),
  /** The person is reading a chat: what the tray tells is no news any more. */
  CHAT_READ: channel('chat-read'),
  OPEN_SOURCE_NOTICE: channel('open-source-notice'),
  OPEN_EXTERNALLY: channel<[address: string]>('open-externally'),
  EXIT: channel('exit'),
} as const;

/** Notices of the controller to a window. */
export const RENDERER_EVENTS = {
  MAXIMISED: channel<[maximised: boolean]>('maximised'),
  /** Raised inside the window by its HTTP client. */
  PROXY_AUTH_FAILED: channel<[code: 'EPROXYAUTHFAILED']>('proxy-auth-failed'),
  LOG_OUT: channel('log-out'),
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
