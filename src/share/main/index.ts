import { SHARE, SHARING_WINDOWS, type ShareWindow } from '@/common/offers/share';
import { scopedLogger } from '@/framework/main';
import type { MainModule } from '@/main/application';
import { serveComputerSound } from '@/platform/media/main/computerSound';
import { serveScreenDrawing } from '@/platform/media/main/screenDrawing';
import { serveScreens } from '@/platform/media/main/screens';
import type { Page } from '@/platform/runtime/main';
import { ShareWindows } from './shareWindows';

const logger = scopedLogger('share');

/** What sharing a screen needs of the controller, in meetings and in lessons. */
const start: MainModule = ({ runtime }) => {
  const { messages } = runtime;
  const sharing = { from: SHARING_WINDOWS };
  serveScreens(runtime, sharing);
  serveComputerSound(runtime, sharing, logger);

  const windows = new Map<Page, ShareWindows>();
  const windowsOf = (page: Page) => {
    const known = windows.get(page);
    if (known) return known;
    const opened = new ShareWindows(runtime);
    windows.set(page, opened);
    const end = () => {
      opened.hide();
      windows.delete(page);
    };
    page.window.once('closed', end);
    page.window.once('crashed', end);
    return opened;
  };
  const renewPointer = serveScreenDrawing(runtime, sharing, (page) => windows.get(page)?.places ?? []);
  messages.on(SHARE.SHOW, (page, name, place, look) => {
    if (windowsOf(page).show(name, place, look)) renewPointer(page);
  });
  messages.on(SHARE.HIDE, (page, name?: ShareWindow) => {
    windows.get(page)?.hide(name);
    renewPointer(page);
  });
  messages.on(SHARE.MOVED, ({ window }, corner) => {
    for (const [page, each] of windows) {
      each.moved(window, corner);
      renewPointer(page);
    }
  });
  messages.on(SHARE.MESSAGE, ({ window }, type, data) => {
    for (const [page, each] of windows) if (each.owns(window)) page.send(SHARE.MESSAGE, type, data);
  });
};

export default start;
