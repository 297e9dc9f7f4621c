/*
 * Plays a chat, a meeting and a lesson with three signed-in people and saves one picture of each,
 * always from omar's window. The three scenes run one after the other in the same clients, and the
 * meeting's rooms are closed before the lesson opens. For the lesson, `shareSlide` replaces the
 * tutor's screen with a drawn slide, so the picture doesn't depend on the machine.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { test } from 'vitest';
import { openChat, read, write } from '../support/chat';
import type { Client } from '../support/client';
import { LessonWorld } from '../support/lessonWorld';
import { newMeeting } from '../support/meetingRoom';
import { eventually } from '../support/waiting';

/** The pictures in the README. */
const FOLDER = join(import.meta.dirname, 'readme');

const world = new LessonWorld();

async function save(page: Page, name: string, size: { width: number; height: number }): Promise<void> {
  await page.setViewport(size);
  // Pages fade in, and pictures of cameras get sharper.
  await new Promise((resolve) => setTimeout(resolve, 4000));
  await page.screenshot({ path: join(FOLDER, `${name}.webp`), type: 'webp', quality: 80 });
}

/** In the tutor's page: what the class sees of her screen. */
function shareSlide(): void {
  // The whole function is sent to the page as text, so it can't use constants or helpers from
  // outside its own body.
  const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 900 });
  const pen = canvas.getContext('2d')!;
  const line = (colour: string, ...points: [x: number, y: number][]) => {
    pen.strokeStyle = colour;
    pen.beginPath();
    // On an empty path `lineTo` only sets the starting point, so the first point needs no
    // `moveTo`.
    for (const point of points) pen.lineTo(...point);
    pen.stroke();
  };
  const draw = () => {
    // The background is painted over the former frame each time; otherwise the translucent lens
    // would grow darker with every round.
    pen.fillStyle = '#fffdf7';
    pen.fillRect(0, 0, 1600, 900);
    pen.fillStyle = '#1f2937';
    pen.font = '600 84px sans-serif';
    pen.fillText('How a lens bends light', 100, 130);
    pen.font = '44px sans-serif';
    pen.fillText('Rays that come in parallel meet in the focus.', 100, 205);
    pen.lineWidth = 4;
    line('#9ca3af', [100, 570], [1500, 570]);
    pen.lineWidth = 7;
    // Each ray runs level to the lens at 650, then through the focus at 1150. With a height of
    // -210 it falls 210 over 500 pixels, so over the last 350 it falls another 147, which is 0.7
    // of the height, and ends at 717.
    for (const height of [-210, -140, -70, 70, 140, 210]) line('#f59e0b', [100, 570 + height], [650, 570 + height], [1150, 570], [1500, 570 - 0.7 * height]);
    pen.fillStyle = 'rgb(59 130 246 / 35%)';
    pen.beginPath();
    pen.ellipse(650, 570, 60, 280, 0, 0, 2 * Math.PI);
    pen.fill();
    pen.fillStyle = '#dc2626';
    pen.beginPath();
    pen.arc(1150, 570, 16, 0, 2 * Math.PI);
    pen.fill();
    pen.fillText('F', 1136, 530);
  };
  draw();
  // Only what is drawn anew is captured.
  setInterval(draw, 100);
  // The page gets the canvas in place of a real screen, so this has to be in force before sharing
  // begins.
  navigator.mediaDevices.getDisplayMedia = async () => canvas.captureStream();
}

test('a chat, a meeting and a lesson', { timeout: 300_000 }, async () => {
  await mkdir(FOLDER, { recursive: true });
  const [lena, omar, mei] = await Promise.all([
    world.signedIn('lena', 'Lena Brook', { person: true, tone: 500 }),
    world.signedIn('omar', 'Omar Fields', { tone: 1500 }),
    world.signedIn('mei', 'Mei Rivers', { tone: 2500 }),
  ]);

  const say = async (client: Client, text: string) => {
    await write(client, text);
    // Waits until the line stands in both windows before the next is written, which keeps the
    // order of the conversation. Both chats must therefore be open before the first call.
    for (const each of [lena, omar]) await eventually(async () => {
      if (!(await read(each)).some((line) => line.startsWith(text))) throw new Error(text);
    });
  };
  // This goes into a chat of its own, so omar's window has a second conversation besides the one
  // with lena.
  await openChat(mei, 'Omar Fields');
  await write(mei, 'Are you coming to the lesson?');
  await Promise.all([openChat(omar, 'Lena Brook'), openChat(lena, 'Omar Fields')]);
  await say(lena, 'Hi Omar! The lesson on light begins at ten.');
  await say(omar, 'Great, I have read the chapter about lenses.');
  await say(omar, 'May I show the others my experiment?');
  await say(lena, "Of course. Raise your hand, and I'll call you onto the stage.");
  await say(omar, 'Thank you! See you there.');
  await save(omar.main, 'chat', { width: 996, height: 652 });

  const enter = await newMeeting(world.service.address, 'lena', 'omar', 'mei');
  // The entries are awaited one by one, so lena is in the meeting first and `rooms[2]` is omar's
  // page.
  const rooms = [await enter(lena, 'lena'), await enter(mei, 'mei', { camera: 0 }), await enter(omar, 'omar', { camera: 0 })];
  await save(rooms[2]!, 'meeting', { width: 996, height: 600 });
  for (const room of rooms) await room.close();

  const { classroom } = world.service.control;
  const lesson = classroom.addLesson(classroom.addCourse('lena', ['omar', 'mei'], { name: 'Physics' }).id, { startTime: Date.now(), name: 'Light' });
  const tutor = await world.open(lena, 'creator', lesson);
  await lena.click('button', 'Camera', tutor);
  await lena.click('button', 'Microphone', tutor);
  const [omars, meis] = [await world.open(omar, 'student', lesson), await world.open(mei, 'student', lesson)];
  await tutor.evaluate(shareSlide);
  await lena.click('button', 'Screen sharing', tutor);
  await tutor.locator('.share-sources label').click();
  await lena.click('button', 'START SHARING', tutor);
  // The keyboard types into whatever has the focus, so the click on the text field has to come
  // first.
  for (const [client, page, text] of [[mei, meis, 'Good morning!'], [omar, omars, 'Is that how glasses work, too?']] as const) {
    await client.click('textbox', 'Say something', page);
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  }
  await save(omars, 'lesson', { width: 996, height: 652 });
});
