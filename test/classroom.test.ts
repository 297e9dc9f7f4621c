import type { Page } from 'puppeteer-core';
import { expect, test, vi } from 'vitest';
import { CLASSROOM_MAIN_EVENTS } from '@/classroom/common/messages';
import type { Client } from './support/client';
import { send } from './support/messages';
import { enter, isIn, signIn, signOut } from './support/signIn';
import { World } from './support/world';

const world = new World();
const ROUTES = { creator: '/classroomWindow/teacher/Port', student: '/classroomWindow/student/StudentHome' };

/** As the desk does it. */
async function open(client: Client, role: keyof typeof ROUTES): Promise<Page> {
  const { id } = world.service.control.classroom.nextLesson();
  await send(client.main, CLASSROOM_MAIN_EVENTS.OPEN, JSON.stringify({ id, role }));
  return client.window(ROUTES[role]);
}

const isClosed = (client: Client) =>
  vi.waitFor(() => expect(client.browser.targets().filter((each) => each.url().includes('/classroomWindow'))).toEqual([]), 10_000);

test('the ready-made lesson is for its class, also after a restart of the service, and ends with the sign-out', async () => {
  const [lena, mei] = await Promise.all([world.start(), world.start()]);
  await Promise.all([enter(lena, 'lena'), enter(mei, 'mei')]);
  await Promise.all([isIn(lena, 'Lena Brook'), isIn(mei, 'Mei Rivers')]);
  await lena.see('heading', 'Drawing, lesson 1', await open(lena, 'creator'));

  const startAgain = await world.stopService();
  await startAgain();
  const lesson = await open(mei, 'student');
  await mei.see('heading', 'Drawing, lesson 1', lesson);
  await signOut(mei, 'Mei Rivers');
  await isClosed(mei);

  // The tutor's way in is not a student's.
  await mei.click('button', 'LOG IN');
  await signIn(mei, 'omar');
  await mei.click('button', 'AGREE');
  await isIn(mei, 'Omar Fields');
  await mei.click('button', 'OK', await open(mei, 'creator'));
  await isClosed(mei);
});
