import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer as createHttpServer } from 'node:http';
import { connect, createServer } from 'node:net';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { PRESENCE_PATH } from '@/common/serviceAddresses';
import { PROOF_HEADER, PROOF_KEY, proofOf } from '../service/proof';
import { SERVICE_PROGRAM, startService, type Service } from './support/built';
import { Client } from './support/client';

let service: Service;
let data: string;
beforeEach(async () => {
  data = await mkdtemp(join(tmpdir(), 'orvane-test-service-'));
  // It is looked for on this computer only.
  service = await startService({ port: 0, dataDir: data, far: 0 });
});
afterEach(async () => {
  await service.close();
  await rm(data, { recursive: true });
});

/** Passes everything on to the service, as a tunnel does, and another user's program that wants to be taken for it. */
async function forward() {
  const said: string[] = [];
  const server = createServer((near) => {
    const far = connect(Number(new URL(service.address).port), '127.0.0.1');
    near.on('data', (text) => said.push(String(text)));
    near.pipe(far).pipe(near);
    for (const [one, other] of [[near, far], [far, near]] as const) one.on('error', () => other.destroy()).on('close', () => other.destroy());
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return { said, port: (server.address() as AddressInfo).port, close: () => server.close() };
}

/** `npm start`, whose client has nothing to do but end. */
async function start(port: number, env: Record<string, string> = {}) {
  const userData = join(data, 'client');
  const launcher = spawn(process.execPath, ['launcher/run.mjs', 'start', '--uninstall', `--user-data-dir=${userData}`], {
    env: { ...process.env, ORVANE_SERVICE_PORT: String(port), ORVANE_SERVICE_DATA: data, ...env },
  });
  let output = '';
  for (const stream of [launcher.stdout, launcher.stderr]) stream.on('data', (text: Buffer) => (output += String(text)));
  const [code] = (await once(launcher, 'close')) as [number];
  return { code, output };
}

it('takes only its own service at its own port for the service, and tells others nothing', async () => {
  expect((await start(Number(new URL(service.address).port))).code).toBe(0);

  const { said, port, close } = await forward();
  const { code, output } = await start(port);
  expect(code).toBe(1);
  expect(output).toContain(`Port ${port} is taken`);
  expect(said).toEqual([expect.stringMatching(/^GET \/presence\?question=[\w-]+ HTTP/)]);
  // What it advises works beside the one that is there, and keeps the chosen folder.
  expect(output).toContain(`ORVANE_SERVICE_DATA="${data}" ORVANE_SERVICE_PORT=${port + 10} npm start`);
  expect(output).toContain(`ORVANE_TUNNEL=1 ORVANE_SERVICE_PORT=${port} npm start`);
  close();
});

it('goes through a tunnel to whosever service is there, and begins none of its own without one', async () => {
  const { port, close } = await forward();
  const tunnel = { ORVANE_TUNNEL: '1', ORVANE_SERVICE_DATA: join(data, 'nothing') };
  expect((await start(port, tunnel)).code).toBe(0);
  close();
  expect(await start(port, tunnel)).toEqual({ code: 1, output: expect.stringContaining('Is the tunnel up') });

  const own = await start(Number(new URL(service.address).port), { ORVANE_TUNNEL: '1' });
  expect(own).toEqual({ code: 1, output: expect.stringContaining('not through the tunnel') });
});

it('comes back to a service that was away, and ends the client where somebody else is in its place', async () => {
  const key = await readFile(join(data, PROOF_KEY), 'utf8');
  let state: 'there' | 'away' | 'replaced' = 'there';
  const asked: string[] = [];
  const standIn = createHttpServer(({ url = '', socket }, answer) => {
    if (!url.startsWith(PRESENCE_PATH)) return void answer.writeHead(404).end();
    asked.push(state);
    if (state === 'away') return void socket.destroy();
    const question = new URLSearchParams(url.split('?')[1]).get('question')!;
    const proof = proofOf(key, question, state === 'there' ? socket.localPort! : 1);
    answer.writeHead(200, { [PROOF_HEADER]: proof }).write('Welcome');
  });
  await once(standIn.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void standIn.close());
  const { port } = standIn.address() as AddressInfo;
  const client = await Client.start({ byLauncher: true, env: { ORVANE_SERVICE_PORT: String(port), ORVANE_SERVICE_DATA: data } });
  onTestFinished(() => client.close());

  const turn = async (next: typeof state) => {
    asked.length = 0;
    state = next;
    standIn.closeAllConnections();
    await vi.waitFor(() => expect(asked).toContain(next));
  };
  await turn('away');
  await turn('there');
  await client.see('button', 'LOG IN');
  await turn('replaced');
  await client.ended;
  expect(client.log).toContain(`Port ${port} is taken`);
});

/** The service as people start it, and the address that it says. */
async function serve(...args: string[]) {
  const keeper = spawn(process.execPath, [SERVICE_PROGRAM, '--port=0', ...args]);
  onTestFinished(() => void keeper.kill());
  const [said] = (await Promise.race([once(keeper.stdout, 'data'), once(keeper.stderr, 'data')])) as [Buffer];
  return { keeper, said: String(said) };
}

it('a killed service is back by itself, and nobody gets its port meanwhile', async () => {
  const { keeper, said } = await serve('--stay');
  const address = /http:\S+/.exec(said)![0];
  const isServed = () => fetch(address).then(() => true, () => false);
  const takePort = async () => {
    const other = createServer().listen(Number(new URL(address).port), '127.0.0.1');
    await once(other, 'listening').finally(() => other.close());
  };
  expect(await isServed()).toBe(true);

  process.kill(Number(execFileSync('pgrep', ['-P', String(keeper.pid)])), 'SIGKILL');
  do await expect(takePort()).rejects.toThrow('EADDRINUSE');
  while (!(await isServed()));

  keeper.kill();
  expect(await once(keeper, 'exit')).toEqual([0, null]);
  await takePort();
});

it('a service that can’t start at all says why, once', async () => {
  const noFolder = join(data, 'file');
  await writeFile(noFolder, '');
  const { keeper, said } = await serve(`--data-dir=${noFolder}`);
  expect(said).toContain("can't start");
  expect(await once(keeper, 'exit')).toEqual([1, null]);
});

/** The launcher's first step in a folder of its own, with an `npm` and a build tool that write down what is asked of them. */
async function copyLauncher() {
  const copy = join(data, 'copy');
  for (const folder of ['launcher', 'src', 'service', 'bench', 'build', 'node_modules/vite/bin', 'dist', '.cache', 'bin']) {
    await mkdir(join(copy, folder), { recursive: true });
  }
  await cp('launcher/run.mjs', join(copy, 'launcher/run.mjs'));
  const files = {
    'package.json': '{"type":"module"}',
    'package-lock.json': '',
    'vite.config.ts': '',
    asked: '',
    'node_modules/vite/bin/vite.js': "import { appendFileSync } from 'node:fs'; appendFileSync('asked', 'build '); await new Promise((end) => setTimeout(end, 1000));",
    // It needs no network for ending well, as some versions do.
    'bin/npm': `#!/bin/sh
printf '%s ' $1 >> asked
[ -e network ] || exit 0
[ $1 = rebuild ] && touch database
mkdir -p node_modules/better-sqlite3-multiple-ciphers
echo "require('node:fs').statSync('database'); module.exports = Object;" > node_modules/better-sqlite3-multiple-ciphers/index.js
touch node_modules/.package-lock.json`,
  };
  for (const [name, text] of Object.entries(files)) await writeFile(join(copy, name), text, { mode: 0o755 });
  const env = { ...process.env, PATH: `${join(copy, 'bin')}:${process.env.PATH}` };
  return {
    copy,
    write: (name: string, text: string) => writeFile(join(copy, name), text),
    prepare: async () => (await once(spawn(process.execPath, [join(copy, 'launcher/run.mjs'), 'prepare'], { env }), 'close'))[0] as number,
    readAsked: async () => (await readFile(join(copy, 'asked'), 'utf8')).trim(),
  };
}

const NO_PACKAGES = createHash('sha256').digest('hex');

it('installs until packages and database are there, and again for another Node.js', async () => {
  const { write, prepare, readAsked } = await copyLauncher();
  expect(await prepare()).toBe(1);
  await write('network', '');
  expect([await prepare(), await prepare()]).toEqual([0, 0]);
  await write('node_modules/.orvane-installed', `${NO_PACKAGES} 1`);
  expect(await prepare()).toBe(0);
  expect(await readAsked()).toBe('ci ci rebuild build install');
});

it('builds once when two starts come together, also after one that was killed, whose npm goes on', async () => {
  const { copy, write, prepare, readAsked } = await copyLauncher();
  await write('node_modules/.orvane-installed', `${NO_PACKAGES} ${process.versions.modules}`);
  const killed = spawn(process.execPath, ['--version']);
  await once(killed, 'close');
  const npm = spawn('sh', ['-c', "sleep 1; printf 'ci ' >> asked"], { cwd: copy });
  await write('.cache/preparing', `${killed.pid} ${npm.pid}`);
  expect(await Promise.all([prepare(), prepare()])).toEqual([0, 0]);
  expect(await readAsked()).toBe('ci build');
});

it('a start that was broken off holds up no other one, whoever has its number now', async () => {
  const { write, prepare, readAsked } = await copyLauncher();
  await write('node_modules/.orvane-installed', `${NO_PACKAGES} ${process.versions.modules}`);
  await write('.cache/preparing', `${process.pid}:1`);
  expect(await prepare()).toBe(0);
  expect(await readAsked()).toBe('build');
});
