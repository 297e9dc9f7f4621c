import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Pinia } from 'pinia';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { App } from 'vue';
import type { Router } from 'vue-router';
import { CLASSROOM_EVENTS, CLASSROOM_MAIN_EVENTS } from '@/classroom/common/messages';
import { testClient } from '../service/testing';
import { startService, type Service } from './support/built';
import { Client } from './support/client';
import { overwrite } from './support/clickOn';
import { Person } from './support/imPerson';
import { LESSON_ROUTES } from './support/lesson';
import { hear, send } from './support/messages';
import { enter, signIn } from './support/signIn';

let service: Service;
let client: Client;
beforeAll(async () => {
  service = await startService({ port: 0 });
  const userData = await mkdtemp(join(tmpdir(), 'orvane-shell-'));
  client = await Client.start({ service: service.address, userData, env: { XDG_CONFIG_HOME: userData, ORVANE_TUNNEL: '1' } });
  await enter(client, 'lena');
  await client.see('button', 'Lena Brook');
});
afterAll(async () => {
  await client?.close();
  await service?.close();
});

const menu = () => client.main.$$eval('nav button', (buttons) => buttons.map(({ innerText }) => innerText.trim()).filter(Boolean));

it('has the features as tabs, also after another sign-in or load, the settings last and folded away, and counts what is unread', async () => {
  await client.click('button', 'More pages');
  await client.see('button', 'Settings');
  const tabs = await menu();
  expect([tabs[0], tabs.at(-1)]).toEqual(['Messages', 'Settings']);

  const omar = new Person(service.address, await testClient(service.address).signIn('omar'));
  const { userId: lena } = await testClient(service.address).signIn('lena');
  await client.click('button', 'Settings');
  omar.send('Hello', lena);
  await client.see('button', 'Messages 1');

  await client.click('button', 'Lena Brook');
  await client.click('button', 'LOG OUT');
  await client.see('button', 'LOG IN');
  expect(await client.main.$('nav')).toBeNull();
  await client.click('button', 'LOG IN');
  await signIn(client, 'lena');
  const hasTabs = async () => {
    await client.see('button', 'Settings');
    expect((await menu()).map((name) => name.split(/\s/)[0])).toEqual(tabs);
  };
  await hasTabs();
  await client.main.reload();
  await client.click('button', 'More pages');
  await hasTabs();
});

it('builds pages that are marked to be kept once, until the person has signed out', async () => {
  const builds = await client.main.evaluate(async () => {
    const app = (document.querySelector('#app') as unknown as { __vue_app__: App }).__vue_app__;
    const { $router: router, $pinia: pinia } = app.config.globalProperties as { $router: Router; $pinia: Pinia };
    const shell = (pinia as unknown as { _s: Map<string, { updateIsShowMenu(isShown: boolean): void }> })._s.get('app')!;
    let count = 0;
    const setup = () => (count++, () => null);
    const remove = router.addRoute({ path: '/kept', name: 'kept-app', meta: { keepAlive: true }, component: { setup } });
    const seen: number[] = [];
    const visit = async (...paths: string[]) => {
      for (const path of paths) {
        await router.push(path);
        await new Promise(requestAnimationFrame);
      }
      seen.push(count);
    };
    await visit('/kept', '/settings', '/kept', '/settings');
    shell.updateIsShowMenu(false);
    await visit('/guide');
    shell.updateIsShowMenu(true);
    await visit('/kept', '/settings');
    remove();
    return seen;
  });
  expect(builds).toEqual([1, 1, 2]);
});

it('tells somebody that what they have started failed unexpectedly', async () => {
  await client.main.evaluate(() => {
    const app = (document.querySelector('#app') as unknown as { __vue_app__: App }).__vue_app__;
    const { $pinia: pinia } = app.config.globalProperties as { $pinia: Pinia };
    const store = (pinia as unknown as { _s: Map<string, Record<string, unknown>> })._s.get('imsns')!;
    const { openConversation } = store;
    store.openConversation = async () => {
      store.openConversation = openConversation;
      throw new Error('The disk is gone');
    };
  });
  await client.click('button', 'Contacts');
  await (await client.see('button', 'Mei Rivers')).press('Enter');
  await client.main.waitForSelector('::-p-text(Something went wrong. Try again later.)');
});

it('refuses a nickname with words that the service forbids, and shows an accepted one everywhere', async () => {
  const rename = async (name: string) => {
    await overwrite(await client.see('textbox', 'Edit nickname'), name);
    await client.click('button', 'SAVE');
  };
  await client.click('button', 'Lena Brook');
  await client.click('button', 'Edit nickname');
  await rename('Moderator Lena');
  await client.main.waitForSelector('::-p-text(Cannot contain invalid or sensitive words.)');
  await send(client.main, CLASSROOM_MAIN_EVENTS.OPEN, '{"role":"student"}');
  const lesson = await client.window(LESSON_ROUTES.student);
  await lesson.waitForSelector("text/Content doesn't exist.");
  await hear(lesson, CLASSROOM_EVENTS.NICKNAME_CHANGED, () => rename('Lena of the lake'));
  await send(client.main, CLASSROOM_MAIN_EVENTS.CLOSE);

  await client.main.waitForSelector('.nickname-dialog', { hidden: true });
  await client.click('button', 'Lena of the lake');
  await client.main.waitForSelector('::-p-text(Lena of the lake)', { visible: true });
});

it('keeps what the person sets', async () => {
  const file = (name: string) => readFile(join(client.userData, name), 'utf8');
  const settings = async () => JSON.parse(await file('config.json')).my;
  await client.click('button', 'Settings');
  // The kit's tick boxes are drawn; what can be clicked is their text.
  await client.main.locator('::-p-text(Auto-launch)').click();
  await vi.waitFor(async () => expect((await settings()).automaticStartup).toBe(true), 10_000);
  const entry = await file('autostart/orvane.desktop');
  expect(entry).toContain(client.userData);
  // Else the next log-in would begin a service of its own.
  expect(entry).toContain('"ORVANE_TUNNEL=1"');

  await client.main.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => document.createElement('canvas').captureStream();
  });
  await client.click('button', 'Adjust settings');
  const level = await client.see('slider', 'Level');
  await client.main.waitForSelector('[role="dialog"] video', { visible: true });
  await level.press('ArrowRight');
  await level.press('ArrowRight');
  await vi.waitFor(async () => expect((await settings()).beautyParams.beautyLevel).toBe(0.35), 10_000);
  await level.press('Escape');
  await client.main.waitForSelector('video', { hidden: true });

  await client.click('link', 'Open Source Licenses');
  expect(await (await client.window('open_source')).title()).toBe('Open Source Licenses');
});
