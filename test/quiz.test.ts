import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ElementHandle } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { CLASSROOM_MAIN_EVENTS } from '@/classroom/common/messages';
import { startWith } from './support/chat';
import { openLesson } from './support/lesson';
import { send } from './support/messages';
import { eventually } from './support/waiting';
import { World } from './support/world';

const QUIZ = '1001';
/** One grey point. */
const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg==';

const world = new World();

let folder: string;
beforeEach(async () => (folder = await mkdtemp(join(tmpdir(), 'quiz-'))));
afterEach(() => rm(folder, { recursive: true }));

async function file(name: string, content: Buffer): Promise<string> {
  const path = join(folder, name);
  await writeFile(path, content);
  return path;
}

test('a tutor puts questions to the class, and each answer arrives once', async () => {
  const [lena, mei] = await Promise.all([startWith(world, 'lena'), startWith(world, 'mei')]);
  const lesson = world.service.control.classroom.nextLesson();
  const student = await openLesson(mei, 'student', lesson);
  const tutor = await openLesson(lena, 'creator', lesson);
  await lena.see('tab', 'Students (1)', tutor);
  await send(tutor, CLASSROOM_MAIN_EVENTS.OPEN_TOOL, QUIZ);
  const quiz = await (await lena.window('toollet')).waitForFrame((frame) => frame.url().includes('toollet-'));
  const reads = (text: string) => student.waitForSelector(`text/${text}`, { visible: true });
  const hasAnswers = (count: number) => quiz.waitForSelector(`text/Answers: ${count}`);
  const ask = async (kind: string) => {
    await (await quiz.waitForSelector('.kind'))!.select(kind);
    await (await lena.see('button', 'Ask the students', quiz)).click({ count: 2, delay: 50 });
  };

  await (await mei.see('textbox', 'Say something', student)).type('One moment');
  await ask('select');
  // Whoever is writing stays there, hears of the question, and is back after the answer.
  await student.waitForSelector('[role="alert"] ::-p-text(Quiz)');
  const isWriting = () => student.evaluate(() => document.activeElement!.textContent === 'One moment');
  expect(await isWriting()).toBe(true);
  await mei.click('button', 'B', student);
  world.service.control.live.refuse('sendAppDataReq', 500);
  await mei.click('button', 'SUBMIT', student);
  await reads('Unable to submit. Please try again.');
  await mei.click('button', 'SUBMIT', student);
  await hasAnswers(1);
  expect(await isWriting()).toBe(true);
  await lena.click('button', 'End the question', quiz);

  // It waits for those whose line is lost.
  world.service.control.live.cutLine('mei', 6000);
  await lena.see('tab', 'Students (0)', tutor);
  await ask('text');
  await (await mei.see('textbox', 'Write your answer', student)).type('<b>42</b>');
  await lena.click('button', 'End the question', quiz);
  await reads('The tutor has ended the quiz.');
  await student.waitForSelector('.answer-dialog', { hidden: true });

  await ask('file');
  const picture = Buffer.from(PICTURE, 'base64');
  const input = (await student.waitForSelector('.answer-dialog input[type=file]')) as ElementHandle<HTMLInputElement>;
  await input.uploadFile(await file('notes.png', Buffer.from('only text')));
  await reads('Unable to use this image. Please choose another one.');
  await input.uploadFile(await file('large.png', Buffer.concat([picture, Buffer.alloc(11 * 1024 * 1024)])));
  await reads('Image is too large. Should be 10 MB or smaller.');
  world.service.control.fault({ path: '/', method: 'client.publicFileUpload', status: 500, times: 1 });
  await input.uploadFile(await file('point.png', picture));
  await mei.click('button', 'Send again', student);
  await student.waitForSelector('.answer-dialog .ov-button-confirm');
  await mei.click('button', 'SUBMIT', student);
  await hasAnswers(1);
  await eventually(async () => expect(await quiz.$eval('img', ({ naturalWidth }) => naturalWidth)).toBe(1));
});
