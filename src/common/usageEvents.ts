import { report } from '@/framework/common/reporter';
import { runFacts } from '@/framework/common/runFacts';
import { stateStore } from '@/framework/common/stores';

/** 1 success, 2 failure. */
export type Outcome = 1 | 2;

/** How long something took, in milliseconds, and how it ended. */
interface Timed {
  delay: number;
  result: Outcome;
}

interface LoginInfo {
  /** Encrypted, as the state keeps it. */
  UPID?: string;
  UUID: string;
  appVersion: string;
  deviceType: number;
  country?: string;
}

/** The application's own usage events, with the names that the analytics service knows their fields by. */
export const usageEvents = {
  reportLogIn: (body: Timed) => report('670010201', 'LogIn', { ...body }),
  reportGetRzp: (body: Timed) => report('670010202', 'getRzp', { ...body }),
  reportLogInSNS: (body: Timed) => report('670010203', 'LogInSNS', { ...body }),
  reportLogInIM: (body: Timed) => report('670010204', 'LogInIM', { ...body }),
  reportLogOut: (body: Timed) => report('670010301', 'LogOut', { ...body }),
  /** Type 1 is an update that the client has looked for by itself, 2 one that the person has asked for. */
  reportUpdate: (body: { type: 1 | 2; result: Outcome }) => report('670010401', 'UpdateResult', { ...body }),
  /** Source 1 is the desktop's icon. */
  reportStartLogIn: ({ version, source }: { version: string; source: number }) =>
    report('660010101', 'startup', { app_version: version, source }),
  reportLoginInfo: ({ UPID, UUID, appVersion, deviceType, country }: LoginInfo) =>
    report('660010301', 'loginInfo', { UPID, UUID, app_version: appVersion, device_type: deviceType, country }),
  reportAddDevice: (body: { UUID: string }) => report('660010302', 'addDevice', { ...body }),
  /** How long the application has run: 1 when a window was closed, 2 when the person has signed out. */
  reportOnlineTime: (operType: 1 | 2) =>
    report('660010401', 'onlineTime', {
      UPID: stateStore().getItem('account.userAccountId'),
      entry_time: runFacts.startTime,
      exit_time: Date.now(),
      oper_type: operType,
    }),
  reportOpenBeauty: (body: { beautyMode: 'open' | 'close' }) => report('661310001', 'openBeauty', { ...body }),
};
