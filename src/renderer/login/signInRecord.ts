import type { AccountInfo, AT, UserInfo } from '@/framework/common/account';

/** A session whose owner is known: what every way of signing in comes to before the terms are checked. */
export interface SignInRecord extends AT, Partial<Pick<AccountInfo, 'blocklist' | 'tabInfo'>> {
  userInfo: UserInfo;
}

/** Somebody who agreed to a country's terms on this device. */
export interface DeviceSignEntry {
  /** Stored encrypted. */
  userId: string;
  country: string;
}

declare module '@/framework/common/stores' {
  interface StateValues {
    'my.signAgreementInfo': DeviceSignEntry[];
    /** A sign-in that waits until its owner agrees to the terms. */
    'my.StoreUserAgrSignInfo': SignInRecord | false;
  }
}
