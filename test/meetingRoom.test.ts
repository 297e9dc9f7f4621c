import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CONFERENCE_EVENTS } from '@/conference/common/messages';
import { testClient } from '../service/testing';
import type { Client } from './support/client';
import { MeetingPerson } from './support/meetingPerson';
import { newMeeting, ROOM, type OpenRoom } from './support/meetingRoom';
import { raise } from './support/messages';
import { pageScript } from './support/pageScript';
import { clickOn } from './support/clickOn';
import { pressClose } from './support/pressClose';
import { enter, isIn } from './support/signIn';
import { testBrowser, type TestDevices } from './support/testDevices';
import { eventually } from './support/waiting';
import { World } from './support/world';

const world = new World();
let folder: string;
let script: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvane-devices-'));
  script = await pageScript('senses.ts', 'senses');
});
afterAll(() => rm(folder, { recursive: true }));

const LENA = 'Lena Brook';
const OMAR = 'Omar Fields';
const MEI = 'Mei Rivers';
const RED: TestDevices = { colour: [255, 0, 0], tone: 500 };
const BLUE: TestDevices = { colour: [0, 0, 255], tone: 1500 };
const GREEN: TestDevices = { colour: [0, 255, 0], tone: 2500 };

const withDevices = (devices: TestDevices) => ({ env: { ORVANE_BROWSER: testBrowser(folder, devices) } });

async function signedIn(account: string, name: string, devices: TestDevices): Promise<Client> {
  const client = await world.start(undefined, withDevices(devices));
  await enter(client, account);
  await isIn(client, name);
  return client;
}

/** Who is shown, large or small, and in which colour: none for those whose picture doesn't come. */
const pictures = (page: Page) =>
  page.$$eval('.conf-main-video, .conf-tile', (places) => {
    const shown = new Map<string, number[] | null>();
    for (const place of places) {
      const name = place.querySelector('bdi')?.textContent;
      const video = place.querySelector('video');
      // Whoever is seen large has a tile without a picture.
      if (name) shown.set(name, (video && senses.colourIn(video)) || shown.get(name) || null);
    }
    return Object.fromEntries(shown);
  });

/** Whose microphone is off. */
const muted = (page: Page) =>
  page.$$eval('.participant-row:has([href$="ic_mic_off"]) bdi', (names) => names.map(({ textContent }) => textContent));

/** Who speaks, by the line above the list. */
const speakers = (page: Page) => page.$$eval('.speakers-line bdi', (names) => names.map(({ textContent }) => textContent));

/** The tones that play, in hertz. */
const heard = async (page: Page) => (await page.evaluate(() => senses.tones())).map((tone) => 100 * Math.round(tone / 100));

/** The meeting's window has gone. */
const closed = ({ browser }: Client) =>
  eventually(() => expect(browser.targets().filter((each) => each.url().includes(ROOM))).toEqual([]));

/** Lena's meeting, in which Omar is too. */
async function meet() {
  const [lena, omar] = await Promise.all([signedIn('lena', LENA, RED), signedIn('omar', OMAR, BLUE)]);
  const enterMeeting = await newMeeting(world.service.address, 'lena', 'omar');
  const open: OpenRoom = async (...person) => {
    const page = await enterMeeting(...person);
    await page.evaluate(script);
    return page;
  };
  const hers = await open(lena, 'lena');
  await eventually(async () => expect(await pictures(hers)).toEqual({ [LENA]: RED.colour }));
  const his = await open(omar, 'omar');
  await hers.waitForSelector(`[role=status] ::-p-text(${OMAR} joined the meeting.)`);
  const all = { [LENA]: RED.colour, [OMAR]: BLUE.colour };
  await eventually(async () => expect([await pictures(hers), await pictures(his)]).toEqual([all, all]));
  return { lena, omar, hers, his, open };
}

