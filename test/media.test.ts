import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import type { Quality } from '@/platform/media/renderer/types';
import { type Guest, MediaRoom } from './support/mediaRoom';
import type { TestDevices } from './support/testDevices';

const RED: TestDevices = { colour: [255, 0, 0], tone: 500 };
const BLUE: TestDevices = { colour: [0, 0, 255], tone: 1500 };
const GREEN: TestDevices = { colour: [0, 255, 0], tone: 1000 };

const room = new MediaRoom();
beforeAll(() => room.open());
afterEach(() => room.clear());
afterAll(() => room.close());

const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 100 });

/** Comes with everything on. */
async function enter(devices: TestDevices): Promise<Guest> {
  const guest = await room.enter(devices);
  await guest.page.evaluate(() => Promise.all([media.camera.turnOn(), media.microphone.turnOn()]));
  return guest;
}

async function meet(...people: TestDevices[]): Promise<Guest[]> {
  const guests = await Promise.all(people.map(enter));
  for (const guest of guests) await room.join(guest);
  return guests;
}

/** The colours that the guest sees of the others. */
const seen = ({ page }: Guest, ...others: Guest[]) =>
  page.evaluate((uids) => uids.map((uid) => media.colourOf(uid)), others.map(({ uid }) => uid));

/** The tones that the guest hears. */
const heard = async ({ page }: Guest) => (await page.evaluate(() => media.tones())).map((tone) => 100 * Math.round(tone / 100));

const events = ({ page }: Guest) => page.evaluate(() => media.events);

it('lets people see and hear each other, each the right one', async () => {
  const [red, blue, green] = (await meet(RED, BLUE, GREEN)) as [Guest, Guest, Guest];
  await eventually(async () => expect(await seen(red, blue, green)).toEqual([BLUE.colour, GREEN.colour]));
  await eventually(async () => expect(await seen(blue, red, green)).toEqual([RED.colour, GREEN.colour]));
  await eventually(async () => expect(await seen(green, red, blue)).toEqual([RED.colour, BLUE.colour]));
  await eventually(async () => expect((await heard(red)).sort()).toEqual([GREEN.tone, BLUE.tone]));
  await eventually(async () => expect((await heard(green)).sort()).toEqual([BLUE.tone, RED.tone]));

  await red.page.evaluate((uid) => media.mesh.remove(uid), blue.uid);
  await eventually(async () => expect(await heard(red)).toEqual([GREEN.tone]));
  expect(await events(red)).toContainEqual(['went', blue.uid]);
});

it('shows at once who switches off and on', async () => {
  const [red, blue] = (await meet(RED, BLUE)) as [Guest, Guest];
  await eventually(async () => expect([await seen(red, blue), await heard(red)]).toEqual([[BLUE.colour], [BLUE.tone]]));

  await blue.page.evaluate(() => (media.camera.turnOff(), media.microphone.turnOff()));
  await eventually(async () => expect([await seen(red, blue), await heard(red)]).toEqual([[null], []]));
  expect(await events(red)).toContainEqual(['went', blue.uid]);

  await blue.page.evaluate(() => Promise.all([media.camera.turnOn(), media.microphone.turnOn()]));
  await eventually(async () => expect([await seen(red, blue), await heard(red)]).toEqual([[BLUE.colour], [BLUE.tone]]));
});

it('sends each viewer a small picture, a large one, or none', async () => {
  const [red, blue, green] = (await meet(RED, BLUE, GREEN)) as [Guest, Guest, Guest];
  const want = (quality: Quality) => red.page.evaluate((uid, wanted) => media.mesh.want(uid, wanted), blue.uid, quality);
  const sizes = async (guest: Guest) => (await events(guest)).filter(([event, uid]) => event === 'size' && uid === blue.uid);
  const size = (width: number, height: number) => ['size', blue.uid, width, height];

  await eventually(async () => expect(await sizes(red)).toEqual([size(320, 180)]));
  await want('high');
  await eventually(async () => expect((await sizes(red)).at(-1)).toEqual(size(640, 360)));
  expect(await sizes(green)).toEqual([size(320, 180)]);

  const received = () => red.page.evaluate((uid) => media.picturesOf(uid), blue.uid);
  await want('none');
  await eventually(async () => {
    const before = await received();
    await new Promise((resolve) => setTimeout(resolve, 500));
    expect(await received()).toBe(before);
  });
  const before = await received();
  await want('low');
  await eventually(async () => expect(await received()).toBeGreaterThan(before));
});

it('goes on while the line is cut, and connects afterwards who came meanwhile', async () => {
  const [red, blue] = (await meet(RED, BLUE)) as [Guest, Guest];
  await eventually(async () => expect(await seen(red, blue)).toEqual([BLUE.colour]));
  room.isCut = true;
  await blue.page.evaluate(() => media.camera.turnOff());
  await eventually(async () => expect(await seen(red, blue)).toEqual([null]));
  const green = await enter(GREEN);
  await room.join(green);
  await blue.page.evaluate(() => media.camera.turnOn());
  await eventually(async () => expect(await seen(red, blue)).toEqual([BLUE.colour]));
  expect(await seen(red, green)).toEqual([null]);

  room.isCut = false;
  // The one who waits for the other's call asks for it.
  await green.page.evaluate(() => media.mesh.resume());
  await eventually(async () => expect(await seen(red, green)).toEqual([GREEN.colour]));
  expect(await events(red)).not.toContainEqual(['lost', blue.uid]);
});

it('tells when nothing comes any more, and is back by itself', async () => {
  const [red, blue] = (await meet(RED, BLUE)) as [Guest, Guest];
  await eventually(async () => expect(await seen(red, blue)).toEqual([BLUE.colour]));
  room.freeze(blue, true);
  await eventually(async () => expect(await events(red)).toContainEqual(['lost', blue.uid]));
  room.freeze(blue, false);
  await eventually(async () => expect((await events(red)).at(-1)).toEqual(['connected', blue.uid]));
  await eventually(async () => expect(await heard(red)).toEqual([BLUE.tone]));
});
