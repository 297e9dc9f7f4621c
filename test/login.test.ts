/*
 * Drives the client through signing in, renewing its token, losing its session and meeting changed
 * terms, while the test alters accounts directly on the service. Waiting for a renewal is replaced
 * by `moveClock`, and a new nickname or a dialog then shows that the client has asked the service
 * again. Changes on the service come before the clock moves, because the renewal has to run into
 * them.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { testClient } from '../service/testing';
import type { Client } from './support/client';
import { clickOn } from './support/clickOn';
import { moveClock } from './support/fakeTime';
import { enter, isIn, signIn, signOut } from './support/signIn';
import { World } from './support/world';

/** The access token is renewed this often. */
const RENEWAL = 55 * 60 * 1000;

const world = new World();

/**
 * Reads the session from the state file in the client's data folder, so it tells what a restart
 * would find and not what the window shows.
 */
const storedSession = async ({ userData }: Client) =>
  JSON.parse(await readFile(join(userData, 'state.json'), 'utf8')).account['orvane-account-session'];

describe('signing in', () => {
  it('comes after the terms, for each new person, and lasts over a restart', async () => {
    const first = await world.start();
    await enter(first, 'lena');
    await isIn(first, 'Lena Brook');

    const second = await world.restart(first);
    await isIn(second, 'Lena Brook');
    await signOut(second, 'Lena Brook');
    expect(await storedSession(second)).toBe('');

    // In this client, which has been used before, omar signs in first and agrees afterwards.
    await second.click('button', 'LOG IN');
    await signIn(second, 'omar');
    await second.click('button', 'AGREE');
    await isIn(second, 'Omar Fields');
  });

  it('outlives its token, and is asked for once when the session has ended', async () => {
    const client = await world.start();
    await enter(client, 'mei');
    await isIn(client, 'Mei Rivers');
    const elsewhere = testClient(world.service.address, 'US');
    const { authorization } = await elsewhere.signIn('mei');
    // The name is changed through another sign-in, so the window can show it only after the client
    // has fetched the account again.
    await elsewhere.api('client.updateUserInfo', { authorization, nickName: 'Mei Lin' });
    world.service.control.accounts.ageTokens('mei');
    await moveClock(client.main, RENEWAL);
    await isIn(client, 'Mei Lin');

    world.service.control.accounts.revokeSessions('mei');
    await moveClock(client.main, RENEWAL);
    await client.see('dialog', 'Note');
    // The line above is content with one dialog; the count makes sure that the ended session
    // hasn't opened a second.
    expect(await client.main.$$('aria/[role="dialog"]')).toHaveLength(1);
    await client.click('button', 'OK');
    await client.click('button', 'LOG IN');
    await signIn(client, 'mei');
    await isIn(client, 'Mei Lin');
  });

  it('is asked for also when another note takes the place of the one that says so', async () => {
    const client = await world.start();
    await enter(client, 'mei');
    await isIn(client, 'Mei Rivers');
    await client.see('heading', 'Messages');
    await client.click('button', 'More pages');
    await client.click('button', 'Settings');
    // Holds the answer back for 60 seconds, so the update check is still pending when the session
    // ends and its failure can then replace the note.
    world.service.control.fault({ path: '/store/Orvane_PC/release', delay: 60_000 });
    await client.click('button', 'Check for updates');
    world.service.control.accounts.revokeSessions('mei');
    await moveClock(client.main, RENEWAL);
    await client.see('dialog', 'Note');
    // The check fails now.
    const startService = await world.stopService();
    await clickOn(client.main, '.update_result .el-button');
    await client.see('button', 'LOG IN');
    await startService();
  });
});

it('asks a signed-in person to agree again when the terms have changed', async () => {
  const first = await world.start();
  await enter(first, 'lena');
  await isIn(first, 'Lena Brook');
  world.service.control.clientApi.renewAgreement(280);

  const second = await world.restart(first);
  await second.see('dialog', 'User Agreement update');
  await second.click('button', 'AGREE');
  const third = await world.restart(second);
  await isIn(third, 'Lena Brook');
  // `$` looks just once and also gives null while a page is still loading, so this check has to
  // come after `isIn`.
  expect(await third.main.$('aria/User Agreement update[role="dialog"]')).toBeNull();
});

it("signs in with the machine's own account where there is one", async () => {
  await testClient(world.service.address, 'US').create('nora', 'Nora Hill', 'a good password');
  const client = await world.start(undefined, { env: { ORVANE_DEVICE_ACCOUNT: 'nora:a good password' } });
  // No sign-in form is filled in here: name and password come from the variable above, joined by a
  // colon.
  await client.click('button', 'LOG IN');
  await client.click('button', 'AGREE');
  await isIn(client, 'Nora Hill');
  await signOut(client, 'Nora Hill');
});
