/*
 * Plays tutors and students of the online classroom through the pages they see, and changes the
 * service behind their backs through world.service.control. Where a test needs courses of its own
 * it adds them first and then calls openCourses, which starts a client, signs the account in and
 * goes to the course list. From there it clicks and waits for headings, links or texts, and these
 * waits are both the checks and what keeps the next step from coming too early. Faults and changes
 * of state are set just before the action that shall meet them. The tests share one world, yet
 * expect lists without the courses of the tests before, such as exactly Chess and Drawing.
 */
import { join } from 'node:path';
import type { ElementHandle, Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { transNumToArab } from '@/langs/digits';
import { classroomPerson } from '../service/classroom/testing';
import type { Client } from './support/client';
import { clickOn, overwrite } from './support/clickOn';
import { newMeeting } from './support/meetingRoom';
import { pressClose } from './support/pressClose';
import { enter, isIn } from './support/signIn';
import { answers, reads } from './support/waiting';
import { World } from './support/world';

const world = new World();
const MINUTE = 60_000;

/**
 * The await is the check: waitForSelector rejects when the text doesn't become visible in time. It
 * looks at the main window alone; what a lesson window says is read with reads.
 */
const says = (client: Client, text: string) => client.main.waitForSelector(`::-p-text(${text})`, { visible: true });

/**
 * Replaces what stands in the field, so a form that has been refused can be corrected with a
 * second call for the same label.
 */
async function fill(client: Client, role: 'textbox' | 'combobox', label: string, text: string): Promise<void> {
  await overwrite(await client.see(role, label), text);
}

/** Of a lesson. */
async function fillReport(client: Client, page: Page): Promise<void> {
  // The page is passed on with each step, because the same form is filled in once in the lesson's
  // window and once in the main window.
  await client.click('radio', 'Abuse', page);
  const picture = (await page.waitForSelector('.complaint input[type=file]')) as ElementHandle<HTMLInputElement>;
  // Built from the place of this module, so the picture is found whatever directory the tests are
  // started in.
  await picture.uploadFile(join(import.meta.dirname, 'support/person.jpg'));
  await (await client.see('textbox', 'Description', page)).type('They insult everybody');
  await (await client.see('textbox', 'Contact info', page)).type('mei@example.org');
  await client.click('button', 'SUBMIT', page);
}

/**
 * The name must be that of the account's person, as isIn waits for it before the desk is pressed.
 * Nothing here waits for the list itself: callers begin with a see or a click that does.
 */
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
  // Enter goes to whatever has the focus, so it has to wait until the focus has moved to the
  // button for the first lesson. This also checks that the focus does move there once the course
  // exists.
  await lena.main.waitForFunction(() => document.activeElement?.textContent?.trim() === 'CREATE LESSON');
  await lena.main.keyboard.press('Enter');
  const tomorrow = new Date(Date.now() + 24 * 60 * MINUTE);
  await fill(lena, 'textbox', 'Name', 'Light');
  // The form reads a date as American English writes it, month first. A whole day ahead makes the
  // start lie in the future at whatever hour the test runs.
  await fill(lena, 'combobox', 'Date', tomorrow.toLocaleDateString('en-US'));
  await fill(lena, 'combobox', 'Start', '11:00');
  // From 11:00 to 11:00 is no lesson. As the day is tomorrow, the start can't be what is refused,
  // so the message is owed to the end alone; correcting that one field to 12:00 is then enough.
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
  // Added while the student's client is already open, to the course of the lesson that nextLesson
  // gives. It starts in a minute, near enough for GO STUDY.
  const soon = classroom.addLesson(classroom.nextLesson().courseId, { name: 'Shadow', startTime: Date.now() + MINUTE });
  await mei.click('link', 'Drawing Class: Drawing class');
  await clickOn(mei.main, `::-p-text(${soon.name})`);
  await mei.see('heading', 'Lesson info');
  await mei.click('button', 'GO STUDY');
  const lesson = await mei.window('/classroomWindow');
  await mei.see('heading', 'Shadow', lesson);

  // Begun in the service directly, so no tutor's client has to be in the lesson.
  classroom.beginLesson(soon.id);
  await mei.click('button', 'More', lesson);
  await mei.click('menuitem', 'Report', lesson);
  // Sent empty on purpose: the form has to ask for the picture and stay open, and fillReport then
  // goes on in the same form.
  await mei.click('button', 'SUBMIT', lesson);
  await reads(lesson, 'Select image to upload.');
  await fillReport(mei, lesson);
  await reads(lesson, 'Reported successfully.');
  // An array in toMatchObject must have the same length, so this also proves that the empty
  // attempt above never reached the service as a complaint. The objects may hold more fields than
  // those named.
  expect(world.service.control.received.list('complaint')).toMatchObject([{ fields: { lesson: 'Shadow', category: '3' }, hasFile: true }]);
  await mei.click('button', 'More', lesson);
  await mei.click('menuitem', 'Report', lesson);
  // In the lesson's window a second report within the minute is turned down as soon as the menu
  // item is chosen, without filling in anything.
  await reads(lesson, 'Wait at least 1 minute before reporting again.');
  await mei.click('button', 'More');
  await mei.click('menuitem', 'Report');
  // From the main window the form does open for the same lesson, and the refusal comes after it
  // has been sent.
  await fillReport(mei, mei.main);
  await reads(mei.main, "You've already reported this lesson.");
});

