import { PERSON_WINDOWS } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';

/** What an embedded page of a server is told about the user and this client. */
export interface WebviewParams {
  /** The account's session id. */
  serviceToken?: string;
  accessToken?: string;
  locale?: string;
  userID?: string;
  sign: string;
  clientVersionCode: string;
  deviceType: number;
  deviceId: string;
  rzpUserInfoUrl?: string;
  countryCode?: string;
  userAgent: string;
  /** The classroom's page puts its own number here. */
  studentTotal: number;
  /** The page to open; added by its host. */
  srcUrl?: string;
  /** Who opens it; added by its host. */
  _openner?: 'feedback' | 'teamservice';
}

/** What a window hears of its web view. */
export type WebviewNotice =
  | [name: 'started']
  | [name: 'stopped', title: string, address: string]
  | [name: 'failed', code: number, description: string]
  /** Wishes of the page: a toast, the loading overlay, its own end. */
  | [name: 'showToast', text: string]
  | [name: 'showLoading' | 'hideLoading' | 'closeWebview']
  /** The page names the address of its service's first page. */
  | [name: 'home', address: string];

/** A web view is named by the id of the element that it fills. */
export const WEBVIEW = {
  OPEN: channel<[element: string, title: string, params: WebviewParams], void>('webview-open', PERSON_WINDOWS),
  LOAD: channel<[element: string, address: string]>('webview-load', PERSON_WINDOWS),
  BACK: channel<[element: string]>('webview-back', PERSON_WINDOWS),
  CLOSE: channel<[element: string]>('webview-close', PERSON_WINDOWS),
  NOTICE: channel<[element: string, notice: WebviewNotice]>('webview-notice'),
} as const;
