import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import type { Quality } from '@/platform/media/renderer/types';
import { type Guest, MediaRoom } from './support/mediaRoom';
import type { TestDevices } from './support/testDevices';
import { eventually } from './support/waiting';

const RED = { colour: [255, 0, 0], tone: 500 } satisfies TestDevices;
const BLUE = { colour: [0, 0, 255], tone: 1500 } satisfies TestDevices;
const GREEN = { colour: [0, 255, 0], tone: 1000 } satisfies TestDevices;

const room = new MediaRoom();
beforeAll(() => room.open());
afterEach(() => room.clear());
afterAll(() => room.close());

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
  await green.page.evaluate((uid) => media.mesh.hear(uid, false), blue.uid);
  expect(await heard(green)).toEqual([RED.tone]);

  await red.page.evaluate((uid) => media.mesh.remove(uid), blue.uid);
  await eventually(async () => expect(await heard(red)).toEqual([GREEN.tone]));
  expect(await events(red)).toContainEqual(['went', blue.uid]);
});

it('shows at once who switches off and on', async () => {
  const [red, blue] = (await meet(RED, BLUE)) as [Guest, Guest];
  await eventually(async () => expect([await seen(red, blue), await heard(red)]).toEqual([[BLUE.colour], [BLUE.tone]]));

  // Whatever else a peer says changes nothing.
  for (const wrong of ['?', 'null', '{"kind":"answer","round":1}', '{"kind":"offer","round":9,"sdp":"v=9"}', '{"kind":"candidate"}']) {
    for (const [guest, other] of [[red, blue], [blue, red]] as const)
      await guest.page.evaluate((uid, signal) => media.mesh.receive(uid, signal), other.uid, wrong);
  }

  await blue.page.evaluate(() => (media.camera.turnOff(), media.microphone.turnOff()));
  await eventually(async () => expect([await seen(red, blue), await heard(red)]).toEqual([[null], []]));
  expect(await events(red)).toContainEqual(['went', blue.uid]);

  await blue.page.evaluate(() => Promise.all([media.camera.turnOn(), media.microphone.turnOn()]));
  await eventually(async () => expect([await seen(red, blue), await heard(red)]).toEqual([[BLUE.colour], [BLUE.tone]]));
});

it('follows the newest word of a page that changes its mind without end, and few of the others', async () => {
  const [red, blue] = [await enter(RED), await enter(BLUE)];
  await blue.page.evaluate(() => {
    const { prototype } = RTCPeerConnection;
    const create = prototype.createDataChannel;
    prototype.createDataChannel = function (...options) {
      return Object.assign(window, { channel: create.apply(this, options) }).channel;
    };
  });
  for (const guest of [red, blue]) await room.join(guest);
  await eventually(async () => expect(await seen(red, blue)).toEqual([BLUE.colour]));
  await blue.page.evaluate(() => {
    const channel = Reflect.get(window, 'channel') as RTCDataChannel;
    for (let time = 0; time < 5000; time++) channel.send(JSON.stringify({ sends: [time % 2 === 0, false], wants: ['low', 'low'] }));
  });
  await eventually(async () => expect(await seen(red, blue)).toEqual([null]));
  expect((await events(red)).filter(([event]) => event === 'went').length).toBeLessThan(100);
});

it('shows a shared screen beside the camera', async () => {
  const [red, blue] = (await meet(RED, BLUE)) as [Guest, Guest];
  await eventually(async () => expect(await seen(red, blue)).toEqual([BLUE.colour]));
  await blue.page.evaluate(() => media.screen.share('lime'));
  const screen = { ...blue, uid: blue.shareUid };
  await eventually(async () => expect(await seen(red, blue, screen)).toEqual([BLUE.colour, GREEN.colour]));
  expect(await events(red)).toContainEqual(['size', blue.shareUid, 320, 180]);
});

