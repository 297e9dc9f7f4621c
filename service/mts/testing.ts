import { issueMCode } from '../im/secrets';
import type { SharedRecord } from '../record';
import type { testClient } from '../testing';

/** What somebody needs to send and fetch files: a login and a code of their own. */
export async function filesLogin({ addresses, signIn }: ReturnType<typeof testClient>, record: SharedRecord, account: string) {
  const { userId, accessToken } = await signIn(account);
  const base = addresses.mtsServerUrl;
  const login = await fetch(`${base}/login?userid=${userId}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ access_token: accessToken }),
  });
  return { base, userId, mcode: issueMCode(record, userId), cookie: login.headers.get('set-cookie') ?? '' };
}
