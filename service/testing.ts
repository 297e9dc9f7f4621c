import { serviceAddresses } from '@/common/serviceAddresses';
import { READY_MADE_PASSWORD } from './record';

/** What tests read from replies. */
export type Reply = Record<string, unknown> & { rtnCode?: number };

export interface SignedIn {
  userId: string;
  sessionId: string;
  accessToken: string;
  /** The client API's field `authorization`. */
  authorization: string;
}

function textOf(reply: Reply, field: string): string {
  const text = reply[field];
  if (typeof text !== 'string') throw new Error(`The service gives no ${field}: ${JSON.stringify(reply)}`);
  return text;
}

/** A small client of the service at `address`, for tests. */
export function testClient(address: string, country = 'US') {
  const addresses = serviceAddresses(address);

  async function post(url: string, body: object): Promise<Reply> {
    const response = await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    return (await response.json()) as Reply;
  }

  async function api(method: string, fields: Record<string, string> = {}): Promise<Reply> {
    const response = await fetch(`${addresses.STORE}/teamspace/api/clientApi`, {
      method: 'POST',
      body: new URLSearchParams({ method, ...fields }),
    });
    return (await response.json()) as Reply;
  }

  async function sign(accountZone = country): Promise<string> {
    return textOf(await api('client.front2', { locale: 'en_US', accountZone }), 'sign');
  }

  /** As the sign-in page does it. */
  async function enter(account: string, password = READY_MADE_PASSWORD): Promise<Reply> {
    return post(`${address}/account/sign-in`, { account, password, sign: await sign(), language: 'en' });
  }

  async function create(account: string, nickname = account, password = 'long enough'): Promise<Reply> {
    return post(`${address}/account/create`, { account, nickname, password, sign: await sign(), language: 'en' });
  }

  async function signIn(account: string, password?: string): Promise<SignedIn> {
    const sessionId = textOf(await enter(account, password), 'sessionId');
    const accessToken = textOf(await api('client.getToken', { sessionId, sign: await sign() }), 'accessToken');
    const { userInfo } = await api('client.userinfo', { accessToken });
    const authorization = JSON.stringify({ accessToken, serviceToken: sessionId });
    return { userId: textOf(userInfo as Reply, 'userId'), sessionId, accessToken, authorization };
  }

  return { addresses, post, api, sign, enter, create, signIn };
}