test('a list can have headings, and an open course is found by its number', async () => {
  const { classroom } = world.service.control;
  const course = classroom.addCourse('omar', [], { name: 'Chess' });
  classroom.addLesson(course.id, { name: 'Pawns' });
  // This course really exists, and its id goes into the made-up list below, so that opening it
  // there leads to something the service knows.
  const { id, displayId } = classroom.addCourse('omar', [], { name: 'Physics' });
  // The first entry has a name but neither displayId nor type, and has to appear as a heading
  // between courses. The second is an ordinary course.
  const data = [{ id: 'today', name: 'For today', status: 9 }, { id, displayId, name: 'Physics', type: 2, status: 1 }];
  const result = { resultCode: 0, resultDesc: 'success' };
  // Must be set before the client opens, since the first request for the list is the one to get
  // this answer. With times at 1, later requests, such as those of the search, are answered from
  // the real courses again.
  world.service.control.fault({ path: '/classroom/edu/edge/ecocs/v1/seriesList', body: { result, data, totalCount: 2 }, times: 1 });
  const mei = await openCourses('mei', 'Mei Rivers');
  await mei.see('heading', 'For today');
  await mei.see('heading', 'Physics');
  const search = await mei.see('textbox', 'Enter course name/ID');
  // A number that belongs to no course. It is still offered as something to find, and the dialog
  // tells that there is none.
  await search.type('12');
  await mei.click('link', 'Find course 12');
  await mei.see('heading', "Course doesn't exist");
  await mei.click('button', 'OK');
  // As an Arabic page shows it.
  const number = transNumToArab(course.displayId);
  // Overwritten, because the 12 still stands in the field. The offer repeats the digits as they
  // were typed, while the service knows the number in its ordinary digits, so finding Chess proves
  // that they are turned back on the way.
  await overwrite(search, number);
  await mei.see('link', `Find course ${number}`);
  // The first search went through the link, this one goes through the key; both have to lead to a
  // course.
  await search.press('Enter');
  await mei.see('heading', 'Chess');
  await clickOn(mei.main, '::-p-text(Pawns)');
  await mei.see('heading', 'Lesson info');
});

const LIST = '/classroom/edu/edge/ecocs/v1/seriesList';

