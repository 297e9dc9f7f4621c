import type { Page } from 'puppeteer-core';
import { expect, test, vi } from 'vitest';
import { READY_MADE_PASSWORD } from '../service/record';
import { LessonWorld } from './support/lessonWorld';
import { newMeeting } from './support/meetingRoom';
import { reads } from './support/waiting';

const world = new LessonWorld();

const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement!;
    // A list and a question pass it on at once.
    if (element.matches('body, [role="list"], [role="dialog"], [role="dialog"] *:not(button)')) return '';
    return element.getAttribute('aria-label') ?? element.getAttribute('title') ?? element.textContent!.trim();
  });

/** The focus is there without anybody's doing. */
const begins = ({ main }: { main: Page }, name: string) => vi.waitFor(async () => expect(await focused(main)).toBe(name), 20_000);

/** Goes to something with the Tab key, as far as that leads, once it is there. */
async function goTo({ main }: { main: Page }, name: string, back = false): Promise<void> {
  const { keyboard } = main;
  await main.waitForFunction(
    (wanted) =>
      [...document.querySelectorAll('a, button, input, [tabindex]')].some((each) =>
        [each.ariaLabel, each.getAttribute('title'), each.textContent].some((text) => text?.includes(wanted)),
      ),
    {},
    name,
  );
  if (back) await keyboard.down('Shift');
  for (let steps = 0; !(await focused(main)).includes(name); steps++) {
    if (steps === 30) throw new Error(`The Tab key doesn't lead to "${name}", but to "${await focused(main)}".`);
    await keyboard.press('Tab');
  }
  if (back) await keyboard.up('Shift');
}

test('who works by keyboard alone signs in, writes, and deletes a chat only after a question', async () => {
  const client = await world.start();
  const { keyboard } = client.main;
  await begins(client, 'Meetings');
  await goTo(client, 'LOG IN');
  await keyboard.press('Enter');
  await begins(client, 'Welcome to Orvane');
  await goTo(client, 'AGREE');
  await keyboard.press('Enter');
  const provider = await client.main.waitForFrame((frame) => frame.url().includes('/account/sign-in'));
  await provider.waitForSelector('input[name="account"]:focus');
  await begins(client, 'QUANDOR ID');
  await keyboard.type('lena');
  await keyboard.press('Tab');
  await keyboard.type(READY_MADE_PASSWORD);
  await keyboard.press('Enter');

  await begins(client, 'Search');
  await goTo(client, 'Add');
  await keyboard.press('Enter');
  await begins(client, 'Create group');
  await keyboard.press('ArrowDown');
  await keyboard.press('Enter');
  await client.main.waitForSelector('[role=dialog] input:focus');
  await keyboard.press('Escape');
  // The menu that has led there is gone, its button isn't.
  await begins(client, 'Add');
  await goTo(client, 'Contacts', true);
  await keyboard.press('Enter');
  await begins(client, 'Search');
  await client.see('button', 'Mei Rivers');
  await goTo(client, 'Mei Rivers');
  await keyboard.press('Enter');
  await begins(client, 'Write something');
  await keyboard.type('Hello 👍');
  await keyboard.press('Enter');
  const log = await client.see('log', 'Mei Rivers');
  await vi.waitFor(async () => expect(await log.evaluate((list) => list.textContent)).toMatch(/Lena Brook\s*Hello/), 10_000);
  expect(await log.$$eval('img[alt="👍"]', (pictures) => pictures.length)).toBe(1);

  await goTo(client, 'Hello', true);
  for (const answer of ['CANCEL', 'CANCEL', 'DELETE']) {
    // A question that is answered gives the focus back.
    await vi.waitFor(async () => expect(await focused(client.main)).toContain('Hello'), 10_000);
    await keyboard.down('Shift');
    await keyboard.press('F10');
    await keyboard.up('Shift');
    await begins(client, 'Delete chat');
    // The key that opens the question doesn't answer it, however long it is held.
    await keyboard.down('Enter');
    await client.main.waitForSelector('text/Chat history with Mei Rivers will also be deleted.');
    await keyboard.down('Enter');
    await keyboard.up('Enter');
    await begins(client, 'CANCEL');
    expect(await client.main.$$eval('.conversation', (rows) => rows.length)).toBe(1);
    await goTo(client, answer);
    await keyboard.press('Enter');
  }
  const chats = () => client.main.$$eval('.conversation-name .conversation-text', (names) => names.map((name) => name.textContent));
  await vi.waitFor(async () => expect(await chats()).toEqual([]), 10_000);

  const { chats: sending } = world.service.control;
  for (const [writer, names] of [['omar', ['Omar Fields']], ['mei', ['Mei Rivers', 'Omar Fields']]] as const) {
    await sending.sendRecord(writer, 'lena', []);
    await vi.waitFor(async () => expect(await chats()).toEqual(names), 10_000);
  }
  await goTo(client, 'Mei Rivers');
  await keyboard.press('ArrowDown');
  // His chat goes to the top, and whoever is at it goes along.
  await sending.sendRecord('omar', 'lena', []);
  await vi.waitFor(async () => expect(await chats()).toEqual(['Omar Fields', 'Mei Rivers']), 10_000);
  await vi.waitFor(async () => expect(await focused(client.main)).toContain('Omar Fields'), 10_000);
});

