import { MAIN_EVENTS, RENDERER_EVENTS } from '@/common/messages';
import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/main';
import type { AppWindow, Dispose } from '@/platform/runtime/main';
import type { Application } from '../application';

/**
 * A session that ends is noticed by every window. One of them asks the person to sign in again, and the main window
 * then leads there, whichever window it was.
 */
export function installReLogin(app: Application): void {
  const { messages } = app.runtime;
  let asking: { window: AppWindow; sessionId: string; forget: Dispose } | undefined;
  const currentSession = () => injector.get(ACCOUNT)!.getAT().sessionId;

  const confirmed = () => {
    const { sessionId, forget } = asking!;
    asking = undefined;
    forget();
    // Somebody may have signed out, or in again, under the open dialog.
    if (sessionId === currentSession()) app.mainWindow?.page.send(RENDERER_EVENTS.RELOGIN);
  };

  messages.answer(MAIN_EVENTS.MAY_ASK_TO_RELOGIN, ({ window }) => {
    if (asking && asking.window !== window) {
      // The question may stand where nobody sees it.
      asking.window.show();
      return false;
    }
    asking?.forget();
    asking = { window, sessionId: currentSession(), forget: window.once('closed', confirmed) };
    return true;
  });
  messages.on(MAIN_EVENTS.RELOGIN_CONFIRMED, ({ window }) => {
    if (asking?.window === window) confirmed();
  });
}
