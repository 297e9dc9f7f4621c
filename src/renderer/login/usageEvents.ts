import { HomeCountryUtils } from '@/common/homeCountry';
import { usageEvents, type Outcome } from '@/common/usageEvents';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { stateStore } from '@/framework/renderer';

const userAccountId = () => stateStore().getItem('account.userAccountId');

export function reportLoginData(startTime: number, result: Outcome): void {
  usageEvents.reportLogIn({ delay: Date.now() - startTime, result });
}

export async function reportLoginInfo(): Promise<void> {
  usageEvents.reportLoginInfo({
    UPID: userAccountId(),
    UUID: await getDeviceId(),
    appVersion: runFacts.appVersion,
    deviceType: 2,
    country: HomeCountryUtils.getHomeCountry(),
  });
}

export function reportLogOut(startTime: number): void {
  usageEvents.reportLogOut({ delay: Date.now() - startTime, result: 1 });
}

export function reportOnlineTime(): void {
  usageEvents.reportOnlineTime({
    UPID: userAccountId(),
    entryTime: runFacts.startTime,
    exitTime: Date.now(),
    operType: 2,
  });
}
