import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { testClient } from '../service/testing';
import type { Client } from './support/client';
import { MeetingPerson } from './support/meetingPerson';
import { runtimeOf } from './support/messages';
import { pageScript } from './support/pageScript';
import { testBrowser, type TestDevices } from './support/testDevices';
import { eventually } from './support/waiting';
import { World } from './support/world';

declare global {
  /** What `meetingPage.ts` offers in its pages. */
  const meeting: typeof import('./support/meetingPage');
}

const RED: TestDevices = { colour: [255, 0, 0], tone: 500 };
const BLUE: TestDevices = { colour: [0, 0, 255], tone: 1500 };

const world = new World();
let folder: string;
let script: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvane-meeting-'));
  script = await pageScript('meetingPage.ts', 'meeting');
});
afterAll(() => rm(folder, { recursive: true }));

async function enter(name: string, devices: TestDevices): Promise<Client> {
  const client = await world.start(undefined, { env: { ORVANE_BROWSER: testBrowser(folder, devices) } });
  const { addresses, signIn } = testClient(world.service.address);
  const { userId, accessToken } = await signIn(name);
  await client.main.evaluate(script);
  await client.main.evaluate(
    (line, ...person) => meeting.connect(line, ...person),
    await runtimeOf(client.main),
    addresses.conferenceUrl,
    userId,
    accessToken,
  );
  return client;
}

const others = ({ main }: Client) => main.evaluate(() => meeting.others());
const heard = async ({ main }: Client) => (await main.evaluate(() => meeting.tones())).map((tone) => 100 * Math.round(tone / 100));

/** Lena's meeting, in which Omar is too. */
async function meet() {
  const [lena, omar] = await Promise.all([enter('lena', RED), enter('omar', BLUE)]);
  const { signIn } = testClient(world.service.address);
  const host = new MeetingPerson(world.service.address, await signIn('lena'));
  const { conferenceId, conferenceSettings } = await host.create({ invited: [(await signIn('omar')).userId] });
  const join = ({ main }: Client, code: string) => main.evaluate((...room) => meeting.join(...room), conferenceId, code);
  expect(await join(lena, conferenceSettings.chairmanCode!)).toMatchObject({ code: 0 });
  expect(await join(omar, conferenceSettings.participantCode)).toMatchObject({ code: 0 });
  await eventually(async () => expect([await heard(lena), await heard(omar)]).toEqual([[BLUE.tone], [RED.tone]]));
  return { lena, omar, comeBack: (client: Client) => join(client, conferenceSettings.participantCode) };
}

test('two clients see and hear each other, also while the service is away, and a killed one comes back', async () => {
  const { lena, omar, comeBack } = await meet();
  const seesOmar = async () =>
    expect(await others(lena)).toEqual([{ nickname: 'Omar Fields', camera: 1, colour: BLUE.colour }]);
  await eventually(seesOmar);
  await eventually(async () => expect(await others(omar)).toEqual([{ nickname: 'Lena Brook', camera: 1, colour: RED.colour }]));

  const startService = await world.stopService();
  await omar.main.evaluate(() => meeting.turnCamera(false));
  await eventually(async () => expect((await others(lena))[0]!.colour).toBeFalsy());
  expect(await heard(lena)).toEqual([BLUE.tone]);
  await omar.main.evaluate(() => meeting.turnCamera(true));
  await eventually(seesOmar);
  await startService();
  for (const { main } of [lena, omar])
    await eventually(async () => expect(await main.evaluate(() => meeting.events)).toEqual(['onWsReconnected']));
  await seesOmar();

  await omar.kill();
  const again = await enter('omar', BLUE);
  expect(await comeBack(again)).toMatchObject({ code: 0 });
  await eventually(seesOmar);
  expect(await lena.main.evaluate(() => meeting.leave(true))).toMatchObject({ code: 0 });
  await eventually(async () => expect(await again.main.evaluate(() => meeting.events)).toEqual(['onLeaveConf']));
});

test('whom the host has muted is not heard, though their client sends on, and whoever is heard is named', async () => {
  // Here nothing switches the microphone off when the host asks for it.
  const { lena } = await meet();
  const muteAll = (allowed: boolean) => lena.main.evaluate((may) => meeting.muteAll(may), allowed);
  const speakers = () => lena.main.evaluate(() => meeting.speakers.toSorted());
  await muteAll(false);
  await eventually(async () => expect([await heard(lena), await speakers()]).toEqual([[], ['Lena Brook']]));
  await muteAll(true);
  await eventually(async () => expect([await heard(lena), await speakers()]).toEqual([[BLUE.tone], ['Lena Brook', 'Omar Fields']]));
});
