import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils, write } from '@e965/xlsx';
import type { ElementHandle } from 'puppeteer-core';
import { afterEach, beforeEach, test } from 'vitest';
import { startWith } from './support/chat';
import type { Client } from './support/client';
import { clickOn } from './support/clickOn';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World({ far: 400 });

/** Where downloads go. */
let home: string;
beforeEach(async () => void (home = await mkdtemp(join(tmpdir(), 'class-home-'))));
afterEach(() => rm(home, { recursive: true }));

const says = (client: Client, text: string) => client.main.waitForSelector(`::-p-text(${text})`, { visible: true });

async function openClasses(account: string): Promise<Client> {
  const client = await startWith(world, account, { env: { HOME: home } });
  await lookAtClasses(client);
  return client;
}

async function lookAtClasses(client: Client): Promise<void> {
  await client.click('button', 'Desk');
  await client.click('button', 'Online classroom');
  await client.click('link', 'Classes');
}

test('a tutor makes a class and fills it; a student finds it by its number, joins, and leaves it', async () => {
  const lena = await openClasses('lena');
  await lena.see('heading', 'Members (3)');
  await lena.click('button', 'Create class');
  await lena.click('menuitem', 'Create class');
  await (await lena.see('textbox', 'Enter class name')).type('Chess');
  await lena.click('button', 'CREATE');
  await lena.see('heading', 'Members (1)');

  await lena.click('button', 'Add');
  await lena.click('tab', 'Batch import');
  const list = (await lena.main.waitForSelector('.imp-friends [type=file]')) as ElementHandle<HTMLInputElement>;
  const path = join(home, 'class.xls');
  await writeFile(path, 'nobody');
  await list.uploadFile(path);
  await says(lena, 'Unable to import. Please try again.');
  await lena.click('button', 'Download template');
  const template = read(await eventually(() => readFile(join(home, 'Downloads/Member import template.xls'))));
  utils.sheet_add_aoa(template.Sheets[template.SheetNames[0]!]!, [['nobody'], ['omar']], { origin: -1 });
  await writeFile(path, write(template, { type: 'buffer', bookType: 'biff8' }) as Buffer);
  // The service takes the sheet, and its answer is lost.
  world.service.control.fault({ path: '/classroom/edu/edge/ecocs/v1/class/', lose: true, times: 1 });
  await list.uploadFile(path);
  await says(lena, 'Members (2)');
  await list.uploadFile(path);
  await says(lena, "User doesn't exist");
  await lena.click('button', 'DONE');
  await lena.see('heading', 'Members (2)');

  await clickOn(lena.main, '::-p-text(Allow students to join by themselves)');
  await lena.see('link', 'COPY');
  const number = await lena.main.$eval('.self-join strong bdi', ({ textContent }) => textContent!);
  const mei = await openClasses('mei');
  await mei.see('heading', 'Drawing class');
  await (await mei.see('textbox', 'Enter class name/ID')).type(number);
  await mei.click('link', `Find class ${number}`);
  await mei.click('button', 'JOIN');
  await mei.see('heading', 'Members (3)');
  await lena.see('heading', 'Members (3)');
  await mei.see('heading', 'Chess');
  await mei.click('button', 'Messages');
  await says(mei, 'Chess');

  await lookAtClasses(mei);
  await clickOn(mei.main, '.class-page header button');
  await mei.click('menuitem', 'Leave class');
  await mei.click('button', 'LEAVE');
  await says(mei, "You've left the class.");
  await mei.see('heading', 'Drawing class');
});

test('a member who may teach leads the class too, whose lesson holds it together', async () => {
  const { classroom } = world.service.control;
  classroom.setTutor('mei');
  const course = classroom.addCourse('lena', ['mei', 'omar'], { name: 'Physics' });
  classroom.addLesson(course.id, { name: 'Light', startTime: Date.now() });
  const lena = await openClasses('lena');
  await lena.click('link', 'Class 3 members');
  await lena.see('heading', 'Members (3)');
  const [, manageTutors] = await lena.main.$$('.class-info .desk-head .ov-button');
  await manageTutors!.click();
  await clickOn(lena.main, '.class-tutors ::-p-text(Mei Rivers)');
  await lena.click('button', 'SAVE');
  await lena.see('heading', 'Tutors (2)');

  const mei = await openClasses('mei');
  await mei.click('link', 'Class 3 members');
  await mei.click('tab', 'Courses');
  await mei.click('link', 'Physics');
  await mei.click('button', 'START LESSON');
  await mei.see('heading', 'Light', await mei.window('/classroomWindow/teacher/Port'));

  const choose = async (entry: string) => {
    await clickOn(lena.main, '.class-page header button');
    await lena.click('menuitem', entry);
  };
  await choose('Class name');
  await (await lena.see('textbox', 'Enter class name')).type(' official');
  await lena.click('button', 'OK');
  await says(lena, 'Choose another one.');
  await lena.click('button', 'CANCEL');
  await choose('Disband class');
  await lena.click('button', 'DISBAND');
  await says(lena, 'Class cannot be disbanded during a lesson.');
});
