/*
 * Checks how the client recovers when the network or the sign-in page fails at the start. After a
 * lost network it has to go on without a press of RETRY, while a missing page needs that press.
 */
import { it } from 'vitest';
import { enter, isIn, signIn } from './support/signIn';
import { World } from './support/world';

const world = new World();
const OFFLINE = 'Network error. Check your network settings.';

it('opens the sign-in page by itself when the network returns', async () => {
  const client = await world.start();
  await client.click('button', 'LOG IN');
  // Set between the two clicks, so the client starts normally and loses the network just before it
  // needs the sign-in page.
  world.service.control.fault({ path: '/', refuse: true });
  await client.click('button', 'AGREE');
  await client.see('heading', OFFLINE);
  world.service.control.clearFaults();
  await signIn(client, 'lena');
  await isIn(client, 'Lena Brook');
});

it('goes on with the stored session when the network returns, whether the person has read of the trouble or not', async () => {
  let client = await world.start();
  await enter(client, 'lena');
  await isIn(client, 'Lena Brook');
  // `client` is replaced in each round, so the second round starts from the data of the first and
  // needs the session to have outlasted both restarts.
  for (const reads of [false, true]) {
    await client.stop();
    const startService = await world.stopService();
    client = await world.start(client);
    await client.see('button', 'OK');
    if (reads) {
      await client.click('button', 'OK');
      await client.see('heading', OFFLINE);
    }
    await startService();
    await isIn(client, 'Lena Brook');
    await client.main.waitForSelector('.el-overlay', { hidden: true });
  }
});

it('offers a retry when the sign-in page is missing', async () => {
  const client = await world.start();
  await client.click('button', 'LOG IN');
  world.service.control.fault({ path: '/account', status: 404 });
  await client.click('button', 'AGREE');
  await client.see('heading', OFFLINE);
  world.service.control.clearFaults();
  await client.click('button', 'RETRY');
  await signIn(client, 'lena');
  await isIn(client, 'Lena Brook');
});
