import { HomeCountryUtils } from '@/common/homeCountry';
import { siteOf } from '@/common/rzpUtil';
import { sysConfig } from '@/common/sysConfig';
import type { WebviewParams } from '@/common/webview';
import { ACCOUNT } from '@/framework/common/account';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { configStore, injector, stateStore } from '@/framework/renderer';
import { signService } from './login/services';
import { useRootStore } from './store/root';

/** Small helpers of the window pages. */
export const RendererUtils = {
  isHasNetWork(): boolean {
    return navigator.onLine;
  },

  /** Also true while no home country is known. */
  isOverSeaSite(): boolean {
    return HomeCountryUtils.getHomeCountry() !== 'CN';
  },

  getSiteByCountryCode: siteOf,

  validateFileNameEmpty: (name: string): boolean => name.length > 0,

  /** The characters of a file name that are refused, each once. */
  validateFileName: (name: string): string[] => sysConfig.INVALID_FILE_NAME.filter((each) => name.includes(each)),

  /** The same for other texts. */
  validateInvalidChar: (text: string): string[] => sysConfig.INVALID_CHAR.filter((each) => text.includes(each)),

  validateStartWithDot: (name: string): boolean => !name.startsWith('.'),

  generateCharStr: (values: object): string => Object.values(values).join(' '),

  /** Fails when the request signature can't be had. */
  async getWebviewCommonParams(): Promise<WebviewParams> {
    const account = injector.get(ACCOUNT)?.getAT();
    const [sign, deviceId] = await Promise.all([signService.getSign(), getDeviceId()]);
    return {
      serviceToken: account?.sessionId,
      accessToken: account?.accessToken,
      locale: configStore().getItem('my.locale'),
      userID: useRootStore().userInfo.userId,
      sign,
      clientVersionCode: runFacts.appVersion,
      deviceType: 2,
      deviceId,
      rzpUserInfoUrl: stateStore().getItem('my.rzp.userInfo'),
      countryCode: configStore().getItem('my.userCountryCode'),
      userAgent: runFacts.userAgent,
      studentTotal: 0,
    };
  },
};