test('people see and hear each other, by name, and at once who switches off', async () => {
  const { lena, omar, hers, his } = await meet();
  await eventually(async () => expect(await heard(hers)).toEqual([BLUE.tone]));
  await lena.click('button', 'Turn off camera', hers);
  await eventually(async () => expect(await pictures(his)).toEqual({ [LENA]: null, [OMAR]: BLUE.colour }));
  // By keyboard the same button switches back.
  await (await omar.see('button', 'Mute', his)).press('Space');
  await omar.see('button', 'Unmute', his);
  await his.keyboard.press('Space');
  await omar.click('button', 'Mute', his);
  await omar.see('button', 'Unmute', his);
  await eventually(async () => expect(await muted(hers)).toEqual([OMAR]));

  await omar.click('button', `${OMAR} (Me)`, his);
  await (await omar.see('textbox', 'Change nickname', his)).press('Escape');
  // By keyboard, too, the name can be written at once.
  await (await his.waitForSelector('.participant-more button'))!.press('Enter');
  await his.waitForSelector('[role=menuitem]:focus');
  await his.keyboard.press('Enter');
  await omar.see('textbox', 'Change nickname', his);
  await his.keyboard.type('Dr. Fields');
  await his.keyboard.press('Enter');
  await eventually(async () => expect(await pictures(hers)).toHaveProperty('Dr. Fields'));
});

test('an invited friend reads of the meeting in the chat, finds it among the meetings, and joins', async () => {
  const [lena, omar] = await Promise.all([signedIn('lena', LENA, RED), signedIn('omar', OMAR, { tone: BLUE.tone })]);
  await lena.click('button', 'Meetings');
  await lena.click('button', 'Start meeting');
  await (await lena.see('textbox', 'Topic')).type('Tea');
  await lena.click('button', 'START');
  const hers = await lena.window(ROOM);
  await lena.click('button', 'INVITE PARTICIPANTS', hers);
  await lena.click('checkbox', OMAR, hers);
  await lena.click('button', 'OK', hers);
  await hers.waitForSelector('text/Invitation sent.');
  await hers.evaluate(script);

  await omar.main.waitForSelector(`text/${LENA} invited`);
  await omar.click('button', 'Meetings');
  await omar.click('button', 'JOIN');
  await clickOn(omar.main, '[role="dialog"] ::-p-text(JOIN)');
  // He has no camera, and takes part by sound.
  await eventually(async () => expect(await pictures(hers)).toEqual({ [LENA]: null, [OMAR]: null }));
  await eventually(async () => expect(await heard(hers)).toEqual([BLUE.tone]));
});

test('while the service is away nobody misses anything, and when it stays away the meeting is over', async () => {
  const { lena, omar, hers, his, open } = await meet();
  const restart = await world.stopService();
  await omar.click('button', 'Turn off camera', his);
  await eventually(async () => expect(await pictures(hers)).toEqual({ [LENA]: RED.colour, [OMAR]: null }));
  await omar.click('button', 'Turn on camera', his);
  const all = { [LENA]: RED.colour, [OMAR]: BLUE.colour };
  await eventually(async () => expect(await pictures(hers)).toEqual(all));
  await omar.click('button', 'Mute', his);
  await restart();
  await eventually(async () => expect(await muted(hers)).toEqual([OMAR]));
  expect([await pictures(hers), await pictures(his)]).toEqual([all, all]);

  const restartAgain = await world.stopService();
  await hers.waitForSelector('text/Network error. Check your network settings.', { timeout: 60_000 });
  await Promise.all([closed(lena), closed(omar)]);
  await restartAgain();
  const next = await open(lena, 'lena');
  await eventually(async () => expect(await pictures(next)).toMatchObject({ [LENA]: RED.colour }));
});

test('somebody whose client was killed is back once, and the host ends the meeting for all', async () => {
  const { lena, omar, hers, open } = await meet();
  await omar.kill();
  const again = await world.start(omar, withDevices(BLUE));
  await isIn(again, OMAR);
  const his = await open(again, 'omar');
  const all = { [LENA]: RED.colour, [OMAR]: BLUE.colour };
  await eventually(async () => expect([await pictures(hers), await pictures(his)]).toEqual([all, all]));
  expect(await hers.$$eval('.participant-row', (rows) => rows.length)).toBe(2);

  await lena.click('button', 'Close', hers);
  await clickOn(hers, 'text/End the meeting too');
  await lena.click('button', 'OK', hers);
  await his.waitForSelector('text/The meeting has ended.');
  await Promise.all([closed(lena), closed(again)]);
});

