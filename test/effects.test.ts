import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Client } from './support/client';
import { newMeeting } from './support/meetingRoom';
import { pageScript } from './support/pageScript';
import { enter, isIn } from './support/signIn';
import { testBrowser, type TestDevices } from './support/testDevices';
import { World } from './support/world';

const world = new World();
let folder: string;
beforeAll(async () => void (folder = await mkdtemp(join(tmpdir(), 'orvane-effects-'))));
afterAll(() => rm(folder, { recursive: true }));

async function signedIn(account: string, name: string, devices: TestDevices): Promise<Client> {
  const client = await world.start(undefined, { env: { ORVANE_BROWSER: testBrowser(folder, devices) } });
  await enter(client, account);
  await isIn(client, name);
  return client;
}

/** Places of the person's picture, across and down, and their colours there: a face, and a star on a dark flag. */
const FACE = { at: [0.5, 0.5], colour: [240, 205, 175] };
const STAR = { at: [0.06, 0.28], colour: [195, 190, 160] };
/** The star's place on the flag out of focus, and on the third picture: a pale sky. */
const FLAG = [65, 55, 75];
const SKY = [213, 237, 241];

test('others see a person without the room, in the next meeting from the beginning', async () => {
  const [lena, omar] = await Promise.all([
    signedIn('lena', 'Lena Brook', { person: true, tone: 500 }),
    signedIn('omar', 'Omar Fields', { tone: 1500 }),
  ]);
  const open = await newMeeting(world.service.address, 'lena', 'omar');
  const his = await open(omar, 'omar');
  await his.evaluate(await pageScript('senses.ts', 'senses'));
  const seen = (...colours: number[][]) =>
    vi.waitFor(
      async () => {
        const places = [FACE.at, STAR.at];
        const shown = await his.evaluate((all) => all.map((at) => senses.colourIn(document.querySelector('video'), at as [number, number])), places);
        const distances = colours.map((colour, place) => Math.hypot(...colour.map((part, at) => part - (shown[place]?.[at] ?? 999))));
        expect(Math.max(...distances), JSON.stringify(shown)).toBeLessThan(60);
      },
      { timeout: 30_000, interval: 100 },
    );

  const hers = await open(lena, 'lena');
  await seen(FACE.colour, STAR.colour);
  await (await lena.see('button', 'More', hers)).hover();
  await lena.click('menuitem', 'BACKGROUND', hers);
  await lena.click('radio', 'Blur background', hers);
  await seen(FACE.colour, FLAG);
  await lena.click('radio', '3', hers);
  await seen(FACE.colour, SKY);
  await lena.closeDialog(hers);

  await lena.click('button', 'LEAVE', hers);
  await lena.click('button', 'OK', hers);
  await vi.waitFor(() => expect(hers.isClosed()).toBe(true), { timeout: 30_000 });
  await open(lena, 'lena');
  await seen(FACE.colour, SKY);
});