it('sends each viewer a small picture, a large one, or none', async () => {
  const [red, blue, green] = (await meet(RED, BLUE, GREEN)) as [Guest, Guest, Guest];
  const want = (quality: Quality) => red.page.evaluate((uid, wanted) => media.mesh.want(uid, wanted), blue.uid, quality);
  const sizes = async (guest: Guest) => (await events(guest)).filter(([event, uid]) => event === 'size' && uid === blue.uid);
  const size = (width: number, height: number) => ['size', blue.uid, width, height];

  for (const guest of [red, green]) await eventually(async () => expect(await sizes(guest)).toEqual([size(320, 180)]));
  await want('high');
  await eventually(async () => expect((await sizes(red)).at(-1)).toEqual(size(640, 360)));
  expect(await sizes(green)).toEqual([size(320, 180)]);

  const large = { width: 1280, height: 720, frameRate: 15, bitrate: 1130 };
  await blue.page.evaluate((profile) => media.camera.setProfile(profile), large);
  await eventually(async () => expect((await sizes(red)).at(-1)).toEqual(size(1280, 720)));
  await eventually(async () => expect((await sizes(green)).at(-1)).toEqual(size(320, 180)));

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

it('leaves sound to those whose camera is missing or busy', async () => {
  const red = await room.enter({ tone: RED.tone });
  const blue = await room.enter(BLUE);
  await blue.page.evaluate(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = (wanted) => (wanted?.video ? Promise.reject(new DOMException('', 'NotReadableError')) : open(wanted));
  });
  const turnOn = ({ page }: Guest) => page.evaluate(() => Promise.all([media.camera.turnOn(), media.microphone.turnOn()]));
  expect([await turnOn(red), await turnOn(blue)]).toEqual([['missing', null], ['busy', null]]);
  const devices = () => red.page.evaluate(() => [media.devices.cameras, media.devices.microphones.map(({ name }) => name)]);
  // The browser lists the default one a second time.
  expect(await devices()).toEqual([[], ['Fake Audio Input 1', 'Fake Audio Input 2']]);
  await room.join(red);
  await room.join(blue);
  await eventually(async () => expect([await heard(red), await heard(blue)]).toEqual([[BLUE.tone], [RED.tone]]));
  expect(await seen(red, blue)).toEqual([null]);
});

it('holds one device open, or none, however fast people switch', async () => {
  const { page } = await room.enter(RED);
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    const tracks = ((window as unknown as { tracks: MediaStreamTrack[] }).tracks = []) as MediaStreamTrack[];
    mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted);
      tracks.push(...stream.getTracks());
      return stream;
    };
  });
  const open = () =>
    page.evaluate(() => {
      const { tracks } = window as unknown as { tracks: MediaStreamTrack[] };
      return [tracks.filter(({ readyState }) => readyState === 'live').length, media.camera.track?.readyState];
    });

  await page.evaluate(async () => {
    await media.devices.ready;
    const first = media.camera.turnOn();
    media.camera.turnOff();
    const second = media.camera.turnOn();
    const third = media.camera.choose(media.devices.cameras[0]!.id);
    await Promise.all([first, second, third]);
  });
  expect(await open()).toEqual([1, 'live']);

  // As when it is pulled out; there is still one.
  await page.evaluate(() => {
    const { track } = media.camera;
    track!.stop();
    track!.dispatchEvent(new Event('ended'));
  });
  await eventually(async () => expect(await open()).toEqual([1, 'live']));

  await page.evaluate(async () => {
    const opening = media.camera.choose(undefined);
    media.camera.turnOff();
    await opening;
  });
  expect(await open()).toEqual([0, null]);
});

it('shows nobody a room that can not be hidden', async () => {
  // Nothing but the page's own script is served here, so the effects can't load.
  const { page } = await enter(RED);
  const state = () => page.evaluate(() => [media.camera.isOn, Boolean(media.camera.track)]);
  expect(await page.evaluate(() => media.camera.setEffects({ background: { blur: 22 } }))).toBe(false);
  expect(await state()).toEqual([true, true]);

  await page.evaluate(() => media.camera.turnOff());
  await page.evaluate(() => media.camera.setEffects({ background: { blur: 22 } }));
  expect(await page.evaluate(() => media.camera.turnOn())).toBe('failed');
  expect(await state()).toEqual([false, false]);
});
