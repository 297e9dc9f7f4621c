import { getInstallationId } from '@/common/installationId';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT, type UserInfo } from '@/framework/common/account';
import { getDeviceModel } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { injector, log, report } from '@/framework/renderer';
import { httpClient } from '@/framework/renderer/http';
import { Conference, connectConference, setAxios, setLogConfig } from '@/platform/media/renderer/conference';
import { runtime } from '@/platform/runtime/renderer';
import { refreshAT } from '@/renderer/login/services';
import { useConferenceStore } from './store';

/** By these the meeting server knows the client. */
const conferenceModuleConfig = { appId: '103969115', serviceId: '101993171', devType: 'Windows', terminalType: 1, env: 0 };

let devModel = 'unknown';

/** Once in a window, before anything else is asked of the meeting client module. */
export function prepareConference(): void {
  connectConference({
    line: runtime,
    server: sysConfig.conferenceUrl,
    report,
    openLog: ({ fileName, fileSize, backUps }) => log.get(fileName.replace(/\.log$/, ''), 'info', 'info', fileSize, backUps),
  });
  setAxios(httpClient);
  setLogConfig({ filePath: '', fileName: 'conferenceSdk.log', fileSize: 2_097_152, level: 'info', backUps: 4 });
  getDeviceModel().then(
    (model) => (devModel = model || devModel),
    () => undefined,
  );
}

/** Comes before any request, and again with another person. */
export function initConfSdk(userInfo: Partial<UserInfo>): void {
  const { appId, serviceId, env, ...device } = conferenceModuleConfig;
  Conference.initSdk({
    userInfo: {
      ...device,
      accessToken: getConfAccessToken(),
      devModel,
      deviceId: getConfDeviceId(),
      userId: userInfo.userId ?? '',
      siteId: String(userInfo.userSiteId ?? ''),
      nickname: userInfo.nickName ?? '',
      headImg: userInfo.portraitIcon ?? '',
      country: userInfo.userCountryCode ?? '',
    },
    envInfo: { env, appId: sysConfig.oauthClientId || appId, serviceId, appVer: runFacts.appVersion },
  });
}

export const getConfDeviceId = getInstallationId;

export const updateConfServiceToken = (accessToken: string): void => Conference.updateServiceToken(accessToken);

/** Ends once the meeting client module has a new access token. False: there is none, and whose session is over was asked to sign in again. */
export async function renewToken(): Promise<boolean> {
  try {
    updateConfServiceToken((await refreshAT('conference')).accessToken);
    return true;
  } catch {
    return false;
  }
}

/** The signed-in person; after the sign-out whoever the window's meeting was opened for. */
export function getConfUserInfo(): Partial<UserInfo> {
  const { userInfo } = injector.get(ACCOUNT)!.getAccountInfo();
  return userInfo.userId ? userInfo : (useConferenceStore().userInfo ?? {});
}

export const getUserId = (): string => getConfUserInfo().userId ?? '';
export const getConfSiteId = (): string => String(getConfUserInfo().userSiteId ?? '');
export const getConfAccessToken = (): string => injector.get(ACCOUNT)!.getAT().accessToken;

interface Participant {
  userId: string;
  deviceId: string;
}

/** Names one device of a person in a meeting. */
export const getUserCombinedId = (userId: string, deviceId = ''): string => `${userId}#${deviceId}`;

/** -1 when that device is not in the list. */
export function findParticipantIndex({ userId, deviceId }: Participant, list: readonly Participant[]): number {
  return list.findIndex((each) => each.userId === userId && each.deviceId === deviceId);
}

/** Somebody without a name is shown by the ends of the id. */
export function normalizeNickname({ nickname, userId }: { nickname?: string | null; userId: string }): string {
  return nickname?.trim() || (userId.length > 7 ? `${userId.slice(0, 2)}***${userId.slice(-2)}` : '***');
}
