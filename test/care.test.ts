import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { unpack } from '@/platform/files/main/unpack';
import { buildVersion } from '../package.json';
import { READY_MADE_PASSWORD } from '../service/record';
import { testClient } from '../service/testing';
import { startService, type Service } from './support/built';
import { Client, type ClientOptions } from './support/client';
import { Person } from './support/imPerson';
import { enter } from './support/signIn';
import { eventually } from './support/waiting';

let service: Service;
let client: Client;
let folder: string;
beforeAll(async () => {
  service = await startService({ port: 0 });
  // Below the project, where a copy of the client finds its native packages.
  const cache = join(import.meta.dirname, '../.cache');
  await mkdir(cache, { recursive: true });
  folder = await mkdtemp(join(cache, 'care-'));
});
afterEach(async () => {
  service.control.clearFaults();
  await client?.close();
});
afterAll(async () => {
  await service?.close();
  await rm(folder, { recursive: true, force: true });
});

async function startFor(person: string, name: string, options: ClientOptions = {}): Promise<void> {
  client = await Client.start({ service: service.address, ...options });
  await enter(client, person);
  await client.see('button', name);
}

const log = () => readFile(join(client.userData, 'logs/main.log'), 'utf8');

async function openSettings(): Promise<void> {
  // Signing in ends with the first tab's page.
  await client.see('heading', 'Messages');
  await client.click('button', 'More pages');
  await client.click('button', 'Settings');
}

describe('when its page crashes, the main window', () => {
  /** A page that crashes leaves a dump, one that is killed leaves none. */
  const crash = () => client.crash();
  const kill = async () => {
    const browser = await client.browser.target().createCDPSession();
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    for (const { type, id } of processInfo) if (type === 'renderer') process.kill(id, 'SIGKILL');
  };

  it('asks in the person’s language for a report and a new start, and they go on signed in', async () => {
    await startFor('lena', 'Lena Brook');
    await client.stop();
    const settings = join(client.userData, 'config.json');
    const { my } = JSON.parse(await readFile(settings, 'utf8')) as { my: object };
    await writeFile(settings, JSON.stringify({ my: { ...my, locale: 'zh_CN' } }));
    client = await Client.start({ service: service.address, userData: client.userData });
    await client.see('button', 'Lena Brook');

    for (const end of [crash, kill]) {
      await end();
      const page = await client.revived('/static/crash/');
      if (end === crash) await client.click('checkbox', '发送报告', page);
      await client.click('checkbox', '重启应用', page);
      await client.click('button', '确定', page);
      client = await client.relaunched();
      await client.see('button', 'Lena Brook');
      expect(service.control.received.list('crash')).toHaveLength(1);
    }
    const [report] = service.control.received.list('crash');
    expect(report!.fields).toMatchObject({ process_type: 'renderer', _version: buildVersion, _productName: 'Orvane' });
    const dump = service.control.received.file(report!.entry)!;
    expect(dump.toString('latin1', 0, 4)).toBe('MDMP');
  });

  it('says so also where a newer program stands in its place', async () => {
    const program = await copyProgram('replaced');
    await startFor('lena', 'Lena Brook', { program: join(program, 'main/main.js') });
    await rm(join(program, 'main/assets'), { recursive: true });
    await crash();
    const page = await client.revived('/static/crash/');
    await client.see('button', 'CLOSE APP', page);
  });
});

async function copyProgram(name: string): Promise<string> {
  const copy = join(folder, name);
  for (const part of ['main', 'pages']) await cp(join(dirname(dirname(Client.program)), part), join(copy, part), { recursive: true });
  return copy;
}

describe('an update', () => {
  // Of its own, so that nobody else is offered the update.
  let feed: Service;
  beforeAll(async () => void (feed = await startService({ port: 0 })));
  afterAll(() => feed?.close());

  it('is offered once a day and on request, and runs after a restart of its own', async () => {
    const [installed, newer] = [await copyProgram('installed'), await copyProgram('newer')];
    for (const name of await readdir(join(newer, 'main'), { recursive: true })) {
      if (!name.endsWith('.js')) continue;
      const file = join(newer, 'main', name);
      await writeFile(file, (await readFile(file, 'utf8')).replaceAll(buildVersion, '1.0.10'));
    }
    const releaseNotes = { en_US: ['Faster', 'Kinder'] };
    await feed.control.updates.publish({ releaseName: '1.0.10', releaseNotes, folder: newer });
    const options = { service: feed.address, program: join(installed, 'main/main.js') };

    await startFor('omar', 'Omar Fields', options);
    await client.see('dialog', 'New version available');
    expect(await client.main.$$eval('[role="dialog"] li', (lines) => lines.map(({ textContent }) => textContent))).toEqual(releaseNotes.en_US);
    // Nobody has asked for the check, but for the download.
    feed.control.fault({ path: '/store/Orvane_PC/release/orvane', status: 500, times: 1 });
    await client.click('button', 'UPDATE NOW');
    await client.main.waitForSelector('::-p-text(Unable to update.)');
    await client.stop();
    client = await Client.start({ ...options, userData: client.userData });
    await client.see('button', 'Omar Fields');
    await eventually(async () => expect(await log()).toContain('Auto check for updates: already checked'));

    await openSettings();
    await client.click('button', 'Check for updates');
    feed.control.fault({ path: '/store/Orvane_PC/release/orvane', refuse: true, times: 1 });
    await client.click('button', 'UPDATE NOW');
    client = await client.relaunched();
    await client.see('button', 'Omar Fields');
    await openSettings();
    await client.main.waitForSelector('::-p-text(Current version: 1.0.10)');
    const results = () => feed.control.received.list('usage').filter(({ fields }) => (fields.data as { el?: string }).el === 'UpdateResult');
    await eventually(() => expect(results()).toHaveLength(1));
    expect(results()[0]!.fields).toMatchObject({ data: { cd: { type: 2, result: 1 } } });
  });
});

