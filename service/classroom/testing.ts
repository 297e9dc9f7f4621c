import type { Answer } from '@/classroom/common/records';
import { testClient } from '../testing';

const CSRF_TOKEN = '/live/csrfToken/getCsrfToken';

/** A signed-in person who asks the classroom's server at the service's address. */
export async function classroomPerson(address: string, name: string, isNew = false) {
  const client = testClient(address);
  if (isNew) await client.create(name);
  const { accessToken, authorization } = await client.signIn(name, isNew ? 'long enough' : undefined);
  const cookie = `SNSSESSION=1;accessToken=${accessToken}`;
  const send = (path: string, init: RequestInit = {}) =>
    fetch(client.addresses.DES + path, { ...init, headers: { cookie, ...init.headers } });
  const answer = async <Reply>(sent: Promise<Response>) => (await (await sent).json()) as Answer & Reply;
  const get = <Reply = object>(path: string) => answer<Reply>(send(path));
  const { csrfToken } = await answer<{ csrfToken: string }>(send(CSRF_TOKEN, { method: 'POST' }));

  function change<Reply = object>(method: 'POST' | 'PUT' | 'DELETE', path: string, body: FormData | object = {}) {
    const isForm = body instanceof FormData;
    const headers = { 'x-qx-csrftoken': csrfToken, ...(!isForm && { 'content-type': 'application/json' }) };
    return answer<Reply>(send(path, { method, headers, body: isForm ? body : JSON.stringify(body) }));
  }
  const post = <Reply = object>(path: string, body?: FormData | object) => change<Reply>('POST', path, body);

  async function desk() {
    const uri = 'Fennick_tab_myDesk';
    const { layoutData } = await client.api('client.getTabDetail', { uri, authorization, sign: await client.sign() });
    return layoutData as { layoutName: string; layoutId: number; dataList: { list: Record<string, unknown>[] }[] }[];
  }

  return { send, get, post, change, desk };
}
