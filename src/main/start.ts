import { spawn } from 'node:child_process';
import { HomeCountryUtils } from '@/common/homeCountry';
import { servedCountry, useRoutes } from '@/common/rzpUtil';
import { fixSysConfig, sysConfig } from '@/common/sysConfig';
import {
  configStore,
  connectPages,
  flush,
  initMain,
  initMainStorage,
  injector,
  registerBIReporter,
  scopedLogger,
  startFramework,
} from '@/framework/main';
import { leadBrowser, startHttp } from '@/framework/main/http';
import { localeProbe } from '@/langs/main/localeProbe';
import { settleStartLanguage } from '@/langs/main/startLanguage';
import type { Runtime } from '@/platform/runtime/main';
import type { Application } from './application';
import type { StartArguments } from './arguments';
import { installCookieHandler, setCookies } from './cookieHandler';
import { crashReporter } from './crash';
import { environmentConfig } from './environment';
import { installEventHandler } from './eventHandler';
import { initLogin } from './login';
import { createWindow, installWindowHandler, showMainWindow } from './mainWindow';
import { installModulesHandler } from './modulesHandler';
import { readRoutes } from './routes';
import type { Instance } from './singleInstance';
import { startCommand } from './startCommand';
import { ORVANE_TRAY } from './tray/trayNotifier';
import { installUpdater } from './updater';
import { buildVersion, USER_AGENT } from './version';
import { installWebviews } from './webview';

const logger = scopedLogger('main');

/** Everything after the browser has started: settings, the main window, then the handlers that serve it. */
export async function startApplication(runtime: Runtime, args: StartArguments, instance: Instance): Promise<void> {
  startFramework(args.userData);
  logger.info('Start Main', new Date());
  logger.info('Orvane Version：', buildVersion);
  // Nobody may be reading the output any more. Telling of that would fail in the same way, without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('uncaughtException', (error, origin) => logger.info('uncaughtException: ', error, origin));
  process.on('unhandledRejection', (reason) => logger.error('unhandledRejection: ', reason));
  logger.info('Main Ready', new Date());

  fixSysConfig(environmentConfig());
  loadEnvParams();
  initMainStorage();
  settleStartLanguage({
    get: (path) => configStore().getItem(path),
    set: (path, code) => configStore().setItem(path, code, true),
  });
  const osCountry = storeOsCountry();
  initMain();
  startHttp(runtime, (address, text) => setCookies(runtime.cookies, address, text));
  useRoutes(await readRoutes());
  connectPages(runtime.messages);

  const app = createApplication(runtime, args, instance);
  instance.onSecondStart((secondArgs) => (secondArgs.includes('--uninstall') ? app.quit() : showMainWindow(app)));
  runtime.on('quit', app.quit);
  runtime.on('allWindowsClosed', app.quit);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, app.quit);
  // The launcher was killed. Without it the local service ends, too, and leaves its port to anybody.
  process.on('disconnect', app.quit);

  // Ready before the first page asks.
  await osCountry;
  installWindowHandler(app);
  initLogin(app);
  installModulesHandler(app);
  installCookieHandler(runtime);
  installEventHandler(app);
  installUpdater(app);
  installWebviews(app);
  app.mainWindow = await createWindow(app);
  leadBrowser(runtime);
  crashReporter(app, app.mainWindow);
  registerBIReporter(app.mainWindow);
  app.mainWindow.once('ready', async () => {
    try {
      await (await import('./tray')).installTray(app);
    } catch (error) {
      logger.error('The tray could not be installed:', error);
    }
  });
}

/** The home country follows the system's until an account's takes its place. */
async function storeOsCountry(): Promise<void> {
  const country = servedCountry((await localeProbe()).split('-').at(-1)!.toUpperCase());
  if (HomeCountryUtils.differOsCountry(country)) HomeCountryUtils.setLocalCountry(country, true);
}

/** What every process reads of the controller's environment. */
function loadEnvParams(): void {
  Object.assign(process.env, {
    USER_AGENT,
    START_TIME: String(Date.now()),
    DEFAULT_LOG_LEVEL: sysConfig.defaultLogLevel,
    ACCOUNT_CENTER_DOMAIN: sysConfig.accountCenterDomain,
    APP_VERSION: buildVersion,
  });
}

function createApplication(runtime: Runtime, args: StartArguments, instance: Instance): Application {
  let ending: Promise<void> | undefined;
  const end = async (between?: () => Promise<void>) => {
    // Whoever starts the application now gets a new one, as soon as this one has gone.
    instance.onSecondStart(() => false);
    await runtime.quit().catch((error: unknown) => logger.error('The runtime did not end in order:', error));
    await flush();
    await between?.().catch((error: unknown) => logger.error('The application starts again as it was:', error));
    instance.release();
  };
  const quit = () => void (ending ??= end().then(() => process.exit(0)));
  return {
    runtime,
    arguments: args,
    buildVersion,
    get hasTray() {
      return injector.get(ORVANE_TRAY)?.isShown ?? false;
    },
    quit,
    relaunch(between) {
      ending ??= end(between).then(() => {
        const [program, ...args] = startCommand();
        spawn(program!, args, { detached: true, stdio: 'inherit' }).unref();
        process.exit(0);
      });
    },
  };
}