test('a locked screen shows nobody', async () => {
  const { hers, his } = await meet();
  await raise(his, CONFERENCE_EVENTS.SCREEN_LOCKED, true);
  await eventually(async () => expect(await pictures(hers)).toEqual({ [LENA]: RED.colour, [OMAR]: null }));
  await raise(his, CONFERENCE_EVENTS.SCREEN_LOCKED, false);
  await eventually(async () => expect(await pictures(hers)).toEqual({ [LENA]: RED.colour, [OMAR]: BLUE.colour }));
});

/** The names on the tiles of the strip, and who is large. */
const strip = (page: Page) => page.$$eval('.conf-tile bdi', (names) => names.map(({ textContent }) => textContent));
const large = (page: Page) => page.$eval('.conf-main-video bdi', ({ textContent }) => textContent);

test('one is seen large and the others in a strip, until somebody else comes to the front or fills the window', async () => {
  const { omar, hers, his } = await meet();
  expect([await strip(hers), await large(hers)]).toEqual([[LENA], OMAR]);
  expect([await strip(his), await large(his)]).toEqual([[OMAR], LENA]);

  await (await his.waitForSelector('.conf-tile'))!.click({ count: 2 });
  expect([await strip(his), await large(his)]).toEqual([[LENA], OMAR]);
  await eventually(async () => expect(await pictures(his)).toEqual({ [LENA]: RED.colour, [OMAR]: BLUE.colour }));

  const surroundings = () => his.$$eval('.conf-tile, .conf-participants, .conf-navigator', (all) => all.filter((each) => each.checkVisibility()).length);
  await (await his.waitForSelector('.conf-tile .person-name'))!.click({ count: 2 });
  expect(await large(his)).toEqual(OMAR);
  await (await his.waitForSelector('.conf-main-video .person-name'))!.click({ count: 2 });
  await eventually(async () => expect(await surroundings()).toBe(0));
  const size = await his.$eval('.conf-main-video', ({ clientWidth, clientHeight }) => [clientWidth, clientHeight]);
  expect(size).toEqual(await his.evaluate(() => [innerWidth, innerHeight]));
  await his.keyboard.press('Escape');
  await eventually(async () => expect(await surroundings()).toBe(3));
  await omar.see('button', 'Turn off camera', his);
});

test('a strip turns its pages, and an emptied one gives way to the one before', async () => {
  const lena = await signedIn('lena', LENA, RED);
  const { address } = world.service;
  const open = await newMeeting(address, 'lena', 'omar', 'mei');
  const page = await open(lena, 'lena');
  // With the panel beside it, the strip has 820 pixels.
  await page.setViewport({ width: 1164, height: 675 });
  const guests: MeetingPerson[] = [];
  for (const [account, deviceId] of [['omar', 'pc'], ['mei', 'pc'], ['omar', 'pad'], ['mei', 'pad'], ['omar', 'tv']] as const) {
    const guest = new MeetingPerson(address, await testClient(address).signIn(account), { deviceId });
    await guest.join(open.meeting);
    guests.push(guest);
  }
  const [omar, mei] = [OMAR, MEI];
  await eventually(async () => expect(await strip(page)).toEqual([LENA, omar, omar, omar]));
  await lena.click('button', 'Go to next page', page);
  await eventually(async () => expect(await strip(page)).toEqual([mei, mei]));
  for (const at of [1, 3]) guests[at]!.conference.leaveConference(false, () => undefined);
  await eventually(async () => expect(await strip(page)).toEqual([LENA, omar, omar, omar]));
  expect(await page.$('aria/Go to next page')).toBeNull();
});

