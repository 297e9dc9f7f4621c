import { WINDOW_KIND } from '@/framework/common/windows';
import type { AppWindow, Runtime } from '@/platform/runtime/main';

/** Windows that the sign-in page opens, for a forgotten password or the like: one for each address. */
export class LoginWindows {
  private readonly windows = new Map<string, Promise<AppWindow>>();

  constructor(private readonly runtime: Pick<Runtime, 'openWindow'>) {}

  async show(address: string): Promise<void> {
    const open = this.windows.get(address);
    if (open) return (await open).show();
    const opening = this.open(address);
    const forget = () => this.windows.delete(address);
    this.windows.set(address, opening);
    opening.catch(forget);
    (await opening).once('closed', forget);
  }

  private async open(address: string): Promise<AppWindow> {
    const window = await this.runtime.openWindow({
      kind: WINDOW_KIND.LOGIN,
      path: 'static/login/window.html',
      width: 996,
      height: 652,
    });
    window.once('loaded', () => {
      window.openFrame({ address, title: 'QUANDOR ID', top: 0 }).then(
        (frame) => frame.show(),
        () => window.destroy(),
      );
    });
    return window;
  }
}
