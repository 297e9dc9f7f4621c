import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { startService, type Service } from '../service';
import type { Fault } from '../service/control';
import { testClient } from '../service/testing';
import { Client, type ClientOptions } from './support/client';
import { enter, signIn } from './support/signIn';

/** The access token is renewed this often. */
const RENEWAL = 55 * 60 * 1000;

let service: Service;
const open = new Set<Client>();
beforeAll(async () => void (service = await startService({ port: 0 })));
afterEach(async () => {
  service.control.clearFaults();
  await Promise.all([...open].map((client) => client.close()));
  open.clear();
});
afterAll(() => service.close());

async function start(options: ClientOptions = {}): Promise<Client> {
  const client = await Client.start({ service: service.address, ...options });
  open.add(client);
  return client;
}

async function restart(client: Client): Promise<Client> {
  open.delete(client);
  await client.stop();
  return start({ userData: client.userData });
}

/** The window shows that this person is signed in, and the first page. */
async function isIn(client: Client, name: string): Promise<void> {
  await client.see('button', name);
  await client.main.waitForFunction(() => !location.hash.includes('loading'), { timeout: 10_000 });
}

async function signOut(client: Client, name: string): Promise<void> {
  await client.click('button', name);
  await client.click('button', 'LOG OUT');
  await client.see('button', 'LOG IN');
}

/** Takes the timers that the page will start from now on into the test's hands. */
async function holdClock({ main }: Client): Promise<{ strike(period: number): Promise<void> }> {
  const timers = await main.evaluateHandle(() => {
    const held: { run: () => void; period?: number }[] = [];
    const start = self.setInterval;
    self.setInterval = ((run: () => void, period?: number) => {
      held.push({ run, period });
      return start(run, period);
    }) as typeof setInterval;
    return held;
  });
  return {
    strike: (period) => timers.evaluate((held, wanted) => held.forEach((timer) => timer.period === wanted && timer.run()), period),
  };
}

const storedSession = async ({ userData }: Client) =>
  JSON.parse(await readFile(join(userData, 'state.json'), 'utf8')).account['orvane-account-session'];

describe('signing in', () => {
  it('comes after the terms, for each new person, and lasts over a restart', async () => {
    const first = await start();
    await enter(first, 'lena');
    await isIn(first, 'Lena Brook');

    const second = await restart(first);
    await isIn(second, 'Lena Brook');
    await signOut(second, 'Lena Brook');
    expect(await storedSession(second)).toBe('');

    await second.click('button', 'LOG IN');
    await signIn(second, 'omar');
    await second.click('button', 'AGREE');
    await isIn(second, 'Omar Fields');
  });

  it('outlives its token, and is asked for once when the session has ended', async () => {
    const client = await start();
    const clock = await holdClock(client);
    await enter(client, 'mei');
    await isIn(client, 'Mei Rivers');
    const elsewhere = testClient(service.address, 'US');
    const { authorization } = await elsewhere.signIn('mei');
    await elsewhere.api('client.updateUserInfo', { authorization, nickName: 'Mei Lin' });
    service.control.ageTokens('mei');
    await clock.strike(RENEWAL);
    await isIn(client, 'Mei Lin');

    service.control.revokeSessions('mei');
    await clock.strike(RENEWAL);
    await client.see('dialog', 'Note');
    expect(await client.main.$$('aria/[role="dialog"]')).toHaveLength(1);
    await client.click('button', 'OK');
    await client.click('button', 'LOG IN');
    await signIn(client, 'mei');
    await isIn(client, 'Mei Lin');
  });
});

it('asks a signed-in person to agree again when the terms have changed', async () => {
  const first = await start();
  await enter(first, 'lena');
  await isIn(first, 'Lena Brook');
  service.control.renewAgreement(280);

  const second = await restart(first);
  await second.see('dialog', 'User Agreement update');
  await second.click('button', 'AGREE');
  const third = await restart(second);
  await isIn(third, 'Lena Brook');
  expect(await third.main.$('aria/User Agreement update[role="dialog"]')).toBeNull();
});

it("signs in with the machine's own account where there is one", async () => {
  await testClient(service.address, 'US').create('nora', 'Nora Hill', 'a good password');
  const client = await start({ env: { ORVANE_DEVICE_ACCOUNT: 'nora:a good password' } });
  await client.click('button', 'LOG IN');
  await client.click('button', 'AGREE');
  await isIn(client, 'Nora Hill');
  await signOut(client, 'Nora Hill');
});

const CLIENT_API = '/store/teamspace/api/clientApi';

describe('trouble while signing in is told, and the retry works', () => {
  it.each<[title: string, fault: Fault, text: string | undefined]>([
    ['the network is away', { path: '/', refuse: true }, undefined],
    ['the sign-in page is missing', { path: '/account', status: 404 }, undefined],
    ['the server answers nonsense', { path: CLIENT_API, method: 'client.getToken', body: '<html>' }, 'Unable to obtain data.'],
    ['the server never answers', { path: CLIENT_API, method: 'client.userinfo', delay: 60_000 }, 'Unable to obtain data.'],
  ])('%s', async (_title, fault, text) => {
    const client = await start();
    await client.click('button', 'LOG IN');
    if (!text) service.control.fault(fault);
    await client.click('button', 'AGREE');
    if (text) {
      service.control.fault(fault);
      await signIn(client, 'lena');
      await client.main.waitForSelector(`text/${text}`, { timeout: 20_000 });
      await client.click('button', 'OK');
    }
    await client.see('heading', 'Network error. Check your network settings.');
    service.control.clearFaults();
    await client.click('button', 'RETRY');
    await signIn(client, 'lena');
    await isIn(client, 'Lena Brook');
  });
});

/** A proxy that carries requests or, while it refuses, asks for a password. */
async function startProxy() {
  const proxy = { refuses: true, carried: [] as string[], port: 0, close: () => server.close() };
  const server = createServer((incoming, outgoing) => {
    if (proxy.refuses) return outgoing.writeHead(407, { 'proxy-connection': 'Close' }).end('refused');
    proxy.carried.push(incoming.url!);
    const { method, headers } = incoming;
    return incoming.pipe(
      request(incoming.url!, { method, headers }, (answer) => {
        outgoing.writeHead(answer.statusCode!, answer.headers);
        answer.pipe(outgoing);
      }),
    );
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  proxy.port = (server.address() as AddressInfo).port;
  return proxy;
}

it('takes a proxy from the offline page for the very next request, and tells when it refuses', async () => {
  const proxy = await startProxy();
  const client = await start();
  service.control.fault({ path: '/account', status: 404, times: 1 });
  await client.click('button', 'LOG IN');
  await client.click('button', 'AGREE');
  await client.click('button', 'NETWORK SETTINGS');
  await client.click('combobox', 'Proxy type');
  await client.click('option', 'HTTP proxy');
  await (await client.see('textbox', 'Address')).type('127.0.0.1');
  const port = await client.see('textbox', 'Port');
  await port.type('0');
  expect(await (await client.see('button', 'APPLY')).evaluate((button) => button.matches(':disabled'))).toBe(true);
  await port.press('Backspace');
  await port.type(String(proxy.port));
  await client.click('button', 'APPLY');
  await signIn(client, 'lena');
  await client.main.waitForSelector('text/Proxy authorization failed.', { timeout: 20_000 });
  await client.click('button', 'OK');
  proxy.refuses = false;
  await client.click('button', 'RETRY');
  await signIn(client, 'lena');
  await isIn(client, 'Lena Brook');
  expect(proxy.carried[0]).toBe(`${service.address}${CLIENT_API}`);
  proxy.close();
});
