import { once } from 'node:events';
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { get, request, type IncomingMessage } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startService, type Service } from './index';
import { testClient, type Reply } from './testing';

const SESSION_INVALID = 875036929;

let service: Service;
let client: ReturnType<typeof testClient>;

beforeEach(async () => {
  service = await startService({ port: 0, control: true });
  client = testClient(service.address);
});
afterEach(() => service.close());

test('a web site whose name leads to this computer is told nothing', async () => {
  const statusFor = (host: string) =>
    new Promise((resolve) => get(`${service.address}/received`, { headers: { host } }, (answer) => resolve(answer.resume().statusCode)));
  const { host, port } = new URL(service.address);
  const hosts = [host, `localhost:${port}`, `elsewhere.example:${port}`, `127.0.0.1.elsewhere.example:${port}`];
  expect(await Promise.all(hosts.map(statusFor))).toEqual([401, 401, 421, 421]);
  const connects = (name: string) =>
    new Promise((resolve) => {
      const socket = new WebSocket(`ws://${host}/im/messages`, { headers: { host: name } });
      socket.on('open', () => resolve(true)).on('error', () => resolve(false));
    });
  expect(await Promise.all(hosts.map(connects))).toEqual([true, true, false, false]);
});

test('requests that come one behind the other have their answers in that order', async () => {
  const { hostname, port } = new URL(service.address);
  const socket = connect(Number(port), hostname);
  const ask = (path: string) => `GET ${path} HTTP/1.1\r\nhost: localhost\r\n\r\n`;
  socket.write(ask('/received') + ask('/nowhere') + ask('/received').replace('\r\n\r\n', '\r\nconnection: close\r\n\r\n'));
  expect((await text(socket)).match(/HTTP\S+ \d+/g)).toEqual(['HTTP/1.1 401', 'HTTP/1.1 404', 'HTTP/1.1 401']);
});

test('whoever asks on and on behind an answer that has no end is cut off', async () => {
  const { hostname, port } = new URL(service.address);
  const socket = connect(Number(port), hostname);
  socket.on('error', () => undefined).resume();
  socket.write(['/presence', ...Array(1000).fill('/nowhere')].map((path) => `GET ${path} HTTP/1.1\r\nhost: localhost\r\n\r\n`).join(''));
  await once(socket, 'close');
});

test('clients are led on where they came from, and all else is under the address that the service was given', async () => {
  const far = await startService({ port: 0, address: 'http://127.0.0.1:9' });
  const { port } = new URL(far.address);
  const { signIn, api, addresses } = testClient(`http://localhost:${port}`);
  expect(await (await fetch(addresses.trsServerUrl)).json()).toMatchObject({ address: `ws://localhost:${port}/im/messages` });
  const { userInfo } = await api('client.userinfo', { accessToken: (await signIn('lena')).accessToken });
  expect((userInfo as { portraitIcon: string }).portraitIcon).toContain('http://127.0.0.1:9/');
  await far.close();
});

test('what clients have sent is shown to whoever can read the service’s folder', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'orvane-service-'));
  const { address, close } = await startService({ port: 0, dataDir });
  try {
    const key = join(dataDir, 'received.key');
    expect((await stat(key)).mode & 0o077).toBe(0);
    const statusFor = async (password: string) =>
      (await fetch(`${address}/received`, { headers: { authorization: `Basic ${btoa(`:${password}`)}` } })).status;
    expect(await Promise.all([await readFile(key, 'utf8'), ''].map(statusFor))).toEqual([200, 401]);
  } finally {
    await close();
    await rm(dataDir, { recursive: true });
  }
});

