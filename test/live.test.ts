/*
 * Runs one long scenario in which a tutor's page sends picture and sound, and two students' pages
 * report the colour, width and tone that reach them. `enter` starts a client, loads the page
 * script and opens the live connection; `sees` and `hears` read measurements from that page and
 * compare them rounded. The steps share one world and one room, and later ones build on the state
 * that earlier ones leave, so their order matters.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { testClient } from '../service/testing';
import type { Client } from './support/client';
import { runtimeOf } from './support/messages';
import { pageScript } from './support/pageScript';
import { testBrowser, type TestDevices } from './support/testDevices';
import { eventually } from './support/waiting';
import { World } from './support/world';

declare global {
  /** What `livePage.ts` offers in its pages. */
  const live: typeof import('./support/livePage');
}

const RED: TestDevices = { colour: [255, 0, 0], tone: 500 };
/**
 * Both students use these, so a student's page that measured its own camera or microphone would
 * fail the checks for red and for 500.
 */
const OTHERS: TestDevices = { colour: [0, 0, 255], tone: 1500 };

const world = new World();
let folder: string;
let script: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvane-live-'));
  script = await pageScript('livePage.ts', 'live');
});
afterAll(() => rm(folder, { recursive: true }));

async function enter(name: string, devices: TestDevices, roomId: string): Promise<Client> {
  const client = await world.start(undefined, { env: { ORVANE_BROWSER: testBrowser(folder, devices) } });
  const { addresses, signIn } = testClient(world.service.address);
  const { accessToken } = await signIn(name);
  await client.main.evaluate(script);
  // The callback runs in the page and can't reach variables of this test, so what it needs goes in
  // as arguments. `live` exists there only once the script above has run.
  await client.main.evaluate(
    (line, ...room) => live.open(line, ...room),
    await runtimeOf(client.main),
    addresses.liveUrl,
    accessToken,
    roomId,
  );
  return client;
}

/**
 * Each channel is rounded to the nearest 50, so small shifts of colour don't matter: 255 / 50 is
 * 5.1, rounds to 5 and gives 250, which is why red is expected as [250, 0, 0]. A grey of 150
 * covers channels from 125 up to just below 175.
 */
const sees = async ({ main }: Client, colour: number[] | undefined) =>
  expect((await main.evaluate(() => live.seen())).colour?.map((part) => 50 * Math.round(part / 50))).toEqual(colour);
const hears = async ({ main }: Client, tone: number) =>
  expect(100 * Math.round((await main.evaluate(() => live.heard())) / 100)).toBe(tone);

test('students see and hear their tutor, through breaks and restarts of service and client', async () => {
  const { signIn } = testClient(world.service.address);
  for (const name of ['lena', 'omar', 'mei']) await signIn(name);
  // Renamed to `control`, since a local `live` would hide the page's global of that name from the
  // type checker in the callbacks below.
  const { classroom, live: control } = world.service.control;
  classroom.setTutor('lena');
  const { roomId } = classroom.addLesson(classroom.addCourse('lena', ['omar', 'mei']).id, { startTime: Date.now() });
  const [lena, omar, mei] = await Promise.all([enter('lena', RED, roomId), enter('omar', OTHERS, roomId), enter('mei', OTHERS, roomId)]);
  // One student joins before the tutor and the other after her, so both orders are covered.
  expect(await omar.main.evaluate(() => live.attend())).toBe(0);
  expect(await lena.main.evaluate(() => live.teach())).toBe(0);
  expect(await mei.main.evaluate(() => live.attend())).toBe(0);

  expect(await lena.main.evaluate(() => live.turnCamera(1))).toBe(0);
  const placeholder = `${testClient(world.service.address).addresses.mainSite}/static/img/muteVideo_132.png`;
  expect(await lena.main.evaluate((picture) => live.goOnAir(picture), placeholder)).toBe(0);
  for (const student of [omar, mei]) {
    expect(await student.main.evaluate(() => live.watch())).toBe(true);
    await eventually(() => sees(student, [250, 0, 0]));
  }
  expect(await lena.main.evaluate(() => live.turnMicrophone(1))).toBe(0);
  for (const student of [omar, mei]) await eventually(() => hears(student, RED.tone));
  for (const width of [396, 300, 264, 300]) {
    await lena.main.evaluate((...layout) => live.goOnAir(...layout), placeholder, width);
    await eventually(async () => expect((await omar.main.evaluate(() => live.seen())).width).toBe(width));
  }

  control.breakStreams(3000);
  await lena.main.evaluate(() => live.turnCamera(0));
  for (const student of [omar, mei]) await eventually(() => sees(student, [150, 150, 150]));
  const startService = await world.stopService();
  await startService();
  for (const { main } of [lena, omar, mei])
    await eventually(async () => expect(await main.evaluate(() => live.events)).toContain('onWebsocketReconnected'));
  await lena.main.evaluate(() => live.turnCamera(1));
  // The microphone hasn't been touched since it was first turned on, so the tone shows that the
  // sound has come back by itself.
  for (const student of [omar, mei]) {
    await eventually(() => sees(student, [250, 0, 0]));
    await eventually(() => hears(student, RED.tone));
  }

  // She comes back without a camera, and the students' players go on.
  await lena.kill();
  // The new client loads the script and enters the same room again, but `turnCamera` isn't called,
  // hence the grey that the students must see.
  const again = await enter('lena', RED, roomId);
  expect(await again.main.evaluate(() => live.teach())).toBe(0);
  expect(await again.main.evaluate((picture) => live.goOnAir(picture), placeholder)).toBe(0);
  for (const student of [omar, mei]) await eventually(() => sees(student, [150, 150, 150]));

  expect(await again.main.evaluate(() => live.pause())).toBe(0);
  expect(await again.main.evaluate(() => live.end())).toBe(0);
  // These must be the last two events and in this order; another event after them would keep the
  // check from passing.
  for (const { main } of [omar, mei])
    await eventually(async () => expect((await main.evaluate(() => live.events)).slice(-2)).toEqual(['onPauseLiveNotify', 'onEndLiveNotify']));
});
