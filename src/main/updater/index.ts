import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isNewer } from '@/common/isNewer';
import { rzpUtil } from '@/common/rzpUtil';
import { sysConfig } from '@/common/sysConfig';
import { NO_RELEASE, UPDATER, type DownloadProgress, type UpdateFailure, type UpdateInfo, type Updater } from '@/common/updater';
import { EventEmitter, type ServiceEvent } from '@/framework/common/events';
import { scopedLogger, server, stateStore } from '@/framework/main';
import { prepareUpdate, swapIn } from '@/platform/updates/main/updatePackage';
import type { Application } from '../application';
import { mayEnd } from '../mainWindow';
import { fetchPackage, readRelease, type Release } from './feed';

const logger = scopedLogger('updater/index');

export interface UpdaterParts {
  buildVersion: string;
  /** The folder from which updates come. No page has a say in it: what lies there is run. */
  feed(): string;
  /** The folder whose parts an update replaces. */
  program: string;
  /** Where packages wait for their installation. */
  downloads: string;
  /** Whether the person lets the application end now. */
  mayEnd(): Promise<boolean>;
  /** Ends the application, runs `between` and starts it again. */
  relaunch(between: () => Promise<void>): void;
}

export class UpdaterService implements Updater {
  isBackground = false;
  /** Ends the download of the release that the last check has found. */
  cancellationToken?: AbortController;
  readonly onError: ServiceEvent<[UpdateFailure]> = new EventEmitter();
  readonly onCheckingForUpdate: ServiceEvent = new EventEmitter();
  readonly onUpdateAvailable: ServiceEvent<[UpdateInfo]> = new EventEmitter();
  readonly onUpdateNotAvailable: ServiceEvent = new EventEmitter();
  readonly onDownloadProgress: ServiceEvent<[DownloadProgress]> = new EventEmitter();
  readonly onUpdateDownloaded: ServiceEvent<[UpdateInfo]> = new EventEmitter();
  #feed = '';
  #release?: Release;
  /** The release's package, once it is checked and unpacked. */
  #package?: string;
  #isChecking = false;
  #isDownloading = false;

  constructor(private readonly parts: UpdaterParts) {}

  checkUpdates(moduleName: string): void {
    logger.info(`${moduleName} checkUpdates`);
    this.isBackground = false;
    void this.#check();
  }

  checkUpdatesBackground(moduleName: string): void {
    if (!moduleName) throw new Error('checkUpdatesBackground failed, parameter moduleName is required');
    logger.info(`${moduleName} checkUpdatesBackground`);
    this.isBackground = true;
    void this.#check();
  }

  downloadUpdate(): void {
    void this.#download();
  }

  cancelDownload(): void {
    this.cancellationToken?.abort();
    this.cancellationToken = undefined;
  }

  async installNow(oldVersion: string, newVersion: string): Promise<void> {
    const file = this.#package;
    if (!file) return this.#fail(new Error('There is no downloaded release'));
    if (!(await this.parts.mayEnd())) return;
    const record = { enable: true, oldVersion, newVersion, auto: this.isBackground };
    stateStore().setItem('my.startInstallUpdate', record, true);
    this.parts.relaunch(async () => {
      await swapIn(this.parts.program);
      await rm(file, { force: true });
    });
  }

  getProp(name: 'isBackground'): boolean {
    return name === 'isBackground' && this.isBackground;
  }

  /** One check at a time; while a release is being fetched there is nothing to look for. */
  async #check(): Promise<void> {
    if (this.#isChecking || this.#isDownloading) return;
    this.#isChecking = true;
    this.onCheckingForUpdate.emit('event');
    try {
      this.#feed = this.parts.feed();
      const release = await readRelease(this.#feed);
      if (isNewer(release.releaseName, this.parts.buildVersion)) {
        this.#release = release;
        this.#package = undefined;
        this.cancellationToken = new AbortController();
        this.onUpdateAvailable.emit('event', infoOf(release));
      } else {
        this.onUpdateNotAvailable.emit('event');
      }
    } catch (error) {
      this.#fail(error);
    } finally {
      this.#isChecking = false;
    }
  }

  async #download(): Promise<void> {
    const signal = this.cancellationToken?.signal;
    const release = this.#release;
    if (!signal || !release || this.#isDownloading) return;
    this.#isDownloading = true;
    try {
      const onProgress = (progress: DownloadProgress) => this.onDownloadProgress.emit('event', progress);
      const file = await fetchPackage(this.#feed, release, this.parts.downloads, { signal, onProgress });
      await this.#prepare(file, release);
      if (signal.aborted) return;
      this.#package = file;
      this.onUpdateDownloaded.emit('event', infoOf(release));
    } catch (error) {
      if (!signal.aborted) this.#fail(error);
    } finally {
      this.#isDownloading = false;
    }
  }

  async #prepare(file: string, { sha512 }: Release): Promise<void> {
    try {
      await prepareUpdate(this.parts.program, { file, sha512 });
    } catch (error) {
      // The next try begins anew.
      await rm(file, { force: true });
      throw error;
    }
  }

  #fail(error: unknown): void {
    const { message, code } = error as UpdateFailure;
    if (code === NO_RELEASE) logger.info('No update is published');
    else logger.error('The update has failed:', error);
    this.onError.emit('event', { message, code });
  }
}

const infoOf = ({ releaseName, releaseNotes }: Release): UpdateInfo => ({ releaseName, releaseNotes });

export function installUpdater(app: Application): void {
  const { buildVersion, runtime, relaunch } = app;
  const program = join(runtime.pages, '..');
  const downloads = join(runtime.userData, 'updates');
  const feed = () => rzpUtil.getRzpDefault().STORE + sysConfig.publishUrl;
  server.registerService(UPDATER, new UpdaterService({ buildVersion, feed, program, downloads, mayEnd: () => mayEnd(app), relaunch }));
}
