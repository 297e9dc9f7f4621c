import { spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { freePort } from './support/freePort';
import { newMeeting } from './support/meetingRoom';
import { enter, isIn } from './support/signIn';
import { testBrowser, type TestDevices } from './support/testDevices';
import { eventually, reads } from './support/waiting';
import { World } from './support/world';

const PORT = await freePort();
const SECRET = 'known to relay and service';
/** A network that lets no media out but to a relay. */
const CLOSED = '--webrtc-ip-handling-policy=disable_non_proxied_udp';

const folder = mkdtempSync(join(tmpdir(), 'orvane-relay-'));
afterAll(() => rmSync(folder, { recursive: true }));
const world = new World({ relay: { urls: [`turn:127.0.0.1:${PORT}?transport=tcp`], secret: SECRET } });

function startRelay(): void {
  const here = ['--listening-ip=127.0.0.1', '--relay-ip=127.0.0.1', `--listening-port=${PORT}`, '--allow-loopback-peers'];
  const files = [`--userdb=${join(folder, 'people')}`, `--pidfile=${join(folder, 'pid')}`, '--log-file=stdout'];
  const people = ['--realm=orvane', '--use-auth-secret', `--static-auth-secret=${SECRET}`];
  const relay = spawn('turnserver', ['-n', '--no-cli', '--no-tls', '--no-dtls', ...here, ...files, ...people], { stdio: 'ignore' });
  onTestFinished(() => void relay.kill());
}

const isThere = !spawnSync('turnserver', ['--help']).error;

test.skipIf(!isThere)('people whose networks have no way to each other read so, and meet as soon as there is a relay', async () => {
  const open = await newMeeting(world.service.address, 'lena', 'omar');
  const join = async (account: string, name: string, devices: TestDevices): Promise<Page> => {
    const client = await world.start(undefined, { env: { ORVANE_BROWSER: testBrowser(folder, devices, [CLOSED]) } });
    await enter(client, account);
    await isIn(client, name);
    return open(client, account);
  };
  const pages = await Promise.all([
    join('lena', 'Lena Brook', { colour: [255, 0, 0], tone: 500 }),
    join('omar', 'Omar Fields', { colour: [0, 0, 255], tone: 1500 }),
  ]);
  await Promise.all(pages.map((page) => reads(page, 'No connection')));
  startRelay();
  const isPlaying = (page: Page) => page.$eval('.conf-main-video video', ({ currentTime, videoWidth }) => currentTime > 0 && videoWidth > 0);
  for (const page of pages) await eventually(async () => expect(await isPlaying(page)).toBe(true));
});