test('among many courses the one that was opened stays, whatever happens to the list beside it', async () => {
  const { classroom } = world.service.control;
  // Added before the others, so that it stands behind them in the list and isn't among the rows
  // loaded at first. The last day lies a week ahead.
  const oldest = classroom.addCourse('lena', [], { name: 'Oldest', lastDay: Date.now() + 7 * 24 * 60 * MINUTE });
  classroom.addLesson(oldest.id, { name: 'Pawns' });
  // With Oldest and Drawing these make 47 courses, more than the two pages of 20 that the test
  // loads.
  for (let number = 1; number <= 45; number++) classroom.addCourse('lena', [], { name: `Course ${number}` });
  const lena = await openCourses('lena', 'Lena Brook');
  // The function runs in the page and can't see count, so the number is handed over as an
  // argument. It waits for the exact count: one row too many fails as well.
  const rows = (count: number) => lena.main.waitForFunction((wanted) => document.querySelectorAll('.desk-row').length === wanted, {}, count);
  const choose = async (menu: string, entry: string) => {
    await clickOn(lena.main, menu);
    await lena.click('menuitem', entry);
  };
  await lena.see('heading', 'Drawing');
  // Reaching the end of the list loads the next page, which takes it from 20 rows to 40.
  await lena.main.$eval('.desk-list', (list) => list.scrollTo(0, list.scrollHeight));
  await rows(40);
  const search = await lena.see('textbox', 'Enter course name/ID');
  await search.type('Old');
  await rows(1);
  // The search has left one row, and Drawing isn't it; the course shown beside the list must not
  // follow the search.
  await lena.see('heading', 'Drawing');
  await lena.click('link', `Oldest ID: ${oldest.displayId}`);
  await lena.see('heading', 'Oldest');

  await clickOn(lena.main, '::-p-text(Pawns)');
  await lena.see('heading', 'Lesson info');
  await lena.click('button', 'Course');
  // Back from the lesson the list is at its first page again and no longer filtered, or there
  // would be one row. Oldest isn't needed in the list to stay open beside it.
  await rows(20);
  await lena.see('heading', 'Oldest');
  await choose('.course-info header button', 'Edit course');
  await fill(lena, 'textbox', 'Course name', 'Eldest');
  await lena.main.keyboard.press('Enter');
  await says(lena, 'Saved.');
  await lena.see('heading', 'Eldest');

  // What can't be had is no empty list, and comes by itself.
  world.service.control.fault({ path: LIST, refuse: true, times: 2 });
  // The list is refused twice and answered the third time. So the message about the server comes
  // first, and then has to give way to No results without anybody pressing anything.
  await choose('.courses-filter button', 'Ended');
  await says(lena, 'Unable to connect to the server. Try again later.');
  await says(lena, 'No results');
  await choose('.courses-filter button', 'All');
  await rows(20);
  await lena.click('link', 'Courses');
  await lena.see('heading', 'Eldest');

  // A deleted course can't stay open, so another one takes its place.
  await choose('.course-info header button', 'Delete course');
  await lena.click('button', 'DELETE');
  await lena.see('heading', 'Drawing');
  // The handle was taken before the lesson was opened. A search field built anew in the meantime
  // would leave it pointing at an element that is no longer in the page.
  await search.type('Eldest');
  await says(lena, 'No results');
});

test('whatever the service has done although its answer was lost is neither done twice nor hidden', async () => {
  const lena = await openCourses('lena', 'Lena Brook');
  await lena.see('heading', 'Drawing');
  // With lose the service does what it is asked and the client gets no answer. The path series
  // stands for creating a course; with the slash it stands for a single course, whose id follows.
  // Each fault is used up by one request, so a retry is answered.
  const loses = (path: string) => world.service.control.fault({ path: `/classroom/edu/edge/ecocs/v1/${path}`, lose: true, times: 1 });
  const offline = () => says(lena, 'Network error. Check your network connection and try again.');
  // Reads the rows as they are at that moment, without waiting, so a heading that shows the list
  // has been brought up to date must be awaited first.
  const names = () => lena.main.$$eval('.desk-row bdi', (all) => all.map(({ textContent }) => textContent));
  await lena.click('button', 'Create course');
  await lena.click('menuitem', 'Create course');
  await fill(lena, 'textbox', 'Course name', 'Chess');
  await lena.click('radio', 'Public course');
  loses('series');
  await lena.click('button', 'CREATE');
  await offline();
  // The course exists since the first press, although the person was told of a network error.
  // Pressing again has to end in success and still leave one Chess, not two.
  await lena.click('button', 'CREATE');
  await lena.click('button', 'DONE');
  await lena.see('heading', 'Chess');
  expect(await names()).toEqual(['Chess', 'Drawing']);

  const choose = async (entry: string) => {
    await clickOn(lena.main, '.course-info header button');
    await lena.click('menuitem', entry);
  };
  await choose('Edit course');
  await fill(lena, 'textbox', 'Course name', 'Checkers');
  loses('series/');
  await lena.click('button', 'OK');
  // The new name shows although the answer was lost, while the form is still open and has to be
  // cancelled.
  await lena.see('heading', 'Checkers');
  await lena.click('button', 'CANCEL');

  await choose('Delete course');
  loses('series/');
  await lena.click('button', 'DELETE');
  // Here the lost answer isn't even mentioned: the course is gone, as was wanted, so success is
  // reported.
  await says(lena, 'Deleted successfully.');
  await lena.see('heading', 'Drawing');
  expect(await names()).toEqual(['Drawing']);
});

