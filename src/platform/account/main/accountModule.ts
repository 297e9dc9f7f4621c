/** The account client module: the owner's own sign-in on this machine. Every call answers with a result code at once. */
export interface AccountModule {
  Init_js(): number | string;
  Uninit_js(): number | string;
  /** Starts a sign-in, whose outcome comes as a notice. */
  SignIn_js(appId: string, scopes: string, reserved: string): number | string;
  /** 0 while the user is still the one who is signed in there. */
  HasAccountChanged_js(userId: string): number | string;
  OpenAccountCenter_js(): number | string;
  RegisterNotifyFunction_js(notify: AccountNotice): number | string;
}

export type AccountNotice = (code: number | string, authCode?: string) => void;

/** The account that somebody keeps on this machine, for all of the owner's applications. */
export interface DeviceAccount {
  /** Where the account provider gives codes to its own applications. */
  codeAddress: string;
  account: string;
  password: string;
}

const OK = 0;
const SIGNED_OUT = 0;
const SIGNED_IN = 1;
const FAILED = 8;
const NOT_INSTALLED = 12;

/** The module of a machine with that account; without one it is not installed. */
export function createAccountModule(device?: DeviceAccount): AccountModule {
  if (!device) {
    const notInstalled = () => NOT_INSTALLED;
    return {
      Init_js: notInstalled,
      Uninit_js: notInstalled,
      SignIn_js: notInstalled,
      HasAccountChanged_js: notInstalled,
      OpenAccountCenter_js: notInstalled,
      RegisterNotifyFunction_js: notInstalled,
    };
  }
  const { codeAddress, account, password } = device;
  let notify: AccountNotice = () => undefined;

  async function signIn(): Promise<void> {
    const response = await fetch(codeAddress, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ account, password }),
    });
    const { authCode } = (await response.json()) as { authCode?: string };
    if (authCode) notify(SIGNED_IN, authCode);
    else notify(FAILED);
  }

  return {
    Init_js: () => OK,
    Uninit_js: () => OK,
    SignIn_js() {
      signIn().catch(() => notify(FAILED));
      return OK;
    },
    // The account is given when the application starts and stays.
    HasAccountChanged_js: () => OK,
    // People go there to sign out; here that is all there is to do.
    OpenAccountCenter_js() {
      queueMicrotask(() => notify(SIGNED_OUT));
      return OK;
    },
    RegisterNotifyFunction_js(next) {
      notify = next;
      return OK;
    },
  };
}
