/*
 * Checks the desk and the ways from it into lessons, courses and the certification of tutors.
 * openDesk brings a signed-in client to the desk, and wantCourse asks for a new course, which
 * leads to the form or to whatever the tutor's state demands first. The tests set that state and
 * the faults in world.service.control, then watch the main window and, where a lesson is involved,
 * its own window. Several check that a failed or repeated request neither loses what was begun nor
 * does it twice.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ElementHandle, Page, Target } from 'puppeteer-core';
import { expect, test, vi } from 'vitest';
import { CLASSROOM_MAIN_EVENTS, DESK_EVENTS } from '@/classroom/common/messages';
import { openChat, typed, write } from './support/chat';
import type { Client } from './support/client';
import { clickOn } from './support/clickOn';
import { send } from './support/messages';
import { enter, isIn } from './support/signIn';
import { World } from './support/world';

const world = new World();
const LESSON = '/classroomWindow';
const SECOND = 1000;

const says = (client: Client, text: string) => client.main.waitForSelector(`::-p-text(${text})`, { visible: true });
/**
 * Counts by address, so a window that is still loading or has crashed is included as long as the
 * browser lists it.
 */
const lessonWindows = ({ browser }: Client) => browser.targets().filter((each) => each.url().includes(LESSON));
/**
 * A window takes a moment to go, so the check is repeated for up to ten seconds.
 */
const noLesson = (client: Client) => vi.waitFor(() => expect(lessonWindows(client)).toEqual([]), 10_000);

async function openDesk(account: string, name: string): Promise<Client> {
  const client = await world.start();
  await enter(client, account);
  await isIn(client, name);
  await client.click('button', 'Desk');
  return client;
}

/** Through the gate. */
async function wantCourse(client: Client): Promise<void> {
  await client.click('button', 'Create course');
  await client.click('menuitem', 'Create course');
  // Without this wait, a second call soon after could press the item of a menu that is just
  // closing.
  await client.main.waitForSelector('[role=menuitem]', { hidden: true });
}

/**
 * Takes a page, since the agreement appears in the main window as well as in a lesson's.
 */
const agree = (page: Page) => clickOn(page, '::-p-text(I have read and agree to the above agreement)');

async function choose(client: Client, label: string, path: string): Promise<void> {
  // Doesn't ask for the input to be visible, as uploadFile works on a file input that the page
  // hides.
  const field = await client.main.waitForSelector(`input[aria-label='${label}']`);
  await (field as ElementHandle<HTMLInputElement>).uploadFile(path);
}

test('the next two lessons of today show, and one opens at a time, also after a page that has failed', async () => {
  const { classroom } = world.service.control;
  const course = classroom.addCourse('omar', ['mei']);
  for (const [index, name] of ['First', 'Second', 'Third'].entries()) {
    // The starts lie 5, 4 and 3 seconds back, which fixes the order. All three have begun, and yet
    // just the first two may show.
    classroom.addLesson(course.id, { name, startTime: Date.now() + (index - 5) * SECOND });
  }
  const mei = await openDesk('mei', 'Mei Rivers');
  await says(mei, 'Second');
  expect(await mei.main.$$eval('.desk-lesson strong', (names) => names.map(({ textContent }) => textContent))).toEqual(['First', 'Second']);

  const start = await mei.see('button', 'GO TO LESSON');
  // A double click has to open one window, which is counted below.
  await start.click({ count: 2 });
  await mei.see('heading', 'First', await mei.window(LESSON));
  await start.click();
  await says(mei, 'A lesson is in progress.');
  expect(lessonWindows(mei)).toHaveLength(1);
  await send(mei.main, CLASSROOM_MAIN_EVENTS.CLOSE);
  await noLesson(mei);

  // The page never gets as far as saying that it loads.
  const crash = async (page: Target) => (await page.createCDPSession()).send('Page.crash');
  // Set up before the click, and for the next window only. The crash may cut off its own answer,
  // so the rejection is swallowed; unhandled, it would fail the run.
  mei.browser.once('targetcreated', (page) => void crash(page).catch(() => undefined));
  await start.click();
  // The failure must be noticed and the window cleared away, or the next press would be told that
  // a lesson is in progress.
  await vi.waitFor(() => expect(mei.log).toContain('StudentHome has failed'), 10_000);
  await noLesson(mei);
  await start.click();
  await vi.waitFor(() => expect(lessonWindows(mei)).toHaveLength(1), 10_000);
});