describe('the sign-in page', () => {
  const authorize = (query: Record<string, string>) =>
    fetch(`${client.addresses.oauthAuthorize}?${new URLSearchParams(query)}`);
  const complete = { response_type: 'code', client_id: '1', redirect_uri: 'http://127.0.0.1/pclogin' };

  test.each([
    ['en_US', 'lang="en-US" dir="ltr"', 'Sign in to Orvane'],
    ['zh_CN', 'lang="zh-CN" dir="ltr"', '登录 Orvane'],
    ['ar_SA', 'lang="ar-SA" dir="rtl"', 'تسجيل الدخول إلى Orvane'],
    ['xx_XX', 'lang="en-US" dir="ltr"', 'Sign in to Orvane'],
  ])('comes second, in the language asked for (%s)', async (lang, root, title) => {
    const first = await (await authorize({ ...complete, lang })).text();
    const second = await fetch(new URL(/href="(\/account[^"]+)"/.exec(first)![1]!, service.address));
    expect(second.headers.get('content-security-policy')).toContain("default-src 'none'");
    const page = await second.text();
    expect(page).toContain(`<html ${root}>`);
    expect(page).toContain(`<h1>${title}</h1>`);
    expect(page).toMatch(/Lena Brook[^]*Omar Fields[^]*Mei Rivers/);
  });

  test('needs the whole address', async () => {
    expect((await authorize({ ...complete, redirect_uri: '' })).status).toBe(400);
  });
});

describe('signing in', () => {
  test('a ready-made friend gets a session, a token and a profile', async () => {
    const client = testClient(service.address, 'DE');
    expect(await client.enter('lena', 'wrong')).toEqual({ error: expect.any(String), field: 'password' });
    expect(await client.enter(' ')).toEqual({ error: 'Please enter your account.', field: 'account' });
    expect(await client.enter('lena', '')).toEqual({ error: 'Please enter your password.', field: 'password' });
    const result = await client.enter('lena');
    expect(result).toMatchObject({ simpleLogin: { rtnCode: 0, loginState: 0, userCountryCode: 'DE' } });

    const { accessToken } = await client.signIn('LENA');
    const { userInfo } = await client.api('client.userinfo', { accessToken });
    expect(userInfo).toMatchObject({
      nickName: 'Lena Brook',
      loginUserName: 'lena',
      userCountryCode: 'DE',
      siteId: 7,
      ageGroupFlag: 0,
    });
    const portrait = await fetch((userInfo as { portraitIcon: string }).portraitIcon);
    expect(portrait.headers.get('content-type')).toContain('image/svg+xml');
    expect(await portrait.text()).toContain('>LB</text>');
  });

  test('a new account is made on the spot, under a name that nobody has', async () => {
    const client = testClient(service.address, 'DE');
    expect(await client.create('ida')).toMatchObject({ simpleLogin: { loginState: 1, userCountryCode: 'DE' } });
    expect(await client.create('Ida')).toEqual({ error: expect.any(String), field: 'account' });
    expect((await client.signIn('ida', 'long enough')).userId).toMatch(/^\d+$/);
  });

  test.each([
    ['no name', 'ida', ' ', 'long enough', 'nickname'],
    ['a name like the service', 'ida', 'Official help', 'long enough', 'nickname'],
    ['blanks in the account', 'i da', 'Ida', 'long enough', 'account'],
    ['a short password', 'ida', 'Ida', 'short', 'password'],
  ])('%s is refused beside its field', async (_case, account, nickname, password, field) => {
    expect(await client.create(account, nickname, password)).toEqual({ error: expect.any(String), field });
  });

  test('an authorisation code signs in once', async () => {
    const mei = { account: 'mei', password: 'sunflower' };
    const { authCode } = await client.post(`${service.address}/account/code`, mei);
    const fields = { authCode: authCode as string, sign: await client.sign(), redirect: '0' };
    expect(await client.api('client.login', fields)).toMatchObject({ rtnCode: 0, loginState: 0, accessToken: /./ });
    expect((await client.api('client.login', fields)).rtnCode).not.toBe(0);
  });

  test('an account of another site is sent there and signs in with the same session', async () => {
    await client.signIn('omar');
    service.control.accounts.move('omar', 'CN');
    const { sessionId, simpleLogin } = await client.enter('omar');
    expect(simpleLogin).toMatchObject({ loginState: 6, userCountryCode: 'CN' });

    const fields = { authCode: sessionId as string, redirect: '1' };
    expect(await client.api('client.login', { ...fields, sign: await client.sign() })).toMatchObject({
      loginState: 6,
      accessToken: '',
    });
    expect(await client.api('client.login', { ...fields, sign: await client.sign('CN') })).toMatchObject({
      rtnCode: 0,
      loginState: 0,
      sessionId,
      userInfo: { userCountryCode: 'CN' },
    });
  });

  test('a banned person is told so and gets no token', async () => {
    const before = await client.signIn('omar');
    service.control.accounts.ban('omar');
    const { sessionId, simpleLogin } = await client.enter('omar');
    expect(simpleLogin).toMatchObject({ loginState: 5 });
    for (const id of [before.sessionId, sessionId as string]) {
      const reply = await client.api('client.getToken', { sessionId: id, sign: await client.sign() });
      expect(reply).toMatchObject({ rtnCode: SESSION_INVALID });
      expect(reply).not.toHaveProperty('accessToken');
    }
  });
});

