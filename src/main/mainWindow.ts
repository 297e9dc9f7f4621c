import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import { sysConfig } from '@/common/sysConfig';
import { UNSAVED_WORK } from '@/common/unsavedWork';
import { usageEvents } from '@/common/usageEvents';
import { WINDOW_KIND } from '@/framework/common/windows';
import { handOver, scopedLogger, stateStore, usageSent } from '@/framework/main';
import { channel } from '@/platform/runtime/common/channel';
import type { AppWindow, Runtime, Sender } from '@/platform/runtime/main';
import type { Application } from './application';
import { readRoutes } from './routes';

const logger = scopedLogger('window-handler');

/** Opens the main window; it shows itself as soon as its page is there. Its end is the application's. */
export async function createWindow(app: Application): Promise<AppWindow> {
  const window = await app.runtime.openWindow({
    kind: WINDOW_KIND.MAIN,
    path: 'index.html',
    title: 'Orvane',
    width: 996,
    height: 652,
    minWidth: 996,
    minHeight: 652,
    frame: false,
    // The crash page asks for what it shows.
    handOver: () => (app.hasCrashed ? {} : pageStart(app, WINDOW_KIND.MAIN)),
  });
  window.once('ready', () => logger.info('Window Ready To Show', new Date()));
  window.on('newWindowRefused', ({ address }) => logger.warn('new-window preventDefault', address));
  window.on('navigationRefused', ({ address }) => logger.warn('Will Naviate to', address));
  window.on('close', (event) => {
    if (app.hasCrashed) return;
    event.preventDefault();
    // Without a tray nothing could bring a hidden one back.
    if (app.hasTray) hide(window);
    else void closeForGood(app);
  });
  window.once('closed', () => {
    app.mainWindow = undefined;
    // A window that must not close yet, such as a running meeting, keeps the application alive until it does.
    for (const other of app.runtime.windows) other.close();
  });
  return window;
}

/** What a window of the application is given when its page opens. */
export async function pageStart(app: Application, kind: string): Promise<Record<string, unknown>> {
  const { USER_AGENT, START_TIME, APP_VERSION } = process.env;
  return {
    ...handOver(kind),
    sysConfig,
    environment: { USER_AGENT, START_TIME, APP_VERSION },
    routes: await readRoutes(),
    startSource: app.arguments.all[0] === '-from:Desktop' ? 1 : 2,
  };
}

/** Brings the main window to the front; once that has closed, the one that still keeps the application alive. */
export function showMainWindow({ mainWindow, runtime }: Application): void {
  (mainWindow ?? runtime.windows[0])?.show();
}

/** The main window's own requests, and those that any window may make of its frame. */
export function installWindowHandler(app: Application): void {
  const { messages } = app.runtime;
  const isMain = (sender: Sender) => sender.window === app.mainWindow;

  messages.on(MAIN_EVENTS.MAXIMISE, ({ window }, only = false) => {
    if (window.isMaximised && !only) window.restore();
    else window.maximise();
  });
  messages.on(MAIN_EVENTS.MINIMISE, ({ window }) => window.minimise());
  messages.on(MAIN_EVENTS.CLOSE, (sender) => {
    if (isMain(sender)) sender.window.close();
    else usageEvents.reportOnlineTime(1);
  });
  messages.on(MAIN_EVENTS.START_ANEW, async () => (await mayEnd(app)) && app.relaunch());
  messages.answer(MAIN_EVENTS.IS_MAIN_WINDOW, isMain);
  // Pages say so whoever has asked; only `leaves` waits for it.
  messages.on(MAIN_EVENTS.STAYS, () => undefined);
  messages.on(MAIN_EVENTS.REPORT_MAXIMISED, (sender, replyName) => {
    const reply = channel<[maximised: boolean]>(replyName);
    sender.window.on('maximise', () => sender.send(reply, true));
    sender.window.on('unmaximise', () => sender.send(reply, false));
    sender.send(reply, sender.window.isMaximised);
  });
}

function hide(window: AppWindow): void {
  if (!window.isVisible) return;
  usageEvents.reportOnlineTime(1);
  window.hide();
}

/** The person ends the application, if they can. */
export async function closeForGood(app: Application): Promise<void> {
  const { mainWindow, hasCrashed } = app;
  if (!mainWindow || !(await mayEnd(app))) return;
  if (hasCrashed) return mainWindow.destroy();
  hide(mainWindow);
  await closeHidden(app, mainWindow);
}

/** Whether the person can end the application: they leave what is open, and give up what would be lost. */
export const mayEnd = async (app: Application): Promise<boolean> => (await mayLeave(app)) && liveWindowCloses(app);

/** Whether the main window has nothing unsaved, or they give it up there. */
async function mayLeave({ mainWindow, runtime, hasCrashed }: Application): Promise<boolean> {
  if (!mainWindow || hasCrashed || !stateStore().getItem(UNSAVED_WORK)) return true;
  mainWindow.show();
  return leaves(runtime, mainWindow, () => mainWindow.page.send(RENDERER_EVENTS.MAY_LEAVE));
}

/** Whether the person leaves the meeting or lesson that is open; true where there is none. */
async function liveWindowCloses({ runtime }: Application): Promise<boolean> {
  const live = runtime.windows.find(({ kind }) => kind === WINDOW_KIND.CONFERENCE || kind === WINDOW_KIND.CLASSROOM);
  return !live || leaves(runtime, live, () => live.close());
}

/** What the person answers in a window whose page asks them, or that closes at once. */
function leaves({ messages }: Runtime, window: AppWindow, ask: () => void): Promise<boolean> {
  const answer = new Promise<boolean>((resolve) => {
    const ends = [
      messages.on(MAIN_EVENTS.LEAVES, (sender) => sender.window === window && end(true)),
      messages.on(MAIN_EVENTS.STAYS, (sender) => sender.window === window && end(false)),
      window.once('closed', () => end(true)),
    ];
    function end(isLeaving: boolean): void {
      for (const stop of ends) stop();
      resolve(isLeaving);
    }
  });
  ask();
  return answer;
}

/** Closes the window once its page has sent what was reported, unless the person has called it back meanwhile. */
async function closeHidden({ runtime }: Application, window: AppWindow): Promise<void> {
  let isWanted = false;
  const stopWatching = window.once('show', () => (isWanted = true));
  await usageSent(window, runtime.messages);
  stopWatching();
  if (!isWanted) window.destroy();
}