test('a tutor plans a lesson without the mouse, holds it and ends it', async () => {
  const client = await world.signedIn('lena', 'Lena Brook', { colour: [255, 0, 0], tone: 500 });
  const { keyboard } = client.main;
  const begun = (page: Page, place: string) => page.waitForFunction((selector) => document.activeElement?.matches(selector), {}, place);
  const press = async (page: Page, name: string, back = false) => {
    await goTo({ main: page }, name, back);
    await page.keyboard.press('Enter');
  };
  await begins(client, 'Search');
  await press(client.main, 'Desk', true);
  await press(client.main, 'Online classroom');
  await client.see('button', 'Create course');
  await press(client.main, 'Create course');
  await begun(client.main, '[role=menuitem]');
  await keyboard.press('Enter');
  await begun(client.main, '.el-dialog input');
  await keyboard.type('Physics');
  await keyboard.press('Tab');
  await keyboard.press('ArrowRight');
  await keyboard.press('Enter');
  await begins(client, 'Create lesson');
  await keyboard.press('Enter');
  await begun(client.main, '.el-dialog input');
  for (const text of [' 1', new Date(Date.now() + 24 * 60 * 60_000).toLocaleDateString('en-US'), '11:00', '12:00']) {
    await keyboard.type(text);
    await keyboard.press('Tab');
  }
  await begun(client.main, '[role=switch]');
  // Space is for the switch, Enter for the form.
  await keyboard.press('Space');
  await client.main.waitForSelector('[role=switch][aria-checked=true]');
  await keyboard.press('Space');
  await keyboard.press('Enter');
  await begins(client, 'Create another');
  await press(client.main, 'Done', true);
  await press(client.main, 'Physics 1');
  await client.see('heading', 'Lesson info');
  await reads(client.main, 'Record lessonNo');

  await press(client.main, 'Course', true);
  await press(client.main, 'Drawing', true);
  await press(client.main, 'Start lesson');
  const lesson = await client.window('/classroomWindow');
  await client.see('button', 'Camera', lesson);
  for (const answer of ['Cancel', 'OK']) {
    await press(lesson, 'Leave');
    await press(lesson, 'End lesson');
    await begins({ main: lesson }, 'Cancel');
    await press(lesson, answer);
  }
  await client.see('heading', 'Lesson stats');
});

test('presses beside a dialog take the cursor from nobody, a second one closes no menu, and Escape closes one thing at a time', async () => {
  const client = await world.signedIn('lena', 'Lena Brook', { tone: 500 });
  const { keyboard, mouse } = client.main;
  await client.click('button', 'Add');
  await client.click('menuitem', 'Add contact');
  const field = (await client.main.waitForSelector('.el-dialog input:focus'))!;
  await keyboard.type('om');
  for (const button of ['back', 'forward'] as const) await mouse.click(9, 9, { button });
  // The window's corner, and a place beside the dialog.
  for (const at of [5, 99]) await mouse.click(at, at);
  await keyboard.type('ar');
  expect(await field.evaluate(({ value }) => value)).toBe('omar');
  await client.closeDialog();

  await (await client.see('button', 'More pages')).click({ count: 2, delay: 50 });
  await client.see('button', 'Settings');
  await client.click('button', 'Desk');
  await client.click('button', 'Online classroom');
  const create = await client.see('button', 'Create course');
  for (const isChosen of [true, false]) {
    await create.click({ count: 2, delay: 50 });
    await client.main.waitForSelector('[role=menu]:focus');
    if (isChosen) {
      await client.click('menuitem', 'Create course');
      await client.click('button', 'CANCEL');
    } else await keyboard.press('Escape');
    await client.main.waitForSelector('[role=menu]', { hidden: true });
  }

  const room = await (await newMeeting(world.service.address, 'lena'))(client, 'lena');
  await client.click('button', 'Enter full screen', room);
  await (await client.see('button', 'More', room)).hover();
  await room.waitForSelector('[role=menu]:focus');
  await room.keyboard.press('Escape');
  await room.waitForSelector('[role=menu]', { hidden: true });
  await client.see('button', 'Exit full screen', room);
  await room.keyboard.press('Escape');
  await client.see('button', 'Enter full screen', room);
});
