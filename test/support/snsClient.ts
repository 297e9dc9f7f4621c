/*
 * Posts JSON to the social-network server over HTTP and signs in before it hands anything back.
 * The returned functions share one cookie, which the newest answer replaces, so a request belongs
 * after the answer to the one before.
 */
import { serviceAddresses } from '@/common/serviceAddresses';

export interface SnsAnswer {
  resultCode: number;
  /** The reply record, whatever the operation. */
  reply: Record<string, unknown>;
}

/** A signed-in client of the social-network server. */
export async function snsClient(address: string, { userId, accessToken }: { userId: string; accessToken: string }) {
  let cookie = '';

  async function post(operation: string, body: object = {}, headers: Record<string, string> = {}): Promise<SnsAnswer> {
    const response = await fetch(
      `${serviceAddresses(address).snsGroupUrl}${operation}?version=0111&clientversion=10009200`,
      {
        method: 'POST',
        headers: { 'content-type': 'application/json', cookie, ...headers },
        body: JSON.stringify({ userID: userId, ...body }),
      },
    );
    // An answer without a new cookie leaves the old one in use.
    cookie = response.headers.get('set-cookie') ?? cookie;
    const { resultCode, ...records } = (await response.json()) as { resultCode: number };
    const [name, reply] = Object.entries(records)[0] ?? [];
    // `ISNS/LoginSNS` expects a record `LoginSNSRsp`. With another result code than 0 there may be
    // no record, and `reply` is then undefined.
    const expected = `${operation.split('/')[1]!.replace(/^./, (letter) => letter.toUpperCase())}Rsp`;
    if (resultCode === 0 && name !== expected) throw new Error(`${operation} answered ${name}`);
    return { resultCode, reply: reply as SnsAnswer['reply'] };
  }

  const signIn = () => post('ISNS/LoginSNS', { accessToken });
  await signIn();
  return { post, signIn };
}