test('who tries passwords for one account keeps nobody else from signing in', async () => {
  const done: string[] = [];
  const enter = async (name: string, password: string) => void (await client.enter(name, password), done.push(name));
  const tries = Array.from({ length: 30 }, () => enter('lena', 'wrong'));
  await Promise.all([...tries, enter('omar', 'sunflower')]);
  expect(done.indexOf('omar')).toBeLessThan(15);
});

test('who tries many passwords at once isn’t told whether the last ones are right, and all new accounts are made', async () => {
  const tries = await Promise.all(Array.from({ length: 60 }, () => client.enter('lena', 'wrong')));
  const busy = tries.filter(({ field }) => !field);
  expect(busy.length).toBeGreaterThan(0);
  for (const answer of busy) expect(answer).toEqual({ error: 'That didn’t work. Please try again in a moment.' });
  expect(await client.enter('lena')).toHaveProperty('sessionId');
  const made = await Promise.all(Array.from({ length: 40 }, (_, at) => client.create(`pupil${at}`)));
  expect(made.filter(({ sessionId }) => sessionId)).toHaveLength(40);
});

describe('session and token', () => {
  test('an old token is refused, the session gives a new one', async () => {
    const { sessionId, accessToken, authorization } = await client.signIn('lena');
    service.control.accounts.ageTokens('lena');
    expect((await client.api('client.userinfo', { accessToken })).rtnCode).not.toBe(0);
    expect(await client.api('client.getSettings', { authorization })).not.toHaveProperty('settings');

    const renewed = await client.api('client.getToken', { sessionId, sign: await client.sign() });
    expect(renewed).toMatchObject({ rtnCode: 0, sessionId });
    const again = await client.api('client.userinfo', { accessToken: renewed.accessToken as string });
    expect(again.rtnCode).toBe(0);
  });

  test.each([
    ['revoked', () => service.control.accounts.revokeSessions('lena')],
    ['signed out', (authorization: string) => client.api('client.logout', { authorization })],
  ])('a session that was %s is invalid', async (_case, end) => {
    const { sessionId, authorization, accessToken } = await client.signIn('lena');
    await end(authorization);
    const sign = await client.sign();
    expect((await client.api('client.getToken', { sessionId, sign })).rtnCode).toBe(SESSION_INVALID);
    expect((await client.api('client.logout', { authorization })).rtnCode).toBe(SESSION_INVALID);
    expect((await client.api('client.userinfo', { accessToken })).rtnCode).not.toBe(0);
  });

  test('one person’s session doesn’t go with another’s token', async () => {
    const [lena, mei] = [await client.signIn('lena'), await client.signIn('mei')];
    const authorization = JSON.stringify({ accessToken: lena.accessToken, serviceToken: mei.sessionId });
    expect((await client.api('client.updateUserInfo', { authorization, nickName: 'Mine now' })).rtnCode).not.toBe(0);
  });

  test('a restart keeps accounts and sessions', async () => {
    const dataDir = await mkdtemp(join(tmpdir(), 'orvane-service-'));
    try {
      const first = await startService({ port: 0, dataDir });
      const { sessionId } = await testClient(first.address).signIn('lena');
      await first.close();
      const second = await startService({ port: 0, dataDir });
      const again = testClient(second.address);
      const reply = await again.api('client.getToken', { sessionId, sign: await again.sign() });
      await second.close();
      expect(reply).toMatchObject({ rtnCode: 0, sessionId });
    } finally {
      await rm(dataDir, { recursive: true });
    }
  });
});

