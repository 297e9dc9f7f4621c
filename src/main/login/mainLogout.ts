import type { MainLogoutService } from '@/common/login/services';
import { sysConfig } from '@/common/sysConfig';
import { injector, stateStore } from '@/framework/main';
import type { Cookies } from '@/platform/runtime/main';
import { TRAY_NOTIFIER } from '../tray/trayNotifier';

export class MainLogout implements MainLogoutService {
  constructor(private readonly cookies: Cookies) {}

  async quit(): Promise<void> {
    const tray = injector.get(TRAY_NOTIFIER);
    tray?.stopFlashTray();
    tray?.removeClickHandler();
    await this.clearStorageData();
  }

  async clearStorageData(): Promise<void> {
    const loginUrl = stateStore().getItem('my.rzp.loginUrl');
    if (loginUrl) await this.cookies.clearOrigin(loginUrl);
    // The host begins with a "." there, as cookie domains do.
    await this.cookies.remove(sysConfig.accountCenterDomain.replace('://.', '://'), 'CASTGC');
  }
}
