import type { KeyInput } from 'puppeteer-core';
import { expect, test } from 'vitest';
import type { App } from 'vue';
import type { Router } from 'vue-router';
import { openChat, typed } from './support/chat';
import type { Client } from './support/client';
import { clickOn } from './support/clickOn';
import { enter, isIn } from './support/signIn';
import { World } from './support/world';

const world = new World({ far: 400 });
const SCHOOL = '/classroom/edu/edge/ecocs/v1';
const DAY = 24 * 60 * 60_000;
/** How late an answer comes, in milliseconds. */
const LATE = 1500;

const late = (path: string, delay = LATE) => world.service.control.fault({ path, delay, times: 1 });
const dialogs = ({ main }: Client) =>
  main.$$eval('[role=dialog]', (all) => all.filter((each) => each.checkVisibility()).map(({ textContent }) => textContent));

async function openCourses(): Promise<Client> {
  const lena = await world.start();
  await enter(lena, 'lena');
  await isIn(lena, 'Lena Brook');
  await lena.click('button', 'Desk');
  await lena.click('button', 'Online classroom');
  return lena;
}

async function choose(client: Client, menu: string, entry: string): Promise<void> {
  await clickOn(client.main, menu);
  await client.click('menuitem', entry);
}

/** As a notification does, also from a dialog. */
const lead = ({ main }: Client, path: string) =>
  main.evaluate(async (to) => {
    const app = (document.querySelector('#app') as unknown as { __vue_app__: App }).__vue_app__;
    await (app.config.globalProperties as { $router: Router }).$router.push(to);
  }, path);

test('what is pressed for a course is over for whoever opens another one, or writes to somebody', async () => {
  const { classroom } = world.service.control;
  const [chess, go] = ['Chess', 'Go'].map((name) => classroom.addCourse('lena', [], { name, lastDay: Date.now() + 7 * DAY }));
  const lena = await openCourses();
  await lena.click('link', `Chess ID: ${chess!.displayId}`);
  await lena.see('heading', 'Chess');
  late(`${SCHOOL}/teacher`);
  await choose(lena, '.course-info header button', 'Delete course');
  await lena.main.waitForSelector('.course-info header [aria-busy=true]');
  await lena.click('link', `Go ID: ${go!.displayId}`);
  // Answered after the first one.
  late(`${SCHOOL}/teacher`, 2 * LATE);
  await choose(lena, '.list-search button', 'Create course');
  await lena.see('heading', 'Create course');
  expect(await dialogs(lena)).toHaveLength(1);
  await lena.click('button', 'CANCEL');

  // The new course's form stays one.
  late(`${SCHOOL}/series/`);
  await choose(lena, '.course-info header button', 'Edit course');
  await choose(lena, '.list-search button', 'Create course');
  await clickOn(lena.main, '.desk-form .el-radio:nth-of-type(2)');
  await lena.main.waitForSelector('.course-info > :first-child button[aria-busy=false]');
  await (await lena.see('textbox', 'Course name')).type('Checkers');
  await lena.click('button', 'CREATE');
  await lena.see('heading', 'Checkers');
  await lena.see('link', `Go ID: ${go!.displayId}`);
  await lena.closeDialog();

  // Nor does a late form take the words of a search.
  late(`${SCHOOL}/series/`);
  await choose(lena, '.course-info header button', 'Edit course');
  late(`${SCHOOL}/series/by_display`);
  await (await lena.see('textbox', 'Enter course name/ID')).type(chess!.displayId);
  await lena.main.waitForSelector('.course-info > :first-child button[aria-busy=false]');
  expect(await dialogs(lena)).toEqual([]);
  await lena.main.keyboard.press('Enter');
  await openChat(lena, 'Mei Rivers');
  const words = 'This stands where it was written.';
  for (const letter of words) await lena.main.keyboard.press(letter as KeyInput, { delay: (2 * LATE) / words.length });
  expect([await typed(lena), await dialogs(lena)]).toEqual([words, []]);
});

test('a lesson has the rights of its own course, and whoever has deleted it and gone on is neither led nor told of it later', async () => {
  const { classroom } = world.service.control;
  const own = classroom.addCourse('lena', [], { name: 'Chess', lastDay: Date.now() + 7 * DAY });
  const lesson = classroom.addLesson(own.id, { name: 'Pawns' });
  const other = classroom.addCourse('omar', ['lena'], { name: 'Go' });
  classroom.addLesson(other.id, { name: 'Stones' });
  const lena = await openCourses();
  await lena.click('link', 'Go Class: Class');
  await clickOn(lena.main, '::-p-text(Stones)');
  await lena.see('button', 'GO STUDY');
  await lead(lena, `/desk/classroom/chapter/${lesson.id}`);
  await lena.see('button', 'START LESSON');

  const menu = '.chapter-info header :nth-child(3) button';
  await choose(lena, menu, 'Edit');
  await choose(lena, menu, 'Delete');
  await lena.main.waitForSelector(`${menu}[aria-busy=false]`);
  late(`${SCHOOL}/section/`);
  await lena.click('button', 'DELETE');
  await lena.click('button', 'CANCEL');
  await lead(lena, '/myContact');
  await lena.main.waitForSelector('::-p-text(Deleted successfully.)');
  await lena.see('heading', 'My contacts');
  await lena.main.evaluate(() => history.back());
  await lena.see('heading', 'Chess');
  await lena.see('heading', 'Lessons (0)');
  expect(await dialogs(lena)).toEqual([]);
});

test('the way to the classes is not cut off by the courses, and there each press is for the class that was open', async () => {
  world.service.control.classroom.addClass('lena', ['mei', 'omar'], 'Chess');
  const lena = await openCourses();
  // The page of the classes takes longer than the courses.
  await lena.main.setRequestInterception(true);
  lena.main.on('request', async (request) => {
    if (/TeClass.*js/.test(request.url())) await lena.main.waitForSelector('.desk-row');
    await request.continue();
  });
  await lena.click('link', 'Desk');
  late(`${SCHOOL}/seriesList`);
  await lena.click('button', 'Online classroom');
  await lena.click('link', 'Classes');
  await lena.click('link', 'Chess 3 members');
  await lena.see('heading', 'Chess');

  late('/sns/SNS/client/IGroup/getGroupInfo');
  await lena.click('button', 'Add');
  await lena.click('link', 'Drawing class 3 members');
  // Answered after the first one.
  late(`${SCHOOL}/teacher`, 2 * LATE);
  await lena.click('button', 'MANAGE');
  await lena.see('button', 'SAVE');
  expect(await dialogs(lena)).toEqual([]);
  await lena.click('button', 'CANCEL');

  await lena.click('link', 'Courses');
  late(`${SCHOOL}/class`);
  await lena.click('link', 'Classes');
  await lena.click('button', 'MANAGE');
  await lena.click('button', 'Mei Rivers');
  world.service.control.classroom.addClass('lena', [], 'Go');
  await lena.see('link', 'Go 1 member');
  await lena.click('button', 'SAVE');
  await lena.see('heading', 'Members (2)');
});
