import { readFile } from 'node:fs/promises';
import { CRASH_PAGE, type CrashDumpInfo, type CrashPageTexts } from '@/common/crash';
import { CLIENT_API_PATH } from '@/common/login/routeUrls';
import { RZP_SERVICE, rzpUtil, servedCountry } from '@/common/rzpUtil';
import { getDeviceId } from '@/framework/common/device';
import { WINDOW_KIND } from '@/framework/common/windows';
import { configStore, scopedLogger } from '@/framework/main';
import { httpClient } from '@/framework/main/http';
import { SystemLanguage } from '@/langs/main/systemLanguage';
import type { AppWindow } from '@/platform/runtime/main';
import type { Application } from '../application';
import { findDump, offered } from './dumps';
import { withoutContent } from './minidump';

const logger = scopedLogger('crash');

/** A dump is written just before its crash is told. */
const DUMP_AGE = 10_000;
/** The application ends, whether the server answers or not. */
const PATIENCE = 60_000;

const WIDTH = 592;
const USUAL_HEIGHT = 360;
/** Languages whose texts take more room. */
const HEIGHTS: Record<string, number> = {
  ...Object.fromEntries(
    'pt_BR bg_BG pl_PL ru_RU fr_FR nl_NL hr_HR ro_RO mk_MK es_US es_ES sv_SE sr_RS sk_SK sl_SI tr_TR uk_UA hu_HU in_ID lt_LT'
      .split(' ')
      .map((code) => [code, 382]),
  ),
  de_DE: 400,
  el_GR: 420,
};

/** When the main window's page crashes, the window shows the crash page, which ends the application or starts it anew. */
export function crashReporter(app: Application, mainWindow: AppWindow): void {
  const { messages, crashDumps } = app.runtime;
  const started = Date.now();
  let dump: ReturnType<typeof offered> = { path: '' };
  let language = 'en_US';

  // At the crash their file may be gone: a newer program may stand in the running one's place.
  mainWindow.once('ready', () => void readTexts());
  mainWindow.on('crashed', async ({ reason }) => {
    const crashed = Date.now();
    logger.error('The main window has crashed:', reason);
    // A crash page that crashes too would come back for ever.
    if (app.hasCrashed) return app.quit();
    app.hasCrashed = true;
    if (mainWindow.isDestroyed) return app.relaunch();
    for (const window of app.runtime.windows) if (window !== mainWindow) window.destroy();
    try {
      dump = offered(await findDump(crashDumps, Math.max(started, crashed - DUMP_AGE)));
      language = configStore().getItem('my.locale') || language;
      await (await readTexts()).setLocale(language);
      await showCrashPage(mainWindow, language);
    } catch (error) {
      logger.error('The crash page could not be shown:', error);
      app.quit();
    }
  });

  const ending = (end: () => void) => async (_sender: unknown, { getFile }: { getFile: string }) => {
    if (!app.hasCrashed) return;
    if (getFile && getFile === dump.path) await upload(dump as CrashDumpInfo);
    end();
  };
  messages.answer(CRASH_PAGE.TEXTS, () => textsOf(dump, language));
  messages.on(CRASH_PAGE.RESTART, ending(app.relaunch));
  messages.on(CRASH_PAGE.CLOSE, ending(app.quit));
}

/** In the middle of where the window was, as small as a dialog. */
async function showCrashPage(window: AppWindow, language: string): Promise<void> {
  const size = { width: WIDTH, height: HEIGHTS[language] ?? USUAL_HEIGHT };
  const { x, y, width, height } = window.getBounds();
  window.limitSize({ minWidth: size.width, minHeight: size.height, maxWidth: size.width, maxHeight: size.height });
  const middle = { x: Math.round(x + (width - size.width) / 2), y: Math.round(y + (height - size.height) / 2) };
  window.setBounds({ ...middle, ...size });
  window.kind = WINDOW_KIND.CRASH;
  await window.load('static/crash/index.html');
  window.show();
}

/** The catalogue takes time to load, for which the first window doesn't wait. */
const readTexts = async () => (await import('@/langs')).i18n;

async function textsOf(maxObj: CrashPageTexts['maxObj'], locale: string): Promise<CrashPageTexts> {
  const i18n = await readTexts();
  return {
    title: i18n.t('OV_Crash_Title'),
    message: i18n.t('OV_Crash_Message'),
    reload: i18n.t('OV_Crash_Reload'),
    close: i18n.upperCase(i18n.t('OV_Crash_Close')),
    messagepro: i18n.t('OV_Crash_Messagepro'),
    commit: i18n.upperCase(i18n.t('OV_Crash_Commit')),
    uncommit: i18n.t('OV_Crash_Uncommit'),
    sendfile: i18n.t('OV_Crash_Sendfile'),
    maxObj,
    mirLanguage: i18n.isMirrorLanguage(),
    locale,
  };
}

/** Never fails: a report that can't be sent keeps nobody from going on. */
async function upload({ path, name }: CrashDumpInfo): Promise<void> {
  try {
    const store = rzpUtil.getRzp('OrvanePC', servedCountry(SystemLanguage.localCountry), RZP_SERVICE.ORVANE)?.STORE;
    if (!store) throw new Error('No server is known for this country');
    const form = new FormData();
    form.append('method', 'client.crashs');
    form.append('upload_file_minidump', new Blob([withoutContent(await readFile(path))]), name);
    const fields = {
      // What the server knows the client's runtime by.
      ver: '12.0.6',
      platform: process.platform,
      process_type: 'renderer',
      guid: name.split('.')[0]!,
      _version: process.env.APP_VERSION!,
      _productName: 'Orvane',
      extra: 'extra',
      deviceId: await getDeviceId(),
      deviceType: '2',
    };
    for (const [field, value] of Object.entries(fields)) form.append(field, value);
    const { data } = await httpClient.post(store + CLIENT_API_PATH, form, { timeout: PATIENCE });
    logger.info('send file', data);
  } catch (error) {
    logger.error('The crash report could not be sent:', error);
  }
}
