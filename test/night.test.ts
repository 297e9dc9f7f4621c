/*
 * Checks that an open client keeps up with the clock without being reloaded. The first test moves
 * the time of the page itself and compares the labels before and after; the second lets a lesson
 * run out in real time while its page is shown.
 */
import { expect, test } from 'vitest';
import { openChat, read, startWith, write } from './support/chat';
import { moveClock } from './support/fakeTime';
import { eventually, reads } from './support/waiting';
import { World } from './support/world';

const DAY = 24 * 60 * 60 * 1000;

const world = new World();

test('a client that stays open calls yesterday yesterday, and goes on when the clock is put back', async () => {
  const lena = await startWith(world, 'lena');
  await openChat(lena, 'Omar Fields');
  await write(lena, 'Good night');
  // It comes a moment after the first text, and has a time of its own.
  await reads(lena.main, 'This chat is encrypted.');
  const times = () => lena.main.$$eval('time', (each) => each.map(({ textContent }) => textContent.trim()));
  // Two times are shown, and their patterns differ: the first may have an hour of one digit, the
  // second always has two.
  await eventually(async () => expect(await times()).toEqual([expect.stringMatching(/^\d+:\d\d$/), expect.stringMatching(/^\d\d:\d\d$/)]));
  await moveClock(lena.main, DAY);
  await eventually(async () => expect(await times()).toEqual(['Yesterday', expect.stringMatching(/^Yesterday \d\d:\d\d$/)]));

  // The clock now stands before the time of the first text, and the new one must still come after
  // it.
  await moveClock(lena.main, -2 * DAY);
  await write(lena, 'Good morning');
  await eventually(async () => expect(await read(lena)).toEqual(['Good night', 'Good morning']));
});

test('nobody can go into a lesson that has ended while its page was open', async () => {
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', ['mei'], { lastDay: Date.now() + DAY });
  const mei = await startWith(world, 'mei');
  await mei.click('button', 'Desk');
  await mei.click('button', 'Online classroom');
  // The lesson began an hour ago and ends in five seconds. It is added only now, so that signing
  // in does not use up those seconds.
  classroom.addLesson(course.id, { startTime: Date.now() - DAY / 24, endTime: Date.now() + 5_000 });
  await mei.click('link', 'Course Class: Class');
  await mei.see('button', 'GO STUDY');
  // Nothing is pressed or reloaded: the button has to go by itself when the end is reached.
  await mei.main.waitForSelector('aria/GO STUDY[role="button"]', { hidden: true });
});
