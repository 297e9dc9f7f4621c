import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { CLASSROOM_MAIN_EVENTS } from '@/classroom/common/messages';
import { LessonWorld } from './support/lessonWorld';
import { send } from './support/messages';
import { answers, eventually, reads } from './support/waiting';

const world = new LessonWorld();

/** The large picture's width, and how far it has played. */
const large = (page: Page) =>
  page.$$eval('.stu-screen-picture video', (videos) => {
    const video = videos.find((each) => each.checkVisibility());
    return [video?.videoWidth ?? 0, video?.currentTime ?? 0] as const;
  });

async function watches(page: Page): Promise<void> {
  await eventually(async () => expect((await large(page))[0]).toBeGreaterThan(600));
  const [, time] = await large(page);
  await eventually(async () => expect((await large(page))[1]).toBeGreaterThan(time));
}

/** The first picture of what a page shares next stays in use, as by a recording on a busy computer. Answers how many others come. */
async function holdPicture(page: Page): Promise<() => Promise<number>> {
  await page.evaluate(() => {
    type Processor = new (options: { track: MediaStreamTrack }) => { readable: ReadableStream<VideoFrame> };
    const own = window as unknown as { MediaStreamTrackProcessor: Processor; held?: VideoFrame; others: number };
    own.others = 0;
    const write = (picture: VideoFrame) => {
      if (!own.held) return void (own.held = picture);
      own.others++;
      picture.close();
    };
    const { mediaDevices } = navigator;
    const capture = mediaDevices.getDisplayMedia.bind(mediaDevices);
    mediaDevices.getDisplayMedia = async (options) => {
      const stream = await capture(options);
      const { readable } = new own.MediaStreamTrackProcessor({ track: stream.getVideoTracks()[0]! });
      void readable.pipeTo(new WritableStream({ write }));
      return stream;
    };
  });
  return () => page.evaluate(() => (window as unknown as { others: number }).others);
}

/** Lets a page's timers run so many times faster. */
const hurry = (page: Page, factor: number) =>
  page.evaluate((factor) => {
    const own = window as Window & { given?: typeof setTimeout };
    const given = (own.given ??= setTimeout);
    window.setTimeout = ((run: () => void, delay = 0, ...args: []) => given(run, delay / factor, ...args)) as typeof setTimeout;
  }, factor);

test("the class sees the tutor's screen, whoever comes late and whoever is on the stage", async () => {
  const [lena, mei, omar] = await Promise.all([
    world.signedIn('lena', 'Lena Brook', { colour: [255, 0, 0], tone: 500 }),
    world.signedIn('mei', 'Mei Rivers', { colour: [0, 0, 255], tone: 1500 }),
    world.signedIn('omar', 'Omar Fields', { tone: 2500 }),
  ]);
  const { classroom } = world.service.control;
  const lesson = classroom.addLesson(classroom.addCourse('lena', ['omar', 'mei']).id, { startTime: Date.now() });
  const tutor = await world.open(lena, 'creator', lesson);
  const meisPage = await world.open(mei, 'student', lesson);
  await reads(meisPage, "The tutor isn't sharing anything");

  const others = await holdPicture(tutor);
  await lena.click('button', 'Screen sharing', tutor);
  await tutor.locator('.share-sources label').click();
  await lena.click('button', 'START SHARING', tutor);
  await watches(meisPage);
  await eventually(async () => expect(await others()).toBeGreaterThan(20));
  const omarsPage = await world.open(omar, 'student', lesson);
  await watches(omarsPage);

  await mei.click('button', 'Raise hand', meisPage);
  await answers(mei, meisPage, 'If the tutor calls on you', 'OK');
  // From the taskbar, where it waits while the class sees the screen.
  await send(tutor, CLASSROOM_MAIN_EVENTS.SHOW);
  await lena.click('button', 'Raised hands', tutor);
  await lena.click('button', 'ACCEPT', tutor);
  await tutor.waitForSelector('li:has(video)');
  await watches(meisPage);

  const bar = await lena.window('static/share');
  await (await lena.see('button', 'Tools', bar)).click({ count: 2, delay: 50 });
  const tools = await lena.browser.waitForTarget((each) => each.url().includes('static/share') && each !== bar.target());
  await lena.click('button', 'Dice', (await tools.page())!);
  await lena.window('static/toollet');
  await lena.click('button', 'Stop', bar);
  for (const page of [meisPage, omarsPage]) await reads(page, "The tutor isn't sharing anything");
});

test('a tutor whose line is gone for over a minute stays in the lesson, and the class sees the shared screen again', async () => {
  const [lena, mei] = await Promise.all([
    world.signedIn('lena', 'Lena Brook', { colour: [255, 0, 0], tone: 500 }),
    world.signedIn('mei', 'Mei Rivers', { colour: [0, 0, 255], tone: 1500 }),
  ]);
  const { classroom, live } = world.service.control;
  const tutor = await world.open(lena, 'creator', classroom.nextLesson());
  const student = await world.open(mei, 'student', classroom.nextLesson());
  await lena.click('button', 'Screen sharing', tutor);
  await tutor.locator('.share-sources label').click();
  await lena.click('button', 'START SHARING', tutor);
  await watches(student);
  const bar = await lena.window('static/share');

  live.cutLine('lena', 60_000);
  await hurry(tutor, 20);
  await reads(student, 'The tutor left for a moment. Please wait.');
  await reads(bar, 'Disconnected from the classroom.');
  await hurry(tutor, 1);
  live.cutLine('lena', 0);
  await watches(student);
  await reads(bar, 'Drawing, lesson 1');
  await send(tutor, CLASSROOM_MAIN_EVENTS.SHOW);
  await tutor.waitForSelector('text/Disconnected from the classroom.', { hidden: true });

  live.cutLine('lena', 60_000);
  await reads(bar, 'Reconnecting…');
  live.cutLine('lena', 0);
  await watches(student);
});