describe('client API', () => {
  test('agreements are unknown, then signed, then asked for again once they change', async () => {
    const { authorization } = await client.signIn('lena');
    const items = [280, 10120].map((agrType) => ({ agrType, branchId: 2, country: 'DE' }));
    const query = async () => {
      const request = encodeURI(JSON.stringify({ agrInfo: items }));
      return (await client.api('client.queryAgreementV2', { authorization, request })).signInfo;
    };
    expect(await query()).toEqual([]);
    const signInfo = items.map((item) => ({ ...item, isAgree: true, language: 'de_DE' }));
    const signed = await client.api('client.signAgreementV2', {
      authorization,
      request: encodeURI(JSON.stringify({ signInfo })),
    });
    expect(signed.rtnCode).toBe(0);
    expect(await query()).toEqual(items.map((item) => ({ ...item, language: 'de_DE', needSign: false })));
    service.control.clientApi.renewAgreement(280);
    expect(await query()).toMatchObject([{ agrType: 280, needSign: true }, { agrType: 10120, needSign: false }]);
  });

  test('names, settings, configuration and links', async () => {
    const { authorization, accessToken } = await client.signIn('lena');
    const rename = async (nickName: string) =>
      (await client.api('client.updateUserInfo', { authorization, nickName })).rtnCode;
    expect(await rename('Moderator Lena')).toBe(70005003);
    expect(await rename('Lena B.')).toBe(0);
    expect(await client.api('client.userinfo', { accessToken })).toMatchObject({ userInfo: { nickName: 'Lena B.' } });

    await client.api('client.setSettings', { authorization, biSwitch: '0' });
    expect(await client.api('client.getSettings', { authorization })).toMatchObject({ settings: { biSwitch: '0' } });

    expect((await client.api('client.getConfig', { authorization })).configs).toEqual([
      { key: 'PC_FeedBackLogServerSecretKey', value: expect.stringMatching(/./) },
    ]);
    const { routers } = await client.api('client.routerList', {
      authorization,
      sign: await client.sign(),
      businessTypeList: '["feedback","about"]',
    });
    expect(routers).toMatchObject([{ routerKey: 'feedback_pageUrl' }, { routerKey: 'about_functionIntroduce' }]);
    for (const { routerUrl, routerName } of routers as { routerUrl: string; routerName: string }[]) {
      expect(await (await fetch(routerUrl)).text()).toContain(`<title>${routerName}</title>`);
    }
  });

  test('a crash report arrives as a multipart form', async () => {
    const body = new FormData();
    body.set('method', 'client.crashs');
    body.set('upload_file_minidump', new Blob(['MDMP']), 'a.dmp');
    const response = await fetch(`${client.addresses.STORE}/teamspace/api/clientApi`, { method: 'POST', body });
    expect(await response.json()).toMatchObject({ rtnCode: 0 });
    const [report] = service.control.received.list('crash');
    expect(service.control.received.file(report!.entry)!.toString()).toBe('MDMP');
  });

  test('nothing that anybody may send is large, or has many parts', async () => {
    const send = async (dump: number, fields: number) => {
      const body = new FormData();
      body.set('method', 'client.crashs');
      body.set('upload_file_minidump', new Blob([new Uint8Array(dump)]), 'a.dmp');
      for (let field = 0; field < fields; field++) body.set(`field${field}`, '');
      const response = await fetch(`${client.addresses.STORE}/teamspace/api/clientApi`, { method: 'POST', body });
      return [response.status, ((await response.json()) as Reply).rtnCode];
    };
    expect([await send(2_000_000, 20), await send(3_000_000, 0), await send(1, 200)]).toEqual([[200, 0], [200, 70005001], [400, undefined]]);
  });

  test.each([
    ['no method', {}],
    ['a method that only JavaScript knows', { method: 'constructor' }],
    ['authorization that is no JSON', { method: 'client.logout', authorization: '{' }],
    ['authorization that is null', { method: 'client.logout', authorization: 'null' }],
    ['a country in small letters', { method: 'client.front2', locale: 'en_US', accountZone: 'de' }],
  ])('%s is refused with a code', async (_case, fields: Record<string, string>) => {
    expect(await client.api('', fields)).toEqual({ rtnCode: expect.any(Number), rtnDesc: expect.any(String) });
    expect((await client.api('', fields)).rtnCode).not.toBe(0);
  });
});