it('a client whose program was replaced while it ran offers to start anew', async () => {
  const program = await copyProgram('replaced');
  await startFor('omar', 'Omar Fields', { program: join(program, 'main/main.js') });
  await client.see('heading', 'Messages');
  await client.see('link', 'Send message');
  const [before, after] = [join(program, 'pages/assets'), join(program, 'newer')];
  await rename(before, after);
  await client.click('button', 'Desk');
  await client.main.waitForSelector('text/New version available');
  await rename(after, before);
  await client.click('button', 'RESTART APP');
  client = await client.relaunched();
  await client.click('button', 'Desk');
  await client.main.waitForSelector('.desk-tab');
});

describe('what people do', () => {
  const labels = () => service.control.received.list('usage').map(({ fields }) => (fields.data as { el: string }).el);

  it('is reported only while they allow it, and then once', async () => {
    const { api, signIn } = testClient(service.address);
    const { authorization } = await signIn('mei');
    await api('client.setSettings', { authorization, biSwitch: '0' });
    const before = labels().length;
    await startFor('mei', 'Mei Rivers');
    await client.see('heading', 'Messages');
    await eventually(async () => expect(await log()).toContain('client.getSettings rtnCode: 0'));
    expect(labels()).toHaveLength(before);

    await api('client.setSettings', { authorization, biSwitch: '1' });
    await client.stop();
    client = await Client.start({ service: service.address, userData: client.userData });
    await client.see('button', 'Mei Rivers');
    await eventually(() => expect(labels().slice(before)).toEqual(expect.arrayContaining(['startup', 'addDevice', 'LogInIM'])));
    expect(labels().slice(before).filter((label) => label === 'startup')).toHaveLength(1);

    // No tray keeps it, so that this ends the client.
    await client.click('button', 'Close');
    await client.ended;
    expect(labels().filter((label) => label === 'onlineTime')).toHaveLength(1);
  });
});

describe('a complaint', () => {
  it('comes with the logs, which tell no secrets', async () => {
    await startFor('lena', 'Lena Brook');
    const omar = new Person(service.address, await testClient(service.address).signIn('omar'));
    const { userId } = await testClient(service.address).signIn('lena');
    omar.send('The treasure lies under the oak', userId);
    await client.see('button', 'Messages 1');

    await openSettings();
    await client.click('button', 'Give feedback');
    const page = await client.main.waitForFrame((frame) => frame.url().includes('/web/feedback'));
    // It covers the page while that loads.
    await client.main.waitForSelector('.webview .el-loading-mask', { hidden: true });
    await page.waitForSelector('textarea:focus');
    await client.main.keyboard.type('It is too loud');
    await client.click('checkbox', 'Send the log files too: they help to find what went wrong', page);
    await client.click('button', 'Send', page);
    await page.waitForSelector('::-p-text(Thank you)');

    const [log] = await eventually(() => {
      const logs = service.control.received.list('log');
      expect(logs).toHaveLength(1);
      return logs;
    });
    expect(service.control.received.list('feedback')).toMatchObject([
      { fields: { from: 'lena', text: 'It is too loud', logs: log!.fields.fileName } },
    ]);
    const archive = join(folder, 'logs.zip');
    await writeFile(archive, service.control.received.file(log!.entry)!);
    await unpack(archive, join(folder, 'logs'));
    const texts = await Promise.all((await readdir(join(folder, 'logs'))).map((name) => readFile(join(folder, 'logs', name), 'utf8')));
    expect(texts.join('')).toContain('Orvane Version');
    const { serviceToken, accessToken } = JSON.parse(await page.evaluate('NestaroObject.getAuthorization()') as string);
    for (const secret of [serviceToken, accessToken, READY_MADE_PASSWORD, 'treasure']) expect(texts.join('')).not.toContain(secret);
  });
});
