import { expect, test } from 'vitest';
import { classroomPerson } from '../service/classroom/testing';
import { openChat, typed } from './support/chat';
import type { Client } from './support/client';
import { clickOn, overwrite } from './support/clickOn';
import { enter, isIn } from './support/signIn';
import { answers, eventually, reads } from './support/waiting';
import { World } from './support/world';

const world = new World({ far: 400 });
const HOUR = 60 * 60_000;
const DRAFTS = '/classroom/edu/edge/ecocs/v1/series/draft';
/** Long enough for whatever a person does meanwhile. */
const LATE = 3500;

const late = (path: string) => world.service.control.fault({ path, delay: LATE, times: 1 });

/** Lena, who prepares two courses. */
async function openDrafts(): Promise<Client> {
  const { change } = await classroomPerson(world.service.address, 'lena');
  const inHours = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString();
  for (const [name, ...lessons] of [['Chess', 'Pawns', 'Rooks'], ['Physics']] as const) {
    const sectionList = lessons.map((lesson, at) => ({ name: lesson, startTime: inHours(at + 1), endTime: inHours(at + 2) }));
    await change('PUT', DRAFTS.replace('/classroom', ''), { name, type: 2, endTime: inHours(7 * 24), sectionList });
  }
  const lena = await world.start();
  await enter(lena, 'lena');
  await isIn(lena, 'Lena Brook');
  await openDesk(lena);
  return lena;
}

async function openDesk(client: Client): Promise<void> {
  await client.click('button', 'Desk');
  await client.click('button', 'Online classroom');
}

async function open(client: Client, draft: string): Promise<void> {
  await client.click('link', `[Draft] ${draft}`);
  await client.see('heading', `[Draft] ${draft}`);
}

async function rename(client: Client, name: string): Promise<void> {
  await client.click('button', 'Edit course');
  await overwrite(await client.see('textbox', 'Course name'), name);
  await client.main.keyboard.press('Enter');
  await client.see('heading', `[Draft] ${name}`);
}

const isAnswered = ({ main }: Client) => main.waitForSelector('.draft-buttons:not(:has(.is-loading))');

test('what is changed in a draft while it is saved stays, and its lessons are still the same', async () => {
  const lena = await openDrafts();
  await lena.click('button', 'Drafts (2)');
  await open(lena, 'Chess');
  await clickOn(lena.main, '.course-info .el-checkbox');
  late(DRAFTS);
  await lena.click('button', 'SAVE AS DRAFT');
  await rename(lena, 'Checkers');
  await isAnswered(lena);
  await lena.see('heading', '[Draft] Checkers');
  await lena.click('button', 'Messages');
  await answers(lena, lena.main, 'The draft will be discarded if you exit without saving it. Exit anyway?', 'CANCEL');

  await lena.click('button', 'SAVE AS DRAFT');
  await reads(lena.main, 'Saved.');
  await lena.see('link', '[Draft] Checkers');
  await lena.click('button', 'Delete');
  await lena.see('heading', 'Lessons (1)');
  expect(await lena.main.$('::-p-text(Pawns)')).toBeNull();
});

test('what becomes of a draft leads nobody who has gone on, and takes no changes along', async () => {
  const lena = await openDrafts();
  await lena.click('button', 'Drafts (2)');
  await open(lena, 'Chess');
  late(`${DRAFTS}/publish`);
  await lena.click('button', 'PUBLISH');
  await answers(lena, lena.main, 'The course will be visible to all students once published.', 'OK');
  await lena.main.waitForSelector('.course-info[inert]');
  await open(lena, 'Physics');
  await rename(lena, 'Optics');
  await lena.see('button', 'Drafts (1)');
  await lena.see('heading', '[Draft] Optics');

  // Nobody has to wait for it, or is asked.
  world.service.control.fault({ path: DRAFTS, delay: LATE, refuse: true, times: 1 });
  await lena.click('button', 'SAVE AS DRAFT');
  await openChat(lena, 'Omar Fields');
  await lena.main.keyboard.type('Hello');
  await reads(lena.main, 'Network error. Check your network connection and try again.');
  expect(await typed(lena)).toBe('Hello');
  await openDesk(lena);
  await lena.click('button', 'Drafts (1)');
  await lena.click('link', '[Draft] Physics');
  await lena.see('heading', '[Draft] Optics');
  await lena.click('button', 'SAVE AS DRAFT');
  await reads(lena.main, 'Saved.');
  await lena.see('link', '[Draft] Optics');
});

test('a draft is gone once it is deleted, also one that was saved without an answer', async () => {
  const course = world.service.control.classroom.addCourse('lena', [], { name: 'Go' });
  const lena = await openDrafts();
  await lena.click('link', `Go ID: ${course.displayId}`);
  await lena.see('heading', 'Go');
  await clickOn(lena.main, '.course-info header button');
  await lena.click('menuitem', 'Copy course');
  await lena.see('heading', '[Draft] Go');
  world.service.control.fault({ path: DRAFTS, lose: true, times: 1 });
  await lena.click('button', 'SAVE AS DRAFT');
  await reads(lena.main, 'Network error. Check your network connection and try again.');
  await clickOn(lena.main, '.course-info header .desk-menu-button[aria-haspopup]');
  await lena.click('menuitem', 'Delete draft');
  await lena.click('button', 'DELETE');
  await reads(lena.main, 'Deleted successfully.');
  const { get } = await classroomPerson(world.service.address, 'lena');
  const { data } = await get<{ data: { name: string }[] }>('/edu/edge/ecocs/v1/series/drafts');
  expect(data.map(({ name }) => name).sort()).toEqual(['Chess', 'Physics']);
});

test('a form stays as it was sent, and after a "no" the person goes on in its field', async () => {
  const lena = await world.start();
  await enter(lena, 'lena');
  await isIn(lena, 'Lena Brook');
  const { keyboard } = lena.main;
  const field = () => lena.main.$eval('.nickname-dialog input', (input) => [input.value, input === document.activeElement]);
  await lena.click('button', 'Lena Brook');
  await lena.click('button', 'Edit nickname');
  await overwrite(await lena.see('textbox', 'Edit nickname'), 'Moderator');
  world.service.control.fault({ path: '/', method: 'client.updateUserInfo', delay: LATE, times: 1 });
  await lena.click('button', 'SAVE');
  await lena.main.waitForSelector('.nickname-dialog form[inert]');
  await keyboard.type(' Lena');
  await lena.click('button', 'CANCEL');
  await keyboard.press('Escape');
  expect(await field()).toEqual(['Moderator', false]);
  await reads(lena.main, 'Cannot contain invalid or sensitive words.');
  await eventually(async () => expect(await field()).toEqual(['Moderator', true]));
  await keyboard.type('Lena');
  await keyboard.press('Enter');
  await lena.main.waitForSelector('.nickname-dialog', { hidden: true });
  await lena.see('button', 'Lena');
});
