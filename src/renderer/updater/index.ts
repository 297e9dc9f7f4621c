import { NO_RELEASE, UPDATER, type UpdateFailure, type UpdateInfo } from '@/common/updater';
import { usageEvents } from '@/common/usageEvents';
import { runFacts } from '@/framework/common/runFacts';
import { client, configStore, eventBus, scopedLogger, stateStore } from '@/framework/renderer';
import { closeBoxes } from '@/ui/messageBox';
import { showFailureBox, showLatestVersionBox } from './boxes';
import { useUpdaterStore } from './store';

const log = scopedLogger('renderer-handler');

/** The main window looks for updates, offers them and, once one is downloaded, has it installed. */
export function followUpdates(): void {
  const updater = client.getService(UPDATER);
  const store = useUpdaterStore();
  /** A check that nobody asked for ends silently. */
  const isForeground = async () => !(await updater.getProp('isBackground'))[0];

  updater.onCheckingForUpdate(() => {
    log.info('appUpdater', 'Checking for update');
    store.checkUpdate();
  });
  updater.onUpdateAvailable(({ releaseName, releaseNotes }) => {
    store.checkUpdate(false);
    store.setNewVersion(releaseName);
    store.setNewVersionReleaseNotes(notesOf(releaseNotes));
    store.showAvailableUpdate();
  });
  updater.onUpdateNotAvailable(async () => {
    store.checkUpdate(false);
    if (await isForeground()) showLatestVersionBox(runFacts.appVersion);
  });
  updater.onDownloadProgress((progress) => {
    log.info('appUpdater', 'download update progress...', progress.percent);
    store.setUpdatesDownloadProgress(progress);
  });
  updater.onUpdateDownloaded(() => {
    log.info('appUpdater', 'Update downloaded');
    store.downloadUpdatesComplete();
    // Whoever doesn't want to end the client now finds the offer again.
    store.isDownloading = false;
    void updater.installNow(runFacts.appVersion, store.updaterInfo.newVersion);
  });
  updater.onError(async (failure) => {
    const code = codeOf(failure);
    log[code === NO_RELEASE ? 'info' : 'error']('appUpdater', code ?? failure.message);
    // A download was asked for, whoever has looked for it.
    const { isDownloading } = store;
    store.checkUpdate(false);
    store.showAvailableUpdate(false);
    if (!isDownloading && !(await isForeground())) return;
    closeBoxes();
    if (code === NO_RELEASE) showLatestVersionBox(runFacts.appVersion);
    else showFailureBox();
  });

  eventBus.on('orvane-login', () => void checkOnceADay());
  eventBus.on('get-analytics-switch', reportInstallation);
}

function codeOf({ message, code }: UpdateFailure): string | undefined {
  return message.includes('sha512 checksum mismatch') ? 'SHA512_CHECKSUM_MISMATCH' : code;
}

function notesOf(text: UpdateInfo['releaseNotes']): Record<string, string[]> {
  try {
    const notes = Object(JSON.parse(text || '{}')) as Record<string, unknown>;
    const linesOf = (lines: unknown) => [lines].flat().filter((line) => typeof line === 'string');
    return Object.fromEntries(Object.entries(notes).map(([language, lines]) => [language, linesOf(lines)]));
  } catch (error) {
    log.error('The release notes can not be read:', error);
    return {};
  }
}

async function checkOnceADay(): Promise<void> {
  const isWanted = configStore().getItem('my.autoUpdate');
  log.info('autoCheckUpdates: ', isWanted);
  if (!isWanted) return;
  const last = new Date(stateStore().getItem('my.lastAutoCheckUpdates') ?? 0);
  if (last.toDateString() === new Date().toDateString()) {
    log.info('Auto check for updates: already checked');
    return;
  }
  log.info('Auto check for updates');
  await client.getService(UPDATER).checkUpdatesBackground('base');
  stateStore().setItem('my.lastAutoCheckUpdates', Date.now(), true);
}

/** The first sign-in after an installation tells whether the new version runs. */
function reportInstallation(): void {
  const { enable, auto, newVersion } = stateStore().getItem('my.startInstallUpdate') ?? {};
  if (!enable) return;
  const outcome = { type: auto ? 1 : 2, result: newVersion === runFacts.appVersion ? 1 : 2 } as const;
  usageEvents.reportUpdate(outcome);
  log.info('Report install update data', newVersion, runFacts.appVersion, outcome);
  stateStore().setItem('my.startInstallUpdate', { enable: false }, true);
}
