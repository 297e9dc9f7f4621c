import { scopedLogger } from '@/framework/common/logger';
import { configStore } from '@/framework/common/stores';

const log = scopedLogger('HomeCountryUtils');

let logged = '';

/** The country that decides about site and servers: the system's until somebody signs in, then the account's. */
export const HomeCountryUtils = {
  getHomeCountry(): string | undefined {
    const country = configStore().getItem('my.userCountryCode');
    if (!country) return undefined;
    if (country !== logged) {
      logged = country;
      log.info(`current_Country====${country}`);
    }
    return country;
  },

  getHomeLanguage(): string {
    return configStore().getItem('my.locale') || Intl.DateTimeFormat().resolvedOptions().locale;
  },

  /** `alsoOs` when the country comes from the system: then it is remembered as the system's too. */
  setLocalCountry(code: string, alsoOs = false): void {
    configStore().setItem('my.userCountryCode', code, true);
    if (alsoOs) configStore().setItem('system.osCountryCode', code, true);
  },

  /** Whether the system's country is another one than at the last start. */
  differOsCountry(code: string): boolean {
    return configStore().getItem('system.osCountryCode') !== code;
  },
};
