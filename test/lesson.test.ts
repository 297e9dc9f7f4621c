import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { LESSON_STATUS } from '@/classroom/common/records';
import { classroomPerson } from '../service/classroom/testing';
import { testClient } from '../service/testing';
import type { Client } from './support/client';
import { clickOn } from './support/clickOn';
import { LessonWorld } from './support/lessonWorld';
import { LivePerson } from './support/livePerson';
import { pressClose } from './support/pressClose';
import { isIn } from './support/signIn';
import type { TestDevices } from './support/testDevices';
import { eventually, reads } from './support/waiting';

const world = new LessonWorld();

const RED: TestDevices = { colour: [255, 0, 0], tone: 500 };
const BLUE: TestDevices = { colour: [0, 0, 255], tone: 1500 };

const nextLesson = () => world.service.control.classroom.nextLesson();

/** The tutor's colour as the page shows it, in steps of 50; nothing while no picture is to be seen. */
const colour = (page: Page) =>
  page.evaluate(() => {
    const video = document.querySelector<HTMLVideoElement>('.stu-camera video');
    return (video?.checkVisibility() && senses.colourIn(video)?.map((part) => 50 * Math.round(part / 50))) || undefined;
  });
const seesTutor = (page: Page) => eventually(async () => expect(await colour(page)).toEqual([250, 0, 0]));
const seesNothing = (page: Page) => eventually(async () => expect(await colour(page)).toBeUndefined());
const hears = (page: Page, tone: number) =>
  eventually(async () => {
    const heard = await page.$eval('.stu-camera video', (video) => senses.toneOf(video));
    expect(100 * Math.round(heard / 100)).toBe(tone);
  });

/** The clock, in seconds. */
const clock = (page: Page) =>
  page.$eval('[role=timer]', ({ textContent }) => textContent.split(':').reduce((sum, part) => 60 * sum + Number(part), 0));
const isClosed = ({ browser }: Client) =>
  eventually(() => expect(browser.targets().filter((each) => each.url().includes('/classroomWindow'))).toEqual([]));

/** Another program has the camera when the page asks for it next. */
const isHeldOnce = (page: Page) =>
  page.evaluate(() => {
    const { mediaDevices } = navigator;
    mediaDevices.getUserMedia = async () => {
      Reflect.deleteProperty(mediaDevices, 'getUserMedia');
      throw new DOMException('Could not start video source', 'NotReadableError');
    };
  });

/** Lena teaches, and Mei is there. What the lesson begins with is refused once. */
async function teach() {
  const { control } = world.service;
  for (const request of ['businessStatesChanged', 'getLiveUserList', 'queryCDNLive'] as const) control.live.refuse(request, 500);
  const refusal = { result: { resultCode: 1, resultDesc: 'refused' } };
  control.fault({ path: '/classroom/edu/edge/ecocs/v1/liveTools', body: refusal, times: 1 });
  const [lena, mei] = await Promise.all([world.signedIn('lena', 'Lena Brook', RED), world.signedIn('mei', 'Mei Rivers', BLUE)]);
  const lesson = nextLesson();
  const student = await world.open(mei, 'student', lesson);
  await reads(student, "Lesson hasn't started");
  const tutor = await world.open(lena, 'creator', lesson);
  await lena.click('button', 'Camera', tutor);
  await lena.click('button', 'Microphone', tutor);
  await seesTutor(student);
  return { lena, mei, lesson, student, tutor };
}

