/*
 * Checks with real touch input that a finger can work a meeting's tool bar and scroll a chat. Each
 * test signs Lena in on a fresh service.
 */
import { expect, test } from 'vitest';
import { openChat, startWith, write } from './support/chat';
import { newMeeting } from './support/meetingRoom';
import { World } from './support/world';

const world = new World();

// Some desktops move the mouse to where a finger comes down.
test.each(['alone', 'with the mouse'])('a finger that comes %s brings back the tool bar of a meeting, and only then presses a button', async (how) => {
  const lena = await startWith(world, 'lena');
  const open = await newMeeting(world.service.address, 'lena');
  const room = await open(lena, 'lena', { mic: 0, camera: 0 });
  // Taken while the button can be found; the same point is tapped later, when the bar has faded.
  const { x, y } = await (await lena.see('button', 'LEAVE', room)).clickablePoint();
  const barHas = (opacity: string) =>
    room.waitForFunction((wanted) => getComputedStyle(document.querySelector('.conf-tool-bar')!).opacity === wanted, {}, opacity);
  // Computed opacity is a string and passes through values such as '0.4' while it fades, so these
  // waits end when the fading does.
  await barHas('0');
  // Without the mouse the first entry is `false`, which `Promise.all` lets through.
  await Promise.all([how === 'with the mouse' && room.mouse.move(x, y), room.touchscreen.tap(x, y)]);
  await barHas('1');
  expect(await room.$$eval('[role="dialog"]', (dialogs) => dialogs.some((dialog) => dialog.checkVisibility()))).toBe(false);
  await room.touchscreen.tap(x, y);
  await lena.see('dialog', 'Are you sure you want to leave the meeting?', room);
});

test('a finger that moves slowly reads a chat back from its end', async () => {
  const lena = await startWith(world, 'lena');
  await openChat(lena, 'Omar Fields');
  for (let line = 0; line < 40; line++) await write(lena, String(line));
  const list = await lena.see('log', 'Omar Fields');
  const below = () => list.evaluate(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight);
  const { x, y } = await list.clickablePoint();
  const finger = await lena.main.touchscreen.touchStart(x, y);
  for (let way = 10; way <= 200; way += 10) {
    await finger.move(x, y + way);
    // Waits for a frame after each of the 20 steps of 10 pixels, so the page sees a slow movement
    // and not one jump of 200.
    await lena.main.evaluate(() => new Promise(requestAnimationFrame));
  }
  await finger.end();
  expect(await below()).toBeGreaterThan(100);
});
