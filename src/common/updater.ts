import type { ServiceEvent } from '@/framework/common/events';
import { serviceKey } from '@/framework/common/service';
import { MAIN_WINDOW, WINDOW_KIND } from '@/framework/common/windows';

/** A release that the feed offers. */
export interface UpdateInfo {
  /** Its build version, dotted numbers. */
  releaseName: string;
  /** JSON: for each language code a list of lines. */
  releaseNotes?: string;
}

export interface DownloadProgress {
  /** Bytes. */
  total: number;
  transferred: number;
  /** 0 to 100. */
  percent: number;
}

export interface UpdateFailure {
  message: string;
  code?: string;
}

/** The server describes no release at all. */
export const NO_RELEASE = 'ERR_UPDATER_CHANNEL_FILE_NOT_FOUND';

/** Looks for newer releases and installs them. Calls return at once; what comes of them is told by the events. */
export interface Updater {
  checkUpdates(moduleName: string): void;
  checkUpdatesBackground(moduleName: string): void;
  /** Fetches the release that the last check has found. */
  downloadUpdate(): void;
  cancelDownload(): void;
  /** Asks first about what would be lost; then ends the application, puts the downloaded release in its place and starts it. */
  installNow(oldVersion: string, newVersion: string): void;
  /** Whether the last check was one that nobody asked for. */
  getProp(name: 'isBackground'): boolean;
  readonly onError: ServiceEvent<[failure: UpdateFailure]>;
  readonly onCheckingForUpdate: ServiceEvent;
  readonly onUpdateAvailable: ServiceEvent<[info: UpdateInfo]>;
  readonly onUpdateNotAvailable: ServiceEvent;
  readonly onDownloadProgress: ServiceEvent<[progress: DownloadProgress]>;
  readonly onUpdateDownloaded: ServiceEvent<[info: UpdateInfo]>;
}

export const UPDATER = serviceKey<Updater>('app-updater', {
  checkUpdates: [...MAIN_WINDOW, WINDOW_KIND.CLASSROOM],
  checkUpdatesBackground: MAIN_WINDOW,
  downloadUpdate: MAIN_WINDOW,
  cancelDownload: MAIN_WINDOW,
  installNow: MAIN_WINDOW,
  getProp: MAIN_WINDOW,
  onError: MAIN_WINDOW,
  onCheckingForUpdate: MAIN_WINDOW,
  onUpdateAvailable: MAIN_WINDOW,
  onUpdateNotAvailable: MAIN_WINDOW,
  onDownloadProgress: MAIN_WINDOW,
  onUpdateDownloaded: MAIN_WINDOW,
});

/** An installation whose outcome is still to be reported. */
export interface UpdateInstallRecord {
  enable: boolean;
  oldVersion?: string;
  newVersion?: string;
  /** A check that nobody asked for has found it. */
  auto?: boolean;
}

declare module '@/framework/common/stores' {
  interface StateValues {
    'my.startInstallUpdate': UpdateInstallRecord;
    /** Milliseconds since 1970. */
    'my.lastAutoCheckUpdates': number;
  }
}
