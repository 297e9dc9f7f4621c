import type { ElementHandle, Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { LessonWorld } from './support/lessonWorld';
import { pageScript } from './support/pageScript';
import { eventually, reads } from './support/waiting';

const world = new LessonWorld({ far: 400 });

/** Seconds since the lesson began. */
const clock = (page: Page) =>
  page.$eval('[role=timer]', ({ textContent }) => textContent.split(':').reduce((sum, part) => 60 * sum + Number(part), 0));

async function teachSeconds(page: Page, seconds: number): Promise<void> {
  await reads(page, 'Recording');
  const start = await clock(page);
  await eventually(async () => expect(await clock(page)).toBeGreaterThan(start + seconds));
}

test('a student watches a lesson later, with what came before and after a break in one', async () => {
  const [lena, mei] = await Promise.all([
    world.signedIn('lena', 'Lena Brook', { colour: [255, 0, 0], tone: 500 }),
    world.signedIn('mei', 'Mei Rivers', { tone: 1500 }),
  ]);
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', ['mei'], { name: 'Physics' });
  const lesson = classroom.addLesson(course.id, { name: 'Light', startTime: Date.now(), isRecorded: true });
  const tutor = await world.open(lena, 'creator', lesson);
  const student = await world.open(mei, 'student', lesson);
  await lena.click('button', 'Microphone', tutor);
  await reads(student, 'Lesson is being recorded');
  await teachSeconds(tutor, 3);
  await lena.click('button', 'Close', tutor);
  await lena.click('button', 'TAKE A BREAK', tutor);
  await tutor.waitForSelector('.record-container', { hidden: true });
  // The room doesn't hear at once that the break is over.
  world.service.control.live.refuse('resumeLiveCast', 500);
  await lena.click('button', 'Camera', tutor);
  await teachSeconds(tutor, 3);
  await lena.click('button', 'Close', tutor);
  await lena.click('button', 'END LESSON', tutor);
  await lena.click('button', 'OK', tutor);
  await eventually(() => expect(lena.browser.targets().filter((each) => each.url().includes('/classroomWindow'))).toEqual([]));

  await mei.click('button', 'Desk');
  await mei.click('button', 'Online classroom');
  await mei.click('link', 'Physics Class: Class');
  const { control } = world.service;
  control.fault({ path: '/live/video', refuse: true });
  await mei.click('button', 'REPLAY');
  await reads(mei.main, 'Unable to retrieve display content. Please try again.');
  control.clearFaults();
  await mei.see('button', 'Pause');
  const { main } = mei;
  await main.evaluate(await pageScript('senses.ts', 'senses'));
  const video = (await main.waitForSelector('dialog video'))! as ElementHandle<HTMLVideoElement>;
  // Only what pages may read can be looked at.
  await video.evaluate((player) => {
    player.crossOrigin = 'anonymous';
    player.loop = true;
    player.load();
  });
  const shows = (colour: number[], tone: number) =>
    eventually(async () => {
      const now = await video.evaluate((player) => ({ colour: senses.colourIn(player), tone: senses.toneOf(player) }));
      expect({ ...now, tone: 100 * Math.round(now.tone / 100) }).toEqual({ colour, tone });
    });
  await shows([0, 0, 0], 500);
  await shows([255, 0, 0], 0);
  // The tap that brings the bars back presses nothing.
  await main.waitForSelector('.is-resting');
  await (await mei.see('button', 'Pause')).tap();
  await main.waitForSelector('.playback-player:not(.is-resting)');
  expect(await video.evaluate((player) => player.paused)).toBe(false);

  await mei.click('button', 'Enter full screen');
  await mei.see('button', 'Exit full screen');
  await main.keyboard.press('Space');
  await mei.see('button', 'Play');
  await mei.click('button', 'Exit full screen');
  await video.evaluate((player) => (player.loop = false));
  await (await mei.see('slider', 'Position in the video')).press('End');
  // Whoever plays while it is still on its way there sees it stop at once.
  await eventually(async () => expect(await video.evaluate((player) => player.ended)).toBe(true));
  await mei.click('button', 'Play');
  await mei.see('button', 'Pause');
  await mei.click('button', 'Close');
  await main.waitForSelector('dialog video', { hidden: true });
  expect(await main.$('.el-message')).toBeNull();
  expect(await main.evaluate(() => document.activeElement?.textContent?.trim())).toBe('REPLAY');
});
