import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read as readSheet, utils } from '@e965/xlsx';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startWith } from './support/chat';
import { openLesson } from './support/lesson';
import { clickOn, overwrite } from './support/clickOn';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();

let home: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'lesson-home-'));
  await mkdir(join(home, 'Downloads'));
});
afterEach(() => rm(home, { recursive: true }));

/** What the discussion says, with the emoji as characters. */
const read = (page: Page) =>
  page.$$eval('[role=log] li > :not(.discussion-tips)', (lines) =>
    lines.map((shown) => {
      const line = shown.cloneNode(true) as Element;
      for (const emoji of line.querySelectorAll<HTMLImageElement>('.chat__meme')) emoji.replaceWith(emoji.alt);
      return line.textContent.replace(/\s+/g, ' ').trim();
    }),
  );

test('tutor and students write, send gifts and praise, rename themselves, and sign in', async () => {
  const [lena, mei] = await Promise.all([startWith(world, 'lena', { env: { HOME: home } }), startWith(world, 'mei')]);
  const lesson = world.service.control.classroom.nextLesson();
  const student = await openLesson(mei, 'student', lesson);
  const tutor = await openLesson(lena, 'creator', lesson);
  const [meisBox, lenasBox] = await Promise.all([student, tutor].map((page) => page.waitForSelector('[role=textbox][contenteditable=true]')));

  await meisBox!.type('1 <b>2</b> ');
  await mei.click('button', 'Emoji', student);
  await mei.click('button', '🙂', student);
  await student.keyboard.press('Enter');
  await eventually(async () => expect(await read(tutor)).toEqual(['Mei Rivers: 1 <b>2</b> 🙂']));
  world.service.control.live.refuse('sendImMsg', 500);
  await lenasBox!.type('Well done');
  await tutor.keyboard.press('Enter');
  await lena.click('button', 'Send again', tutor);
  await mei.click('button', 'Send a gift', student);
  await lena.click('tab', 'Students (1)', tutor);
  await (await lena.see('textbox', 'Search', tutor)).type('RIV');
  await (await tutor.waitForSelector('.student-row'))!.hover();
  await lena.click('button', 'More', tutor);
  await lena.click('menuitem', 'Praise', tutor);
  const lines = ['Mei Rivers: 1 <b>2</b> 🙂', 'Tutor: Well done', 'Mei Rivers sent the tutor a gift', 'The tutor praised Mei Rivers'];
  for (const page of [student, tutor]) await eventually(async () => expect(await read(page)).toEqual(lines));

  await tutor.locator('::-p-text(Mute chat)').click();
  await student.waitForSelector('[role=textbox][contenteditable=false]');
  await tutor.locator('::-p-text(Mute chat)').click();
  await student.waitForSelector('[role=textbox][contenteditable=true]');

  await mei.click('button', 'Mei Rivers');
  await mei.click('button', 'Edit nickname');
  await overwrite(await mei.see('textbox', 'Edit nickname'), 'Mei &amp;');
  await mei.click('button', 'SAVE');
  for (const page of [student, tutor]) await eventually(async () => expect((await read(page))[0]).toContain('Mei &amp;'));

  await lena.click('tab', 'Students (1)', tutor);
  await lena.click('button', 'START SIGN-IN', tutor);
  await lena.click('button', 'OK', tutor);
  await clickOn(student, 'text/SIGN IN');
  await tutor.waitForSelector('text/1/', { visible: true });
  await lena.click('button', 'END', tutor);
  await lena.click('button', 'OK', tutor);
  await lena.click('button', 'START SIGN-IN', tutor);
  await lena.click('button', 'EXPORT LIST', tutor);
  const downloads = join(home, 'Downloads');
  await eventually(async () => expect(await readdir(downloads)).toEqual([expect.stringMatching(/^Drawing, lesson 1\d{14}\.xls$/)]));
  const { Sheets, SheetNames } = readSheet(await readFile(join(downloads, (await readdir(downloads))[0]!)));
  const rows = utils.sheet_to_json<string[]>(Sheets[SheetNames[0]!]!, { header: 1 });
  expect(rows.filter(([, , time]) => time).map(([name]) => name)).toEqual(['Name', 'Mei &amp;']);
});
