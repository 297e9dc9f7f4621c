import { HomeCountryUtils } from '@/common/homeCountry';
import { IM_SERVICE } from '@/common/offers/im';
import { siteOf } from '@/common/rzpUtil';
import { sysConfig } from '@/common/sysConfig';
import type { Outcome } from '@/common/usageEvents';
import type { WebviewParams } from '@/common/webview';
import { ACCOUNT } from '@/framework/common/account';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { configStore, injector, report, stateStore } from '@/framework/renderer';
import { signService } from './login/services';
import { useRootStore } from './store/root';

interface ServerError {
  resultCode: unknown;
  resultDesc: unknown;
}

/** One call of the social-network service; the times are in milliseconds. */
type SnsCall = [traceId: string, interfaceName: string, startTime: number, endTime: number];

function reportSns(resultCode: unknown, resultDesc: unknown, [traceId, interfaceName, startTime, endTime]: SnsCall): void {
  report('22020501', 'SNSInterface', { traceId, interfaceName, resultCode, resultDesc, delay: endTime - startTime });
}

/** Small helpers of the window pages. */
export const RendererUtils = {
  /** False too while messaging has tried to connect and could not. */
  isHasNetWork(): boolean {
    return navigator.onLine && !injector.get(IM_SERVICE)?.isOffline;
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

  /** The numbers belong to a success, the error to a failure. */
  reportImportMember(
    addType: number,
    classId: string,
    /** 3: the person has given it up. */
    result: Outcome | 3,
    successNum?: number,
    failedNum?: number,
    error?: ServerError,
  ): void {
    const details =
      result === 1 ? { successNum, failedNum } : error && { resultCode: error.resultCode, resultDesc: error.resultDesc };
    report('12020602', 'ImportMember', { classId, addType, result, ...details });
  },

  reportDevEvent(pageName: string, method: string, event: string, result: unknown, role?: unknown): void {
    report('22030101', 'DevEvent', { pageName, method, event, result, role });
  },

  reportSNSSucceed({ data }: { data: { resultCode: unknown } }, ...call: SnsCall): void {
    reportSns(data.resultCode, 'success', call);
  },

  reportSNSFailed(error: { data?: { CException?: { errorCode?: unknown; errorDesc?: unknown } } }, ...call: SnsCall): void {
    const { errorCode = '', errorDesc = '' } = error.data?.CException ?? {};
    reportSns(errorCode, errorDesc, call);
  },
};
