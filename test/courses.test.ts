import { join } from 'node:path';
import type { ElementHandle, Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import type { Client } from './support/client';
import { clickOn } from './support/clickOn';
import { enter, isIn } from './support/signIn';
import { reads } from './support/waiting';
import { World } from './support/world';

const world = new World();
const MINUTE = 60_000;

const says = (client: Client, text: string) => client.main.waitForSelector(`::-p-text(${text})`, { visible: true });

async function fill(client: Client, role: 'textbox' | 'combobox', label: string, text: string): Promise<void> {
  const field = await client.see(role, label);
  await field.click({ count: 3 });
  await field.type(text);
  await field.press('Enter');
}

/** Of a lesson. */
async function fillReport(client: Client, page: Page): Promise<void> {
  await client.click('radio', 'Abuse', page);
  const picture = (await page.waitForSelector('.complaint input[type=file]')) as ElementHandle<HTMLInputElement>;
  await picture.uploadFile(join(import.meta.dirname, 'support/person.jpg'));
  await (await client.see('textbox', 'Description', page)).type('They insult everybody');
  await (await client.see('textbox', 'Contact info', page)).type('mei@example.org');
  await client.click('button', 'SUBMIT', page);
}

async function openCourses(account: string, name: string): Promise<Client> {
  const client = await world.start();
  await enter(client, account);
  await isIn(client, name);
  await client.click('button', 'Desk');
  await client.click('button', 'Online classroom');
  return client;
}

test('a tutor plans a course with lessons for the class, and a student finds them, goes in and reports one', async () => {
  const lena = await openCourses('lena', 'Lena Brook');
  await lena.click('button', 'Create course');
  await lena.click('menuitem', 'Create course');
  await fill(lena, 'textbox', 'Course name', 'Physics');
  await lena.click('combobox', 'Class');
  await lena.click('option', 'Drawing class');
  await lena.click('button', 'CREATE');
  await lena.click('button', 'CREATE LESSON');
  const tomorrow = new Date(Date.now() + 24 * 60 * MINUTE);
  await fill(lena, 'textbox', 'Name', 'Light');
  await fill(lena, 'combobox', 'Date', tomorrow.toLocaleDateString('en-US'));
  await fill(lena, 'combobox', 'Start', '11:00');
  await fill(lena, 'combobox', 'End', '11:00');
  await lena.click('button', 'CREATE');
  await says(lena, 'Start time must be later than the current time, and earlier than the end time');
  await fill(lena, 'combobox', 'End', '12:00');
  await lena.click('button', 'CREATE');
  await lena.click('button', 'DONE');
  await lena.see('heading', 'Lessons (1)');

  const { classroom } = world.service.control;
  const mei = await openCourses('mei', 'Mei Rivers');
  await mei.click('link', 'Physics Class: Drawing class');
  await mei.see('heading', 'Lessons (1)');
  const soon = classroom.addLesson(classroom.nextLesson().courseId, { name: 'Shadow', startTime: Date.now() + MINUTE });
  await mei.click('link', 'Drawing Class: Drawing class');
  await clickOn(mei.main, `::-p-text(${soon.name})`);
  await mei.see('heading', 'Lesson info');
  await mei.click('button', 'GO STUDY');
  const lesson = await mei.window('/classroomWindow');
  await mei.see('heading', 'Shadow', lesson);

  classroom.beginLesson(soon.id);
  await mei.click('button', 'More', lesson);
  await mei.click('menuitem', 'Report', lesson);
  await mei.click('button', 'SUBMIT', lesson);
  await reads(lesson, 'Select image to upload.');
  await fillReport(mei, lesson);
  await reads(lesson, 'Reported successfully.');
  expect(world.service.control.received.list('complaint')).toMatchObject([{ fields: { lesson: 'Shadow', category: '3' }, hasFile: true }]);
  await mei.click('button', 'More', lesson);
  await mei.click('menuitem', 'Report', lesson);
  await reads(lesson, 'Wait at least 1 minute before reporting again.');
  await mei.click('button', 'More');
  await mei.click('menuitem', 'Report');
  await fillReport(mei, mei.main);
  await reads(mei.main, "You've already reported this lesson.");
});

test('a list can have headings, and an open course is found by its number', async () => {
  const { classroom } = world.service.control;
  const course = classroom.addCourse('omar', [], { name: 'Chess' });
  classroom.addLesson(course.id, { name: 'Pawns' });
  const { id, displayId } = classroom.addCourse('omar', [], { name: 'Physics' });
  const data = [{ id: 'today', name: 'For today', status: 9 }, { id, displayId, name: 'Physics', type: 2, status: 1 }];
  const result = { resultCode: 0, resultDesc: 'success' };
  world.service.control.fault({ path: '/classroom/edu/edge/ecocs/v1/seriesList', body: { result, data, totalCount: 2 }, times: 1 });
  const mei = await openCourses('mei', 'Mei Rivers');
  await mei.see('heading', 'For today');
  await mei.see('heading', 'Physics');
  const search = await mei.see('textbox', 'Enter course name/ID');
  await search.type('12');
  await mei.click('link', 'Find course 12');
  await mei.see('heading', "Course doesn't exist");
  await mei.click('button', 'OK');
  await search.click({ count: 3 });
  await search.type(course.displayId);
  await mei.click('link', `Find course ${course.displayId}`);
  await mei.see('heading', 'Chess');
  await clickOn(mei.main, '::-p-text(Pawns)');
  await mei.see('heading', 'Lesson info');
});

test('a course is copied into a draft, which is left only on purpose, saved, and published', async () => {
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', [], { name: 'Chess', lastDay: Date.now() + 7 * 24 * 60 * MINUTE });
  for (const name of ['Pawns', 'Rooks']) classroom.addLesson(course.id, { name });
  const lena = await openCourses('lena', 'Lena Brook');
  await lena.click('link', `Chess ID: ${course.displayId}`);
  await lena.see('heading', 'Lessons (2)');
  await clickOn(lena.main, '.course-info header button');
  await lena.click('menuitem', 'Copy course');
  await lena.see('heading', '[Draft] Chess');
  await clickOn(lena.main, '.course-info .el-checkbox');
  await lena.click('button', 'Delete');
  await lena.see('heading', 'Lessons (1)');

  const startAgain = await world.stopService();
  await lena.click('button', 'SAVE AS DRAFT');
  await says(lena, 'Network error. Check your network connection and try again.');
  await lena.click('button', 'Messages');
  await says(lena, 'The draft will be discarded if you exit without saving it. Exit anyway?');
  await lena.click('button', 'CANCEL');
  await startAgain();
  await lena.click('button', 'SAVE AS DRAFT');
  await says(lena, 'Saved.');
  await lena.click('button', 'Messages');
  await lena.click('button', 'Desk');
  await lena.click('button', 'Online classroom');
  await lena.click('button', 'Drafts (1)');
  await lena.click('link', '[Draft] Chess');
  await lena.click('button', 'PUBLISH');
  await lena.click('button', 'OK');
  await lena.main.waitForFunction(() => document.querySelectorAll('.desk-row').length === 3);
});