test('people see who speaks and how well pictures travel, which only do while the window is in sight', async () => {
  const { lena, omar, hers, his } = await meet();
  await omar.click('button', 'Mute', his);
  await eventually(async () => expect(await speakers(his)).toEqual([LENA]));

  const received = () =>
    hers.$$eval('.net-quality:last-of-type tbody tr:last-child > *', (cells) => cells.map(({ textContent }) => textContent).join('|'));
  await lena.click('button', 'Network status', hers);
  await eventually(async () => expect(await received()).toMatch(/^Receive 1\|\d+\|640 \* 360\|15\|0\|\d+$/));
  await (await omar.see('button', 'More', his)).hover();
  await omar.click('menuitem', 'VIDEO RESOLUTION', his);
  await omar.click('radio', '720P HD', his);
  await eventually(async () => expect(await received()).toMatch(/^Receive 1\|\d+\|1280 \* 720\|/));

  await raise(hers, CONFERENCE_EVENTS.STOP_VIDEO);
  await eventually(async () => expect(await received()).toBe('Receive|0|0 * 0|0|0|0'));
  await raise(hers, CONFERENCE_EVENTS.FOCUSED);
  await eventually(async () => expect(await received()).toMatch(/^Receive 1\|\d+\|1280 \* 720\|/));
});

/** It only shows for a moment. */
const reads = (page: Page, text: string, cause: Promise<void>) => Promise.all([page.waitForSelector(`text/${text}`), cause]);

test('the host mutes all and gives the word, makes somebody else host, who shows, removes and locks out', async () => {
  const [lena, omar, mei] = await Promise.all([signedIn('lena', LENA, RED), signedIn('omar', OMAR, BLUE), signedIn('mei', MEI, GREEN)]);
  const enterMeeting = await newMeeting(world.service.address, 'lena', 'omar', 'mei');
  const hers = await enterMeeting(lena, 'lena');
  await hers.evaluate(script);
  // Whoever is alone sees that the microphone works.
  await eventually(async () => expect(await speakers(hers)).toEqual([LENA]));
  const [his, meis] = await Promise.all([enterMeeting(omar, 'omar'), enterMeeting(mei, 'mei')]);
  /** Presses a button in somebody's row of the list. */
  const press = async (page: Page, name: string, button: string) => {
    const row = `::-p-xpath(//li[.//bdi[.="${name}"]])`;
    await (await page.waitForSelector(row))!.hover();
    await clickOn(page, `${row} >>> button[title="${button}"]`);
  };
  const choose = async (client: Client, page: Page, name: string, item: string) => {
    await press(page, name, 'More');
    await client.click('menuitem', item, page);
  };
  await eventually(async () => expect((await heard(hers)).toSorted()).toEqual([BLUE.tone, GREEN.tone]));

  await clickOn(hers, '.conf-participants footer ::-p-text(MORE)');
  await lena.click('menuitem', 'MUTE ALL', hers);
  await (await hers.waitForSelector('aria/Allow participants to unmute themselves[role="checkbox"]'))!.press('Space');
  await reads(his, 'All participants have been muted.', lena.click('button', 'OK', hers));
  await eventually(async () => expect((await muted(hers)).toSorted()).toEqual([MEI, OMAR]));
  // The list remembers what was chosen while it is away.
  await lena.click('button', 'Hide participant list', hers);
  await lena.click('button', 'Show participant list', hers);
  await clickOn(hers, '.conf-participants footer ::-p-text(MORE)');
  await lena.click('menuitem', 'MUTE ALL', hers);
  const mayUnmute = (await hers.waitForSelector('aria/Allow participants to unmute themselves[role="checkbox"]'))!;
  expect(await mayUnmute.evaluate((box) => (box as HTMLInputElement).checked)).toBe(false);
  await lena.click('button', 'CANCEL', hers);
  await reads(his, 'You need to raise your hand first.', omar.click('button', 'Unmute', his));
  await (await omar.see('button', 'More', his)).hover();
  await omar.click('menuitem', 'RAISE HAND', his);
  await lena.see('button', 'Lower hand', hers);
  await press(hers, OMAR, 'Unmute');
  await his.waitForSelector('text/The host would like to enable your microphone.');
  await omar.click('button', 'OK', his);
  await eventually(async () => expect(await heard(hers)).toContain(BLUE.tone));

  await choose(lena, hers, OMAR, 'ASSIGN AS HOST');
  await reads(his, 'made you the host.', lena.click('button', 'OK', hers));
  await hers.waitForSelector('.conf-participants footer', { hidden: true });
  await choose(omar, his, MEI, 'BROADCAST');
  await eventually(async () => expect(await Promise.all([hers, his, meis].map(large))).toEqual([MEI, MEI, MEI]));
  await choose(omar, his, MEI, 'REMOVE');
  await reads(meis, "You've been removed from the meeting.", omar.click('button', 'OK', his));
  await closed(mei);
  await clickOn(his, '.conf-participants footer ::-p-text(MORE)');
  await reads(hers, 'The host has locked the meeting', omar.click('menuitem', 'LOCK MEETING', his));
  const again = await enterMeeting(mei, 'mei');
  await again.waitForSelector('text/Meeting locked.');
  await closed(mei);

  // The others go on without a host, until somebody has the code.
  await omar.click('button', 'LEAVE', his);
  await omar.click('button', 'OK', his);
  await closed(omar);
  await (await lena.see('button', 'More', hers)).hover();
  await lena.click('menuitem', 'ASK TO BE HOST', hers);
  await lena.click('textbox', 'Enter host password', hers);
  await hers.keyboard.type(enterMeeting.meeting.conferenceSettings.chairmanCode!);
  await lena.click('button', 'OK', hers);
  await lena.see('button', 'INVITE PARTICIPANTS', hers);
});