test('whoever can not change or delete a lesson reads the true reason', async () => {
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', [], { name: 'Chess', lastDay: Date.now() + 7 * 24 * 60 * MINUTE });
  // The form takes no lesson that goes on after midnight.
  const startTime = new Date(Date.now() + 24 * 60 * MINUTE).setHours(10, 0, 0, 0);
  const lesson = classroom.addLesson(course.id, { name: 'Pawns', startTime });
  const lena = await openCourses('lena', 'Lena Brook');
  await lena.click('link', `Chess ID: ${course.displayId}`);
  await clickOn(lena.main, '::-p-text(Pawns)');
  // The course has a "More" too, and is shown until the lesson's page has come.
  await lena.see('heading', 'Lesson info');
  // The menu item is clicked right after More, so the lesson's page must be the one in view, or
  // the menu of the course would open.
  const choose = async (entry: string) => {
    await lena.click('button', 'More');
    await lena.click('menuitem', entry);
  };
  await choose('Edit');
  await fill(lena, 'textbox', 'Name', 'Rooks');
  // A notification leads them away for a moment.
  await lena.main.evaluate(() => (location.hash = '#/myContact'));
  // Going back before this page has come would not prove that the form outlives a change of page.
  await lena.see('heading', 'My contacts');
  await lena.main.evaluate(() => history.back());
  // From here the same form is sent three times while the tutor's state changes in the service:
  // under review, trial ended, and in order again. Each refusal shows its own page over the form,
  // and closing it must bring the form back with Rooks still in it.
  classroom.setTutor('lena', { approveStatus: 2 });
  await lena.click('button', 'OK');
  await lena.see('heading', 'Application under review');
  await clickOn(lena.main, '.settle-in .ov-button');
  classroom.endTrial('lena');
  // Chosen by class because the page with the reason has buttons of the same kind. The last button
  // of the form is the one that sends it.
  await clickOn(lena.main, '.desk-form .ov-button:last-child');
  await lena.see('heading', 'Trial ended');
  await clickOn(lena.main, '.settle-in .ov-button');
  classroom.setTutor('lena');
  await clickOn(lena.main, '.desk-form .ov-button:last-child');
  await lena.see('heading', 'Rooks');

  classroom.beginLesson(lesson.id);
  // Editing is refused at once when it is chosen, whereas deleting is asked about first and
  // refused after the confirmation.
  await choose('Edit');
  await says(lena, 'A lesson is in progress.');
  await choose('Delete');
  await lena.click('button', 'DELETE');
  await says(lena, 'Unable to delete.');
});

