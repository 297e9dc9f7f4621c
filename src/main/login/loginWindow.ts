import { WINDOW_KIND } from '@/framework/common/windows';
import type { AppWindow, Frame, Runtime } from '@/platform/runtime/main';

interface Open {
  window: AppWindow;
  frame: Frame;
}

/** Shows what the person clicks on the sign-in page, a forgotten password or the like. There is one, for what was clicked last. */
export class LoginWindow {
  private address?: string;
  private opening?: Promise<Open>;

  constructor(private readonly runtime: Pick<Runtime, 'openWindow'>) {}

  async show(address: string): Promise<void> {
    const isNew = address !== this.address;
    this.address = address;
    if (this.opening) {
      const { window, frame } = await this.opening;
      if (isNew) frame.load(address);
      return window.show();
    }
    const opening = this.open(address);
    this.opening = opening;
    const forget = () => (this.opening = undefined);
    opening.catch(forget);
    (await opening).window.once('closed', forget);
  }

  private async open(address: string): Promise<Open> {
    const window = await this.runtime.openWindow({
      kind: WINDOW_KIND.LOGIN,
      path: 'static/login/window.html',
      width: 996,
      height: 652,
    });
    try {
      await new Promise<void>((loaded, failed) => {
        window.once('loaded', loaded);
        window.once('closed', () => failed(new Error('The window is closed.')));
      });
      const frame = await window.openFrame({ address, title: 'QUANDOR ID', top: 0 });
      frame.show();
      return { window, frame };
    } catch (error) {
      window.destroy();
      throw error;
    }
  }
}