test('the desk waits as it was while its person is elsewhere, and nothing of that is built inside it', async () => {
  const mei = await openDesk('mei', 'Mei Rivers');
  await mei.see('button', 'Online classroom');
  // Set after the desk has been filled. If it were asked for again on return, nothing would come
  // for a minute, so the button at the end has to be the one kept from before.
  world.service.control.fault({ path: '/', method: 'client.getTabDetail', delay: 60_000 });
  await openChat(mei, 'Lena Brook');
  await write(mei, 'Hello');
  const message = await mei.main.waitForSelector('.message-bubble');
  // What is still on its way can't be recalled.
  await mei.main.waitForSelector('.message-sending', { hidden: true });
  await message!.click({ button: 'right' });
  await mei.click('menuitem', 'Recall');
  await mei.click('button', 'EDIT AGAIN');
  // The recalled text is back in the field of the chat, which shows that the chat works with the
  // desk still waiting behind it.
  expect(await typed(mei)).toBe('Hello');
  await mei.click('button', 'Desk');
  await mei.see('button', 'Online classroom');
});

test('what the service could not be asked for is not told to be nothing, and comes by itself', async () => {
  const { control } = world.service;
  control.fault({ path: '/', method: 'client.getTabDetail', status: 500, times: 1 });
  const lena = await openDesk('lena', 'Lena Brook');
  await says(lena, 'Unable to connect to the server. Try again later.');
  // Looked up once, at the moment the message shows: a failed request must not leave a card that
  // looks like an answer.
  expect(await lena.main.$('.desk-card')).toBeNull();
  await lena.click('button', 'Online classroom');
  await lena.see('heading', 'Drawing');
  // Two requests are refused and the next is answered, so the members must appear without another
  // click.
  control.fault({ path: '/classroom/edu/edge/ecocs/v1/class', refuse: true, times: 2 });
  await lena.click('link', 'Classes');
  await says(lena, 'Unable to connect to the server. Try again later.');
  expect(await lena.main.$('::-p-text(No classes)')).toBeNull();
  await lena.see('heading', 'Members (3)');
});

test('a trial begins with the agreement, waits for the network, and can become the full certification', async () => {
  const mei = await openDesk('mei', 'Mei Rivers');
  await mei.click('button', 'Online classroom');
  // Without times the fault lasts until clearFaults, so the offer can't appear in between by a
  // successful retry.
  world.service.control.fault({ path: '/classroom/edu/edge/ecocs/v1/teacher/trialDays', refuse: true });
  await wantCourse(mei);
  // Nobody can begin what the service hasn't described yet.
  await says(mei, 'Unable to connect to the server. Try again later.');
  // Matches the beginning of the button's text, whatever number of days would follow.
  expect(await mei.main.$('::-p-text(START TRIAL)')).toBeNull();
  world.service.control.clearFaults();
  await mei.click('button', 'START TRIAL (14 DAYS)');
  await agree(mei.main);
  // The service is gone between agreeing and OK. The dialog has to stay with the agreement given,
  // because afterwards OK alone is pressed again.
  const startAgain = await world.stopService();
  await mei.click('button', 'OK');
  await says(mei, 'Network error. Check your network connection and try again.');
  await startAgain();
  await mei.click('button', 'OK');
  await says(mei, 'Online classroom trial started. Enjoy teaching!');
  // And goes on with what they wanted.
  await mei.see('heading', 'Create course');
  await mei.click('button', 'CANCEL');

  // One that has begun already, by a try whose answer was lost, is no failure.
  const { classroom } = world.service.control;
  classroom.setTutor('mei', { approveStatus: -1, enableStatus: 0 });
  await wantCourse(mei);
  const start = await mei.see('button', 'START TRIAL (14 DAYS)');
  // Changed after the dialog has offered the trial, so the press asks for one that the service
  // already counts as begun.
  classroom.setTutor('mei', { trialStatus: 1 });
  await start.click();
  await mei.see('heading', 'Create course');
  await mei.click('button', 'CANCEL');

  // The lesson asks while the person is at the desk's first page.
  await mei.click('link', 'Desk');
  await mei.click('button', 'GO TO LESSON');
  const lesson = await mei.window(LESSON);
  // The message goes out from the lesson's page, which therefore has to be up first.
  await lesson.waitForSelector('h1');
  await send(lesson, DESK_EVENTS.START_VERIFICATION);
  await says(mei, 'Upload photo side of ID card');
});

