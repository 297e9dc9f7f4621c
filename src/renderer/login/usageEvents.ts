import { HomeCountryUtils } from '@/common/homeCountry';
import { usageEvents, type Outcome } from '@/common/usageEvents';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { stateStore } from '@/framework/renderer';

export function reportLoginData(startTime: number, result: Outcome): void {
  usageEvents.reportLogIn({ delay: Date.now() - startTime, result });
}

export async function reportLoginInfo(): Promise<void> {
  usageEvents.reportLoginInfo({
    UPID: stateStore().getItem('account.userAccountId'),
    UUID: await getDeviceId(),
    appVersion: runFacts.appVersion,
    deviceType: 2,
    country: HomeCountryUtils.getHomeCountry(),
  });
}

export function reportLogOut(startTime: number): void {
  usageEvents.reportLogOut({ delay: Date.now() - startTime, result: 1 });
}
