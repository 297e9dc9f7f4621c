/*
 * Starts a small HTTP proxy inside the test and has the client use it from the offline page, first
 * while it refuses and then while it carries requests. The flag `refuses` is switched during the
 * run, and `carried` records the addresses that were let through.
 */
import { once } from 'node:events';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it } from 'vitest';
import { CLIENT_API_PATH } from '@/common/login/routeUrls';
import { isIn, signIn } from './support/signIn';
import { World } from './support/world';

const world = new World();

/** A proxy that carries requests or, while it refuses, asks for a password. */
async function startProxy() {
  // `close` names `server` before its declaration, which works because it is called only after the
  // constant has been set.
  const proxy = { refuses: true, carried: [] as string[], port: 0, close: () => server.close() };
  const server = createServer((incoming, outgoing) => {
    if (proxy.refuses) return outgoing.writeHead(407, { 'proxy-connection': 'Close' }).end('refused');
    proxy.carried.push(incoming.url!);
    const { method, headers } = incoming;
    // A client sends a proxy the full address in the request line, so `incoming.url` can be
    // requested as it stands.
    return incoming.pipe(
      request(incoming.url!, { method, headers }, (answer) => {
        outgoing.writeHead(answer.statusCode!, answer.headers);
        answer.pipe(outgoing);
      }),
    );
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free one, and the number is known only once the server
  // listens.
  await once(server, 'listening');
  proxy.port = (server.address() as AddressInfo).port;
  return proxy;
}

it('takes a proxy from the offline page for the very next request, and tells when it refuses', async () => {
  const proxy = await startProxy();
  const client = await world.start();
  // Fails a single request, enough to bring up the offline page; the next attempt gets the real
  // sign-in page.
  world.service.control.fault({ path: '/account', status: 404, times: 1 });
  await client.click('button', 'LOG IN');
  await client.click('button', 'AGREE');
  await client.click('button', 'NETWORK SETTINGS');
  await client.click('combobox', 'Proxy type');
  await client.click('option', 'HTTP proxy');
  await (await client.see('textbox', 'Address')).type('127.0.0.1');
  const port = await client.see('textbox', 'Port');
  // 0 can't be used as a port, so APPLY must stay disabled until it is replaced.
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
  // Refused requests return before they are recorded, so this is the first one after the switch.
  expect(proxy.carried[0]).toBe(`${world.service.address}/store${CLIENT_API_PATH}`);
  proxy.close();
});