describe('faults on request', () => {
  test('fail, answer nonsense and refuse, for one method and as often as asked', async () => {
    const control = (method: string, ...args: unknown[]) =>
      fetch(`${service.address}/control/${method}`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(args),
      });
    const front2 = () =>
      fetch(`${client.addresses.STORE}/teamspace/api/clientApi`, {
        method: 'POST',
        body: new URLSearchParams({ method: 'client.front2', locale: 'en_US', accountZone: 'DE' }),
      });
    const fault = { path: '/store/', method: 'client.front2', times: 1 };

    await control('fault', { ...fault, status: 503 });
    expect((await client.api('client.login')).rtnCode).toBeTypeOf('number');
    expect((await front2()).status).toBe(503);
    await control('fault', { ...fault, body: 'no sense' });
    expect(await (await front2()).text()).toBe('no sense');
    await control('fault', { ...fault, refuse: true });
    await expect(front2()).rejects.toThrow();
    expect((await front2()).status).toBe(200);

    await control('fault', { path: '/store/', delay: 3_600_000 });
    await expect(fetch(client.addresses.STORE + '/teamspace/api/clientApi', {
      method: 'POST',
      body: new URLSearchParams(),
      signal: AbortSignal.timeout(50),
    })).rejects.toThrow(/time/);
    await control('clearFaults');
    expect((await front2()).status).toBe(200);

    expect((await control('accounts.ban', 'nobody')).status).toBe(400);
    expect((await control('constructor')).status).toBe(404);
  });
});

describe('presence', () => {
  const open = (address: string) =>
    new Promise<IncomingMessage>((resolve, reject) => {
      get(`${address}/presence`, resolve).on('error', reject);
    });
  const isUp = (address: string) => fetch(address).then(() => true, () => false);

  test('the service ends once its last client has gone', async () => {
    const { address } = await startService({ port: 0, endWhenAlone: { first: 60_000, last: 0 } });
    const [first, second] = [await open(address), await open(address)];
    first.destroy();
    expect(await isUp(address)).toBe(true);
    second.destroy();
    await vi.waitFor(async () => expect(await isUp(address)).toBe(false));
  });

  test('the service ends when nobody comes', async () => {
    const { address } = await startService({ port: 0, endWhenAlone: { first: 0, last: 60_000 } });
    await vi.waitFor(async () => expect(await isUp(address)).toBe(false));
  });
});

async function uploadPicture(size: number) {
  const { authorization } = await client.signIn('lena');
  const content = Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), new Uint8Array(size)]);
  const form = new FormData();
  form.append('method', 'client.publicFileUpload');
  form.append('authorization', authorization);
  form.append('file', new File([content], 'large.png'));
  const response = await fetch(`${client.addresses.STORE}/teamspace/api/clientApi`, { method: 'POST', body: form });
  return { content, ...((await response.json()) as { rtnCode: number; downloadUrl: string }) };
}

test('all who fetch a picture get the same bytes, also those who don’t read them', async () => {
  const { content, downloadUrl } = await uploadPicture(5_000_000);
  const before = process.memoryUsage().arrayBuffers;
  const answers = await Promise.all(
    Array.from({ length: 40 }, () => new Promise<IncomingMessage>((resolve) => get(downloadUrl, { agent: false }, resolve))),
  );
  expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(10 * content.length);
  for (const answer of answers) answer.destroy();
  expect(content.equals(new Uint8Array(await (await fetch(downloadUrl)).arrayBuffer()))).toBe(true);
});

test('strangers who send without end are cut off, and keep nobody from signing in or sending a picture', async () => {
  const url = `${client.addresses.STORE}/teamspace/api/clientApi`;
  const headers = { 'content-type': 'multipart/form-data; boundary=x', 'content-length': 11_000_000 };
  const forms = Array.from({ length: 8 }, () => request(url, { method: 'POST', headers, agent: false }).on('error', () => undefined));
  const cut = Promise.race(forms.map((form) => new Promise((resolve) => form.once('close', resolve))));
  for (const form of forms) form.write(Buffer.alloc(10_000_000, '--x\r\n'));
  await cut;

  expect((await uploadPicture(10_000_000)).rtnCode).toBe(0);
  for (const each of forms) each.destroy();
});
