import { report } from '@/framework/common/reporter';

/** 1 success, 2 failure. */
export type Outcome = 1 | 2;

/** How long something took, in milliseconds, and how it ended. */
interface Timed {
  delay: number;
  result: Outcome;
}

interface OnlineTime {
  /** Encrypted, as the state keeps it. */
  UPID?: string;
  /** The controller's start, in milliseconds since 1970, as digits. */
  entryTime?: string;
  exitTime: number;
  /** 1 the window was closed, 2 the person has signed out. */
  operType: 1 | 2;
}

interface LoginInfo {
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
  reportOnlineTime: ({ UPID, entryTime, exitTime, operType }: OnlineTime) =>
    report('660010401', 'onlineTime', { UPID, entry_time: entryTime, exit_time: exitTime, oper_type: operType }),
  reportOpenBeauty: (body: { beautyMode: 'open' | 'close' }) => report('661310001', 'openBeauty', { ...body }),
};
