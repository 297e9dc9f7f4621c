import { expect, test, vi } from 'vitest';
import type { Client } from './support/client';
import { openLesson } from './support/lesson';
import { enter, isIn, signIn, signOut } from './support/signIn';
import { World } from './support/world';

const world = new World();

const open = (client: Client, role: 'creator' | 'student') =>
  openLesson(client, role, world.service.control.classroom.nextLesson());

const isClosed = (client: Client) =>
  vi.waitFor(() => expect(client.browser.targets().filter((each) => each.url().includes('/classroomWindow'))).toEqual([]), 10_000);

test('the ready-made lesson is for its class, also after a restart of the service, and ends with the sign-out', async () => {
  const [lena, mei] = await Promise.all([world.start(), world.start()]);
  await Promise.all([enter(lena, 'lena'), enter(mei, 'mei')]);
  await Promise.all([isIn(lena, 'Lena Brook'), isIn(mei, 'Mei Rivers')]);
  const usage = () => world.service.control.received.list('usage').map(({ fields }) => (fields.data as { el: string }).el);
  const hasEntered = (times: number) => vi.waitFor(() => expect(usage().filter((event) => event === 'EnterLive')).toHaveLength(times));
  await lena.see('heading', 'Drawing, lesson 1', await open(lena, 'creator'));
  await hasEntered(1);

  const startAgain = await world.stopService();
  await startAgain();
  const lesson = await open(mei, 'student');
  await mei.see('heading', 'Drawing, lesson 1', lesson);
  await hasEntered(2);
  await signOut(mei, 'Mei Rivers');
  await isClosed(mei);
  await vi.waitFor(() => expect(usage()).toContain('OutLive'));

  // The tutor's way in is not a student's.
  await mei.click('button', 'LOG IN');
  await signIn(mei, 'omar');
  await mei.click('button', 'AGREE');
  await isIn(mei, 'Omar Fields');
  await mei.closeDialog(await open(mei, 'creator'));
  await isClosed(mei);
});