test('whoever begins a trial at the door of their lesson goes on into it', async () => {
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', ['mei'], { name: 'Physics' });
  classroom.addLesson(course.id, { startTime: Date.now() });
  const lena = await openDesk('lena', 'Lena Brook');
  await lena.click('button', 'Online classroom');
  // Changed after she is at the desk and before she presses START LESSON, so the lesson's window
  // is where she is stopped.
  classroom.setTutor('lena', { enableStatus: 2 });
  await lena.click('link', 'Physics Class: Class');
  await lena.click('button', 'START LESSON');
  const lesson = await lena.window(LESSON);
  await lena.click('button', 'START TRIAL (14 DAYS)', lesson);
  await agree(lesson);
  await lena.click('button', 'OK', lesson);
  // This button shows that she is in the lesson itself, without having pressed START LESSON again.
  await lena.see('button', 'Screen sharing', lesson);
  classroom.decideApplication('lena', false);
  // Pressed in the lesson, answered in the main window, where the decision made just before is
  // already known.
  await lena.click('button', 'GET CERTIFIED', lesson);
  await lena.see('heading', 'Application unsuccessful');
});

test('the full certification takes real pictures, and a review', async () => {
  const omar = await openDesk('omar', 'Omar Fields');
  // latin1 writes \x89 as the single byte with which a PNG begins; UTF-8 would make two of it. The
  // size adds that many zero bytes behind the content.
  const file = async (name: string, content: string, size = 0) => {
    const path = join(omar.userData, name);
    await writeFile(path, Buffer.concat([Buffer.from(content, 'latin1'), Buffer.alloc(size)]));
    return path;
  };
  const photo = await file('photo.png', '\x89PNG photo');
  await omar.click('button', 'Online classroom');
  await wantCourse(omar);
  await omar.click('button', 'GET CERTIFIED');
  await agree(omar.main);
  await omar.click('button', 'NEXT');

  const [front, back] = ['Upload photo side of ID card', 'Upload back side of ID card'] as const;
  await choose(omar, front, photo);
  // In a large window there is something beside the dialog. It can be pressed, and leaves alone what is filled in.
  await omar.main.setViewport({ width: 1600, height: 900 });
  // Pressed while the dialog is open: it must bring the focus back to that dialog and not start a
  // new one, or the front picture would be lost.
  await wantCourse(omar);
  await omar.main.waitForFunction(() => document.activeElement?.matches('.settle-in'));
  // The name says picture, the content doesn't, and the content decides.
  await choose(omar, back, await file('text.jpg', 'a text'));
  await says(omar, 'Unable to use this image. Please choose another one.');
  // It begins like a PNG, so the size is the one thing to refuse: 11 MB against a limit of 10.
  await choose(omar, back, await file('large.png', '\x89PNG', 11 * 1024 * 1024));
  await says(omar, 'Image is too large. Should be 10 MB or smaller.');
  // Neither refused file counts as chosen, so the back side is still missing.
  await omar.click('button', 'NEXT');
  await says(omar, 'Upload images first');
  await choose(omar, back, photo);
  // Both ways out have to ask, and Escape means staying. That NEXT works afterwards shows that
  // both pictures are still there.
  for (const leave of [() => omar.closeDialog(), () => omar.click('button', 'Contacts')]) {
    await leave();
    await says(omar, 'Exit anyway?');
    await omar.main.keyboard.press('Escape');
  }
  await omar.click('button', 'NEXT');

  await choose(omar, 'Add certificates', photo);
  await (await omar.see('textbox', 'Contact info')).type('omar@example.com');
  await omar.click('button', 'SUBMIT');
  await omar.click('button', 'OK');
  await omar.see('heading', 'Application under review');
  await omar.click('button', 'OK');

  const { classroom, accounts } = world.service.control;
  // Goes through the gate anew each time, since the page to show depends on the state at that
  // moment, and closes the dialog for the next call.
  const page = async (heading: string) => {
    await wantCourse(omar);
    await omar.see('heading', heading);
    await omar.closeDialog();
  };
  classroom.decideApplication('omar', false);
  await page('Application unsuccessful');
  classroom.endTrial('omar');
  await page('Trial ended');
  classroom.disableTutor('omar');
  await page('Suspended as a tutor');

  accounts.setAgeGroup('omar', 1);
  classroom.setTutor('omar', { approveStatus: -1, enableStatus: 0 });
  await wantCourse(omar);
  // The trial is still offered; the refusal for the age group comes when it is pressed.
  await omar.click('button', 'START TRIAL (14 DAYS)');
  await says(omar, 'Online classroom trial unavailable when using a Child account.');
  await omar.closeDialog();

  // Once the application is approved, the gate lets the same person through to the form.
  classroom.decideApplication('omar');
  await wantCourse(omar);
  await omar.see('heading', 'Create course');
});
