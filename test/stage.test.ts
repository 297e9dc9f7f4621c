import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { LessonWorld } from './support/lessonWorld';
import { isIn } from './support/signIn';
import type { TestDevices } from './support/testDevices';
import { answers, eventually, reads } from './support/waiting';

const world = new LessonWorld();

const LENA: TestDevices = { colour: [255, 0, 0], tone: 500 };
const MEI: TestDevices = { colour: [0, 0, 255], tone: 1500 };
/** Has no camera. */
const OMAR: TestDevices = { tone: 2500 };

const rounded = (values: number[] | undefined, step: number) => values?.map((value) => step * Math.round(value / step));

/** Whom the page shows one by one on the stage, with the colours of their pictures. */
async function stage(page: Page): Promise<Record<string, number[] | undefined>> {
  const people = await page.$$eval('li:has(video)', (tiles) =>
    tiles.map((tile) => {
      const video = tile.querySelector('video')!;
      return [tile.textContent.trim(), video.checkVisibility() ? senses.colourIn(video) : undefined] as const;
    }),
  );
  return Object.fromEntries(people.map(([name, colour]) => [name, rounded(colour, 50)]));
}
const shows = (page: Page, people: Record<string, number[] | undefined>) => eventually(async () => expect(await stage(page)).toEqual(people));

/** The colours of the people whom the audience sees, from left to right. */
const row = (page: Page) =>
  page.evaluate(() => {
    const video = [...document.querySelectorAll('video')].find((each) => each.checkVisibility());
    const people = video?.videoWidth === 300 ? 1 : (video?.videoWidth ?? 0) / 132;
    return Array.from({ length: people }, (_, at) => senses.colourIn(video, [(at + 0.5) / people, 0.5])!);
  });
const watches = (page: Page, colours: number[][]) =>
  eventually(async () => expect((await row(page)).map((colour) => rounded(colour, 50))).toEqual(colours));

/** What comes from the others on the stage. */
const hears = (page: Page, tones: number[]) =>
  eventually(async () => expect(rounded((await page.evaluate(() => senses.tones())).toSorted((a, b) => a - b), 100)).toEqual(tones));

const RED = [250, 0, 0];
const BLUE = [0, 0, 250];
/** Stands in for a camera that is off. */
const GREY = [150, 150, 150];

test('students come onto the stage, where all see and hear each other; the others see them in a row', async () => {
  const [lena, mei, omar] = await Promise.all([
    world.signedIn('lena', 'Lena Brook', LENA),
    world.signedIn('mei', 'Mei Rivers', MEI),
    world.signedIn('omar', 'Omar Fields', OMAR),
  ]);
  const { classroom } = world.service.control;
  const lesson = classroom.addLesson(classroom.addCourse('lena', ['omar', 'mei']).id, { startTime: Date.now() });
  const tutor = await world.open(lena, 'creator', lesson);
  await lena.click('button', 'Camera', tutor);
  await lena.click('button', 'Microphone', tutor);
  const [meisPage, omarsPage] = await Promise.all([world.open(mei, 'student', lesson), world.open(omar, 'student', lesson)]);
  await watches(omarsPage, [RED]);
  const audience = await omarsPage.waitForSelector('.stu-camera video');
  await audience!.evaluate((video) => video.addEventListener('emptied', () => (video.title = 'began anew')));

  await lena.click('tab', 'Students (2)', tutor);
  await tutor.locator('.student-row:has([title="Mei Rivers"]) > button').click();
  await lena.click('menuitem', 'Connect', tutor);
  await answers(mei, meisPage, 'The tutor called on you to answer a question.', 'ACCEPT');
  await answers(mei, meisPage, 'If you agree, your camera and microphone will be turned on', 'AGREE');
  await shows(tutor, { 'Mei Rivers': BLUE });
  await hears(tutor, [1500]);
  await shows(meisPage, { Tutor: RED, 'Mei Rivers': BLUE });
  await hears(meisPage, [500]);
  await watches(omarsPage, [RED, BLUE]);
  // The same stream goes on, without a moment for which it stands still.
  expect(await audience!.evaluate((video) => (video as HTMLElement).title)).toBe('');

  await omar.click('button', 'Raise hand', omarsPage);
  await answers(omar, omarsPage, 'If the tutor calls on you', 'OK');
  await answers(omar, omarsPage, 'No camera detected. Raise hand anyway?', 'OK');
  await reads(omarsPage, "Hand raised. Wait for the tutor's response.");
  await tutor.waitForSelector("[role=status] ::-p-text(Omar Fields's hand is raised)");
  await lena.click('button', 'Raised hands', tutor);
  await lena.click('button', 'ACCEPT', tutor);
  await answers(lena, tutor, "Omar Fields doesn't have a camera. Continue anyway?", 'OK');
  await shows(tutor, { 'Mei Rivers': BLUE, 'Omar Fields': undefined });
  await shows(omarsPage, { Tutor: RED, 'Omar Fields': undefined, 'Mei Rivers': BLUE });
  await hears(omarsPage, [500, 1500]);
  await lena.click('button', "Mute everyone's microphone", tutor);
  await hears(omarsPage, [500]);
  await lena.click('button', "Turn on everyone's microphone", tutor);
  await reads(meisPage, 'The tutor turned on your microphone.');
  await hears(omarsPage, [500, 1500]);
  await mei.click('button', 'Camera', meisPage);
  await shows(omarsPage, { Tutor: RED, 'Omar Fields': undefined, 'Mei Rivers': undefined });

  await mei.kill();
  await shows(tutor, { 'Omar Fields': undefined });
  const again = await world.start(mei, world.with(MEI));
  await isIn(again, 'Mei Rivers');
  const meisNewPage = await world.open(again, 'student', lesson);
  await watches(meisNewPage, [RED, GREY]);
  await again.click('button', 'Raise hand', meisNewPage);
  await answers(again, meisNewPage, 'If the tutor calls on you', 'OK');
  await lena.click('button', 'Raised hands', tutor);
  await lena.click('button', 'ACCEPT', tutor);
  await shows(omarsPage, { Tutor: RED, 'Omar Fields': undefined, 'Mei Rivers': BLUE });

  await lena.click('button', 'Disconnect everyone', tutor);
  await lena.click('button', 'OK', tutor);
  await reads(omarsPage, 'The tutor ended your connection.');
  for (const page of [omarsPage, meisNewPage]) await watches(page, [RED]);
});
