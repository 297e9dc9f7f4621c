/*
 * Breaks one call of the client API after the sign-in page, expects the error and the offline
 * heading, then clears the fault and signs in again through RETRY.
 */
import { it } from 'vitest';
import { CLIENT_API_PATH } from '@/common/login/routeUrls';
import type { Fault } from '../service/control';
import { enter, isIn, signIn } from './support/signIn';
import { World } from './support/world';

const world = new World();

// The delay of 60 seconds is longer than the 25 that the test waits for the message, so the client
// has to give up by itself.
it.each<[title: string, fault: Fault]>([
  ['the server answers nonsense', { path: `/store${CLIENT_API_PATH}`, method: 'client.getToken', body: '<html>' }],
  ['the server never answers', { path: `/store${CLIENT_API_PATH}`, method: 'client.userinfo', delay: 60_000 }],
])('trouble after the sign-in page is told, and the retry works: %s', async (_title, fault) => {
  const client = await world.start();
  world.service.control.fault(fault);
  await enter(client, 'lena');
  await client.main.waitForSelector('text/Unable to obtain data.', { timeout: 25_000 });
  await client.click('button', 'OK');
  await client.see('heading', 'Network error. Check your network settings.');
  world.service.control.clearFaults();
  await client.click('button', 'RETRY');
  await signIn(client, 'lena');
  await isIn(client, 'Lena Brook');
});
