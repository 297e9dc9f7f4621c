import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import zh from '@/langs/zh_CN.json';
import { Client } from './support/client';
import { freePort } from './support/freePort';
import { enter, isIn } from './support/signIn';

const open: Client[] = [];
afterEach(() => Promise.all(open.splice(0).map((client) => client.close())));

async function start(options?: Parameters<typeof Client.start>[0]): Promise<Client> {
  const client = await Client.start(options);
  open.push(client);
  return client;
}

const program = (userData: string, ...args: string[]) => {
  const child = spawn(process.execPath, [Client.program, '--headless', `--user-data-dir=${userData}`, ...args]);
  return once(child, 'exit');
};

it('opens the main window in the language of the system and keeps a change over a restart', async () => {
  const first = await Client.start({ env: { LC_ALL: 'zh_CN.UTF-8' } });
  await first.see('button', zh.OV_Login_LogInNow);
  await first.click('combobox', zh.OV_DisplayLanguage);
  await first.click('option', 'العربية');
  await first.main.waitForFunction(() => document.documentElement.dir === 'rtl');
  await first.stop();

  const second = await start({ userData: first.userData });
  expect(await second.main.evaluate(() => document.documentElement.dir)).toBe('rtl');
  expect(JSON.parse(await readFile(join(first.userData, 'config.json'), 'utf8')).my.locale).toBe('ar_SA');
});

it('runs once in a folder: a second start ends and raises the first window, "--uninstall" ends both', async () => {
  const userData = join(tmpdir(), `orvane-test-new-${process.pid}`);
  const client = await start({ userData });
  // Nobody else may look into it.
  expect((await stat(userData)).mode & 0o777).toBe(0o700);
  expect(await program(client.userData)).toEqual([0, null]);
  expect(await client.main.title()).toBe('Orvane');

  const ended = client.ended;
  expect(await program(client.userData, '--uninstall')).toEqual([0, null]);
  await ended;
});

it('goes on when nobody reads its output', async () => {
  const client = await start({ service: 'http://127.0.0.1:9' });
  client.stopListening();
  await client.click('button', 'LOG IN');
  await client.click('button', 'AGREE');
  await client.see('button', 'RETRY');
});

it('starts again after it was killed', async () => {
  const first = await Client.start();
  await first.kill();
  const second = await start({ userData: first.userData });
  await second.see('button', 'LOG IN');
});

it('opens by `npm start` on a service of its own, where everything that people begin with is there', async () => {
  const port = await freePort();
  const data = await mkdtemp(join(tmpdir(), 'orvane-test-service-'));
  const client = await start({ byLauncher: true, env: { ORVANE_SERVICE_PORT: String(port), ORVANE_SERVICE_DATA: data } });
  const shows = (text: string) => client.main.waitForSelector(`::-p-text(${text})`, { visible: true });
  await enter(client, 'lena');
  await isIn(client, 'Lena Brook');
  await client.see('heading', 'Messages');
  await client.click('button', 'Contacts');
  await shows('Omar Fields');
  await client.click('button', 'Meetings');
  await client.see('button', 'Schedule');
  await client.click('button', 'Desk');
  await shows('Online classroom');
  await client.click('button', 'GO TO LESSON');
  await client.see('heading', 'Drawing, lesson 1', await client.window('/classroomWindow'));

  // The service ends by itself when its last client has left.
  await client.kill();
  await vi.waitFor(() => expect(fetch(`http://127.0.0.1:${port}`)).rejects.toThrow(), 20_000);
  await rm(data, { recursive: true });
});

it('asks the servers of the environment that it is built for, and has its end reported there', async () => {
  // Below the project, where a client finds its native packages.
  const built = await mkdtemp(join(dirname(dirname(Client.program)), 'mirror-'));
  onTestFinished(() => rm(built, { recursive: true }));
  const env = { ...process.env, NODE_ENV: 'production', ORVANE_ENVIRONMENT: 'mirror', ORVANE_DIST: built };
  const build = spawn('npm', ['run', 'build'], { env, stdio: ['ignore', 'ignore', 'inherit'], shell: process.platform === 'win32' });
  expect(await once(build, 'exit')).toEqual([0, null]);

  const asked: string[] = [];
  const proxy = createServer().on('connect', ({ url }, socket) => {
    asked.push(url!);
    socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  const proxyCont = { proxyType: 'useHttpProxy', address: '127.0.0.1', port: String((proxy.address() as AddressInfo).port) };
  onTestFinished(() => void proxy.close());
  const userData = await mkdtemp(join(tmpdir(), 'orvane-test-'));
  await writeFile(join(userData, 'config.json'), JSON.stringify({ my: { proxyCont } }));
  const client = await start({ userData, program: join(built, 'main/main.js') });
  await client.click('button', 'LOG IN');
  await client.click('button', 'AGREE');
  await client.see('button', 'RETRY');
  expect(asked[0]).toMatch(/^store-\w+\.mirror\.orvane\.example:443$/);

  // Any browser opens that page, from the disk.
  const uninstall = await readFile(join(built, 'pages/static/uninstall/uninstall.js'), 'utf8');
  expect(uninstall).toContain('https://metrics.mirror.orvane.example');
});
