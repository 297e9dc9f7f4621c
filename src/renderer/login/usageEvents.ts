import { HomeCountryUtils } from '@/common/homeCountry';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { report, stateStore } from '@/framework/renderer';

type Result = 1 | 2;
const SIGNED_OUT = 2;

const userAccountId = () => stateStore().getItem('account.userAccountId');

/** 1 for a sign-in that succeeded, 2 for one that failed. */
export function reportLoginData(startTime: number, result: Result): void {
  report('670010201', 'LogIn', { delay: Date.now() - startTime, result });
}

export async function reportLoginInfo(): Promise<void> {
  report('660010301', 'loginInfo', {
    UPID: userAccountId(),
    UUID: await getDeviceId(),
    app_version: runFacts.appVersion,
    device_type: 2,
    country: HomeCountryUtils.getHomeCountry(),
  });
}

export function reportLogOut(startTime: number): void {
  report('670010301', 'LogOut', { delay: Date.now() - startTime, result: 1 });
}

export function reportOnlineTime(): void {
  report('660010401', 'onlineTime', {
    UPID: userAccountId(),
    entry_time: runFacts.startTime,
    exit_time: Date.now(),
    oper_type: SIGNED_OUT,
  });
}