test('whoever plans something for a class that is disbanded meanwhile reads it, and plans for another one', async () => {
  const { classroom } = world.service.control;
  const [optics, sound] = ['Optics', 'Sound'].map((name) => classroom.addCourse('lena', ['mei'], { name }));
  // A second session of the same tutor that talks to the service directly, so the class disappears
  // without the open client having done it.
  const tutor = await classroomPerson(world.service.address, 'lena');
  // Without an argument it disbands the class of Optics. The classId is taken out of the course as
  // addCourse returned it.
  const disband = ({ classId } = optics!) => tutor.post('/edu/edge/ecocs/v1/class/dismiss', { classId });
  const lena = await openCourses('lena', 'Lena Brook');
  await lena.click('link', 'Optics Class: Class');
  await lena.see('heading', 'Optics');
  await clickOn(lena.main, '.course-info header button');
  await lena.click('menuitem', 'Edit course');
  await fill(lena, 'textbox', 'Course name', 'Colours');
  await disband();
  await lena.click('button', 'OK');
  await answers(lena, lena.main, "Content doesn't exist.", 'OK');
  // The edited course is gone with its class, so its form closes. Waiting for that keeps the next
  // form, which has the same class name, from being mixed up with this one.
  await lena.main.waitForSelector('.desk-form', { hidden: true });

  await lena.click('button', 'Create course');
  await lena.click('menuitem', 'Create course');
  await fill(lena, 'textbox', 'Course name', 'Colours');
  await lena.click('combobox', 'Class');
  // The class of Optics no longer exists, so the one still called Class is that of Sound, which is
  // disbanded next.
  await lena.click('option', 'Class');
  await disband(sound);
  await lena.click('button', 'CREATE');
  await answers(lena, lena.main, "Content doesn't exist.", 'OK');
  // Unlike the edit, a new course can still be made: the form stays open with its name, and
  // another class is enough.
  await lena.click('combobox', 'Class');
  await lena.click('option', 'Drawing class');
  await lena.click('button', 'CREATE');
  await lena.see('heading', 'Colours');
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
  // Marks the first lesson of the draft, so that Delete takes one of the two and leaves the other.
  await clickOn(lena.main, '.course-info .el-checkbox');
  await lena.click('button', 'Delete');
  await lena.see('heading', 'Lessons (1)');

  // Gives back the function that starts the service again. Until it is called, saving fails and
  // the draft exists in the client alone.
  const startAgain = await world.stopService();
  await lena.click('button', 'SAVE AS DRAFT');
  await says(lena, 'Network error. Check your network connection and try again.');
  // Answers the question with CANCEL and waits until the box is gone. Otherwise the next call
  // could find the old box and pass without a new question.
  const stays = async () => {
    await says(lena, 'The draft will be discarded if you exit without saving it. Exit anyway?');
    await lena.click('button', 'CANCEL');
    await lena.main.waitForSelector('.el-message-box', { hidden: true });
    await lena.see('heading', '[Draft] Chess');
  };
  // Three ways out follow, each of which has to ask first: another page, logging out, and closing
  // the window.
  await lena.click('button', 'Messages');
  await stays();
  await lena.click('button', 'Lena Brook');
  await lena.click('button', 'LOG OUT');
  await stays();
  await pressClose(lena.main);
  // Pressed twice, the question may still stand there just once, since stays answers it one time
  // and then expects no box.
  await pressClose(lena.main);
  await stays();
  await startAgain();

  // Whoever gives the draft up, and then stays in a meeting all the same, has lost nothing.
  const room = await (await newMeeting(world.service.address, 'lena'))(lena, 'lena');
  // Two questions come one after the other: OK gives up the draft, CANCEL in the meeting's window
  // calls off the closing. The draft may be dropped only when the closing really happens.
  await pressClose(lena.main);
  await lena.click('button', 'OK');
  await lena.click('button', 'CANCEL', room);
  await lena.see('heading', '[Draft] Chess');

  await lena.click('button', 'SAVE AS DRAFT');
  await says(lena, 'Saved.');
  // Once saved, the draft no longer holds anybody back: these clicks go through without a
  // question.
  await lena.click('button', 'Messages');
  await lena.click('button', 'Desk');
  await lena.click('button', 'Online classroom');
  await lena.click('button', 'Drafts (1)');
  await lena.click('link', '[Draft] Chess');
  await lena.click('button', 'PUBLISH');
  await lena.click('button', 'OK');
  // Chess, the course made from the draft, and Drawing. A draft that stayed beside its published
  // course would not show here, but a missing course would.
  await lena.main.waitForFunction(() => document.querySelectorAll('.desk-row').length === 3);
});