test('a student sees and hears the tutor, through a break, until the lesson ends', async () => {
  const { lena, mei, lesson, student, tutor } = await teach();
  await hears(student, RED.tone);
  await mei.click('button', 'Enter full screen', student);
  await mei.see('button', 'Exit full screen', student);
  await lena.click('tab', 'Students (1)', tutor);
  await lena.click('button', 'START SIGN-IN', tutor);
  await tutor.waitForSelector('.call-roll :checked:focus');
  await tutor.keyboard.press('Enter');
  // The next key is for the question, and not for the button that has led to full screen.
  await student.waitForSelector('.el-dialog:focus');
  await clickOn(student, 'text/SIGN IN');
  await mei.see('button', 'Enter full screen', student);
  await lena.closeDialog(tutor);
  // They count seconds, of which busy computers miss some.
  expect(Math.abs((await clock(student)) - (await clock(tutor)))).toBeLessThanOrEqual(3);

  await lena.click('button', 'Close', tutor);
  await lena.click('button', 'TAKE A BREAK', tutor);
  await seesNothing(student);
  await reads(student, "The tutor's camera is not enabled");
  await lena.click('button', 'Camera', tutor);
  await seesTutor(student);

  const { live } = world.service.control;
  live.refuse('stopLiveCast', 500);
  await lena.click('button', 'Close', tutor);
  await lena.click('button', 'END LESSON', tutor);
  await lena.click('button', 'OK', tutor);
  await reads(tutor, 'Unable to end lesson. The current lesson will continue.');
  await lena.closeDialog(tutor);
  await isHeldOnce(tutor);
  await lena.click('button', 'Camera', tutor);
  await reads(tutor, 'Check if the camera is occupied or damaged.');
  await lena.click('button', 'Camera', tutor);
  await seesTutor(student);

  // The main window waits for the answer, and closes with the lesson.
  await pressClose(lena.main);
  await reads(tutor, 'End this lesson?');
  await lena.click('button', 'OK', tutor);
  await lena.ended;
  await reads(student, 'Lesson has ended.');
  await mei.click('button', 'OK', student);
  await student.waitForSelector('.alert-dialog', { hidden: true });
  const { get } = await classroomPerson(world.service.address, 'lena');
  expect(await get(`/edu/edge/ecocs/v1/section/${lesson.id}`)).toMatchObject({ data: { status: LESSON_STATUS.ENDED, viewerCount: 1 } });
  await mei.click('button', 'Leave', student);
  await mei.click('button', 'OK', student);
  await isClosed(mei);
  for (const { log } of [lena, mei]) expect(log).not.toContain('refused message');
  const stays = () =>
    world.service.control.received.list('usage').flatMap(({ fields }) => {
      const { el, cd } = fields.data as { el: string; cd: { role: string } };
      return /^(Enter|Out)Live$/.test(el) ? [`${el} ${cd.role}`] : [];
    });
  const stay = ['EnterLive student', 'EnterLive creator', 'OutLive creator', 'OutLive student'];
  await eventually(() => expect(stays()).toEqual(stay));
});

test('the picture comes back by itself after a short break, and by "Refresh" after a long one', async () => {
  const { mei, student } = await teach();
  const { live } = world.service.control;
  live.breakStreams(2000);
  await seesNothing(student);
  await seesTutor(student);

  live.breakStreams(60_000);
  await reads(student, 'Unable to retrieve display content. Please try again.');
  live.breakStreams(0);
  await mei.click('button', 'REFRESH', student);
  await seesTutor(student);
});

test('a tutor whose client was killed goes on with the lesson where it is, and can take it to another device', async () => {
  const { lena, lesson, student, tutor: before } = await teach();
  await before.locator('::-p-text(Mute chat)').click();
  const box = await student.waitForSelector('[role=textbox][contenteditable=false]');
  await lena.kill();
  await reads(student, 'The tutor left for a moment. Please wait.');
  const again = await world.start(lena, world.with(RED));
  await isIn(again, 'Lena Brook');
  const tutor = await world.open(again, 'creator', lesson);
  await again.click('button', 'Camera', tutor);
  await reads(student, "The tutor isn't sharing anything");
  await seesTutor(student);
  // They count seconds, of which busy computers miss some.
  expect(Math.abs((await clock(student)) - (await clock(tutor)))).toBeLessThanOrEqual(3);
  expect(await box!.evaluate((each) => (each as HTMLElement).isContentEditable)).toBe(false);
  await tutor.locator('::-p-text(Mute chat)').click();
  await student.waitForSelector('[role=textbox][contenteditable=true]');

  const { signIn } = testClient(world.service.address);
  const elsewhere = new LivePerson(world.service.address, await signIn('lena'), lesson.roomId, { clientId: 'elsewhere' });
  expect(await elsewhere.teach({ forceJoin: true })).toMatchObject({ code: 0 });
  await reads(tutor, "You've joined the lesson on another device (Windows).");
  await again.click('button', 'OK', tutor);
  await isClosed(again);
  elsewhere.close();
});

test('nobody gets into a lesson that is not theirs, and without a camera a tutor is still heard', async () => {
  const { classroom } = world.service.control;
  const [lena, mei] = await Promise.all([world.signedIn('lena', 'Lena Brook', { tone: 500 }), world.signedIn('mei', 'Mei Rivers', BLUE)]);
  const others = classroom.addLesson(classroom.addCourse('lena', ['omar']).id, { startTime: Date.now() });
  for (const close of [(page: Page) => mei.closeDialog(page), ({ keyboard }: Page) => keyboard.press('Escape')]) {
    const refused = await world.open(mei, 'student', others);
    await reads(refused, 'Unable to obtain the information.');
    await close(refused);
    await isClosed(mei);
  }

  const tutor = await world.open(lena, 'creator', nextLesson());
  const student = await world.open(mei, 'student', nextLesson());
  await lena.click('button', 'Camera', tutor);
  await reads(tutor, 'No camera detected.');
  await lena.click('button', 'Microphone', tutor);
  await hears(student, 500);
  await reads(student, "The tutor's camera is not enabled");
});