test('a shared screen comes to the front, its bar tells what happens, it is drawn on, and ends by its own bar or when the next person takes over', async () => {
  const { lena, omar, hers, his } = await meet();
  const large = (page: Page) =>
    page.$eval('.conf-main-video', (place) => [place.querySelector('bdi')?.textContent, !!senses.colourIn(place.querySelector('video'))]);

  await omar.click('button', 'Share', his);
  await omar.click('button', 'SHARE', his);
  await eventually(async () => expect(await large(hers)).toEqual([`${OMAR} is sharing their screen`, true]));
  // His meeting's window is away.
  const hisBar = await omar.window('static/share');
  await clickOn(hers, '.conf-participants footer ::-p-text(MORE)');
  await reads(hisBar, 'The host has locked the meeting', lena.click('menuitem', 'LOCK MEETING', hers));

  await lena.click('button', 'Share', hers);
  await hers.waitForSelector('text/Another user is already sharing.');
  await lena.click('button', 'OK', hers);
  await lena.click('button', 'SHARE', hers);
  await his.waitForSelector('text/Your screen is no longer being shared.');
  await eventually(async () => expect(await large(his)).toEqual([`${LENA} is sharing their screen`, true]));

  const bar = await lena.window('static/share');
  // It stays as long as the others see the screen.
  await pressClose(bar);
  await lena.click('button', 'Marker', bar);
  const band = await omar.window('static/share');
  const isDrawnOn = (part: 'all' | 'lower half' = 'all') =>
    his.$eval(
      '.conf-main-video canvas',
      (canvas, from) => {
        const { width, height } = canvas as HTMLCanvasElement;
        return (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(0, from * height, width, height).data.some(Boolean);
      },
      part === 'all' ? 0 : 0.5,
    );
  await his.waitForSelector('.is-full .conf-main-video svg[viewBox]');
  await his.mouse.move(300, 300);
  await his.mouse.down();
  await his.mouse.move(600, 400, { steps: 5 });
  expect(await isDrawnOn()).toBe(true);
  await his.mouse.up();
  await omar.click('button', 'Clear', band);
  await omar.click('button', 'Clear my doodles', band);
  await eventually(async () => expect(await isDrawnOn()).toBe(false));
  // The hand that rests beside the finger takes no part, also when the finger comes again.
  let finger = await his.touchscreen.touchStart(300, 300);
  const rest = await his.touchscreen.touchStart(400, 700);
  await rest.move(402, 700);
  await finger.move(500, 300);
  await finger.end();
  await omar.click('button', 'Clear', band);
  await omar.click('button', 'Clear my doodles', band);
  await eventually(async () => expect(await isDrawnOn()).toBe(false));
  finger = await his.touchscreen.touchStart(300, 300);
  await finger.move(500, 300);
  await rest.move(400, 700);
  expect([await isDrawnOn(), await isDrawnOn('lower half')]).toEqual([true, false]);
  await finger.end();
  await rest.end();

  await lena.click('button', 'Stop sharing', bar);
  await eventually(async () => expect([await large(hers), await large(his)]).toEqual([[OMAR, true], [LENA, true]]));
  await his.waitForSelector('.is-full', { hidden: true });
});
