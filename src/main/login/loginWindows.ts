import type { AppWindow, Runtime } from '@/platform/runtime/main';

/** Windows that the sign-in page opens, for a forgotten password or the like: one for each address. */
export class LoginWindows {
  private readonly windows = new Map<string, Promise<AppWindow>>();

  constructor(private readonly runtime: Pick<Runtime, 'openWindow'>) {}

  async show(address: string): Promise<void> {
    const open = this.windows.get(address);
    if (open) return (await open).show();
    const opening = this.runtime.openWindow({
      kind: 'login',
      path: 'static/login/window.html',
      width: 996,
      height: 652,
    });
    this.windows.set(address, opening);
    try {
      const window = await opening;
      window.once('closed', () => this.windows.delete(address));
      await new Promise<void>((loaded) => window.once('loaded', loaded));
      const frame = await window.openFrame({ address, title: 'QUANDOR ID', top: 0 });
      frame.show();
    } catch (error) {
      this.windows.delete(address);
      void opening.then((window) => window.destroy(), () => undefined);
      throw error;
    }
  }
}
