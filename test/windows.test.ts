/*
 * Drives the windows of one running client: which may be open together, what they may ask of the
 * main process and how they close. The tests share the service and the client and depend on their
 * order. The first leaves a meeting and the image viewer open, the next ones use them, and the
 * meeting is closed just before the teaching tools have their turn. The last test ends the client
 * itself.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { Frame, Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { CLASSROOM_EVENTS, CLASSROOM_MAIN_EVENTS, DESK_EVENTS } from '@/classroom/common/messages';
import { MAIN_EVENTS } from '@/common/messages';
import { CONFERENCE_EVENTS, CONFERENCE_MAIN_EVENTS } from '@/conference/common/messages';
import { IMAGE_VIEWER_MAIN_EVENTS } from '@/im/common/imageViewer';
import type { Channel } from '@/platform/runtime/common/channel';
import { startService, type Service } from './support/built';
import { Client } from './support/client';
import { LESSON_ROUTES, openLesson } from './support/lesson';
import { pressClose } from './support/pressClose';
import { newMeeting, ROOM } from './support/meetingRoom';
import { hear, runtimeOf, send } from './support/messages';
import { enter, isIn } from './support/signIn';

let service: Service;
let client: Client;

beforeAll(async () => {
  service = await startService({ port: 0 });
  client = await Client.start({ service: service.address });
  // The features come with the first sign-in.
  await enter(client, 'lena');
  await isIn(client, 'Lena Brook');
});
afterAll(async () => {
  // Either may be unset if the start above failed, and the cleanup should not hide that error
  // behind its own.
  await client?.close();
  await service?.close();
});

const openNextLesson = () => openLesson(client, 'creator', service.control.classroom.nextLesson());
const openMeeting = async () => (await newMeeting(service.address, 'lena'))(client, 'lena');

/**
 * Counts by a part of the address, so a shorter route takes in several kinds of window.
 */
const windows = (route: string) => client.browser.targets().filter((each) => each.url().includes(route)).length;
/**
 * A window goes some time after it was told to, so the count is polled, for up to ten seconds.
 */
const gone = (route: string) => vi.waitFor(() => expect(windows(route)).toBe(0), 10_000);
/** As the taskbar or the window's frame does it. */
const crash = async (page: Page) => void (await page.createCDPSession()).send('Page.crash').catch(() => {});

const TEACHER = LESSON_ROUTES.creator;
const VIEWER = '/im/showImage';
const TOOL = 'static/toollet/window.html';

/**
 * A tiny picture inside its own address: the tests need no server for it, and the colour tells one
 * from another.
 */
const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" fill="${colour}"/>`)}`;
const pictures = (imgUrl: string) => ({
  width: 1366,
  height: 768,
  imgList: [{ msgId: '1', imgUrl, smallUrl: '' }],
  imgMsgIndex: 0,
});

it('opens each window once, with what it was asked to show, and frees everything when a page crashes', async () => {
  await openMeeting();
  await openNextLesson();
  await send(client.main, IMAGE_VIEWER_MAIN_EVENTS.OPEN, pictures(picture('red')));
  const [room, lesson, viewer] = await Promise.all([ROOM, TEACHER, VIEWER].map((route) => client.window(route)));
  await client.see('button', 'Lena Brook (Me) (Host)', room);
  await client.see('heading', 'Drawing, lesson 1', lesson);
  await viewer!.waitForSelector(`img[src="${picture('red')}"]`);

  // A second request brings the first window back, as it is.
  await openMeeting();
  // Asks for another lesson than the one that is open. The main window is told so, and the count
  // below stays at one.
  await hear(client.main, DESK_EVENTS.ALREADY_OPEN, () => send(client.main, CLASSROOM_MAIN_EVENTS.OPEN, '{"name":"Music"}'));
  await send(client.main, IMAGE_VIEWER_MAIN_EVENTS.OPEN, pictures(picture('blue')));
  await viewer!.waitForSelector(`img[src="${picture('blue')}"]`);
  expect([ROOM, TEACHER, VIEWER].map(windows)).toEqual([1, 1, 1]);

  await crash(room!);
  await gone(ROOM);
  await crash(lesson!);
  await gone(TEACHER);
  // The viewer has outlived both crashes, and the blue picture took the place of the red one
  // instead of joining it.
  expect(await viewer!.evaluate(() => document.images.length)).toBe(1);
  // Opening works again only if the crash has freed the meeting's place; otherwise the request
  // would look for a window that is gone. This meeting stays open for the tests that follow.
  await client.see('button', 'Lena Brook (Me) (Host)', await openMeeting());
  await send(client.main, CLASSROOM_MAIN_EVENTS.OPEN, '{"role":"student"}');
  await (await client.window(LESSON_ROUTES.student)).waitForSelector("text/Content doesn't exist.");
  await send(client.main, CLASSROOM_MAIN_EVENTS.CLOSE);
  await gone('/classroomWindow');
});

it('lets a window do what its kind does, and nothing else', async () => {
  const [room, viewer] = await Promise.all([ROOM, VIEWER].map((route) => client.window(route)));
  // Their own start has asked for nothing that they may not have.
  expect(client.log).not.toContain('refused');

  // Asks over the page's own line to the main process, past whatever the page's code would offer,
  // and gives 'done' or the code of the refusal. Arguments go in separately because the function
  // runs inside the page and can't see the variables out here.
  const call = async (page: Page, service: string, member: string, ...args: unknown[]) =>
    (await runtimeOf(page)).evaluate(
      (line, name, method, values) =>
        line.ask({ name } as Channel<unknown[]>, [[name, -1, 'invoke', method], values]).then(
          () => 'done',
          ({ code }: { code: string }) => code,
        ),
      service,
      member,
      args,
    );
  // The page that asks, the service, its method and then the arguments. The viewer has the longest
  // list, but even the main window may not set where updates come from.
  for (const [page, service, member, ...args] of [
    [viewer, 'orvane-account', 'getAccountInfo'],
    [viewer, 'state-store', 'setItem', 'my', 5],
    [viewer, 'state-store', 'setStore', 5],
    [viewer, 'stored-value-cipher', 'tranDecrypt', ''],
    [viewer, 'app-updater', 'checkUpdates', 'base'],
    [room, 'state-store', 'setStore', 5],
    [room, 'app-updater', 'checkUpdates', 'base'],
    [room, 'message-database', 'queryAllUsers'],
    [client.main, 'app-updater', 'setFeedURL', 'http://127.0.0.1:1/'],
  ] as [Page, string, string, ...unknown[]][]) {
    // Service and method stand on both sides so that a failure names the row it comes from.
    expect([service, member, await call(page!, service, member, ...args)]).toEqual([service, member, 'REFUSED']);
  }
  await send(viewer!, MAIN_EVENTS.EXIT);
  // A message gets no answer, unlike a call, so the refusal can be read only in the log.
  await vi.waitFor(() => expect(client.log).toContain('refused message "exit"'));
  // The counterpart to the refusals: had the line itself been broken, everything above would fail
  // as well, and these two calls show that it works.
  expect(await call(viewer!, 'config-store', 'getStore')).toBe('done');
  expect(await call(client.main, 'state-store', 'getStore')).toBe('done');
});

it("loads no code of messaging into a meeting's window", async () => {
  const hasMessaging = (page: Page) =>
    page.evaluate(async () => {
      // The browser's own list of what the page has loaded. The scripts are fetched once more,
      // since the list has their addresses but not their text.
      const scripts = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'));
      const codes = await Promise.all(scripts.map(async ({ name }) => (await fetch(name)).text()));
      return codes.some((code) => code.includes('start IMSNSInit'));
    });
  // The main window is asked too, because `false` for the meeting would prove nothing if the text
  // that is looked for had vanished from the code altogether.
  expect(await Promise.all([client.main, await client.window(ROOM)].map(hasMessaging))).toEqual([true, false]);
});

it('keeps the main window while somebody stays in a meeting that is open beside it', async () => {
  const room = await client.window(ROOM);
  await pressClose(client.main);
  // Closing the main window puts the question in the meeting's window, and CANCEL there has to
  // keep both.
  await client.click('button', 'CANCEL', room);
  // Visible alone would not be enough: the page must still react to a click.
  await client.click('button', 'Contacts');
  await client.see('heading', 'My contacts');
  expect(await client.main.evaluate(() => document.visibilityState)).toBe('visible');
});

it('keeps a meeting open until its page lets it go', async () => {
  const room = await client.window(ROOM);
  const refusal = { closeType: 'wait', value: '2' } as const;
  // The main process hands the value back to the page and leaves the window open; the close below
  // needs it still there.
  expect(await hear(room, CONFERENCE_EVENTS.JOIN_RESULT, () => send(room, CONFERENCE_MAIN_EVENTS.CLOSE, refusal))).toEqual(['2']);

  await pressClose(room);
  // The system's close button, too, just asks the page; the window goes after the person has
  // agreed.
  await client.click('button', 'OK', room);
  await gone(ROOM);
});

describe('teaching tools', () => {
  let lesson: Page;
  let server: Server;
  let address: string;
  let content: Buffer;
  const fetches: string[] = [];
  beforeAll(async () => {
    // Answers any path with what `content` holds at that moment and notes the path, so a test sets
    // `content` before it opens its tool.
    server = createServer(({ url = '' }, response) => (fetches.push(url), response.end(content))).listen(0, '127.0.0.1');
    // Port 0 lets the system choose, and the number is known once the server listens.
    await once(server, 'listening');
    address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  afterAll(() => server.close());
  beforeEach(async () => {
    // Emptied for each test, since the tests compare the whole list or its length.
    fetches.length = 0;
    lesson = await openNextLesson();
    await client.see('button', 'Camera', lesson);
  });
  afterEach(async () => {
    // Sent from the main window because the lesson's own page may already be gone. The wait keeps
    // the next test from meeting the old lesson.
    await send(client.main, CLASSROOM_MAIN_EVENTS.CLOSE);
    await gone(TEACHER);
  });

  async function openDice(): Promise<[window: Page, tool: Frame]> {
    await send(lesson, CLASSROOM_MAIN_EVENTS.OPEN_TOOL, '1002');
    const window = await client.window(TOOL);
    // The tool runs in a frame inside its window, so both are returned: the window for closing,
    // the frame for clicking.
    return [window, await window.waitForFrame((frame) => frame.url().includes('toollet-'))];
  }

  it('speak to the students through the classroom, and to nobody else', async () => {
    const [window, tool] = await openDice();
    await client.click('button', 'Roll', tool);
    await tool.waitForSelector('text/Nobody could be told.');
    expect(await tool.evaluate('JSON.stringify(classroom.getSystemInfo())')).not.toMatch(/token|session/i);

    // Not even to a server that other frames may show.
    const elsewhere = `${service.address}/web/agreement/user`;
    // Tries a new window and then its own frame. The evaluation may break off as the frame leaves
    // its page, which is no failure here.
    await tool.evaluate((there) => (open(there), void (location.href = there)), elsewhere).catch(() => {});
    // The browser shows its error page in the frame, so the address was blocked and not merely
    // slow.
    await window.waitForFrame((frame) => frame.url().startsWith('chrome-error:'));
    expect(windows(elsewhere)).toBe(0);
    // The tool has broken itself and doesn't hear the close button.
    await pressClose(window);
    await gone(TOOL);
  });

  it('close with their lesson, and the students hear of it', async () => {
    const [, tool] = await openDice();
    // The tool has to be up before its lesson closes, or there would be nothing to end and no
    // message to wait for.
    await client.see('button', 'Roll', tool);
    // The message comes to the lesson's page, which therefore must live long enough after the
    // close button to pass it on to the students.
    const [message] = await hear(lesson, CLASSROOM_EVENTS.TOOL_MESSAGE, () => pressClose(lesson));
    expect(message).toMatchObject({ channel: 'Toollet.forceClose', meta: { toolId: '1002', to: 'students' } });
    await gone(TOOL);
  });

  /** A tool that the lesson's server doesn't know. */
  async function openOther(preference: object, fileSign = createHash('sha256').update(content).digest('hex')): Promise<void> {
    // Without a signature of its own the tool gets the SHA-256 of `content` as it is at the call,
    // so the download matches.
    const tool = { id: '7', name: 'Other', downLoadUri: `${address}/package`, fileSign, preference: JSON.stringify(preference) };
    // The list goes first, because the tool is then opened by nothing but its id.
    await send(lesson, CLASSROOM_MAIN_EVENTS.TOOL_LIST, [tool]);
    await send(lesson, CLASSROOM_MAIN_EVENTS.OPEN_TOOL, '7');
  }

  it('tell the teacher when one can not be had', async () => {
    content = Buffer.from('something else');
    await openOther({}, '0'.repeat(64));
    await lesson.waitForSelector('text/Unable to load. Try again later.');
    // One download and three more tries before the teacher is told.
    expect(fetches).toHaveLength(4);
    await gone(TOOL);
  });

  it('get at nothing but their own window', async () => {
    const [, dice] = await openDice();
    await client.see('button', 'Roll', dice);
    // What the script is to reach for: the server here, and the origin of the dice, which stay
    // open beside it.
    const targets = { server: address, victim: new URL(dice.url()).origin };
    const script = await readFile(join(import.meta.dirname, 'support/hostileTool.js'), 'utf8');
    const archive = new ZipFile();
    // The targets change with the ports, so they are written in front of the script as a constant,
    // in the package's single file.
    archive.addBuffer(Buffer.from(`const TARGETS = ${JSON.stringify(targets)};\n${script}`), 'index.js');
    archive.end();
    content = await buffer(archive.outputStream);
    // The width is a piece of code instead of a number. A page that ran it would get a variable
    // `isTaken`, which is looked for in the main window below.
    await openOther({ pc: { window: { size: { width: '(self.isTaken = 400)', height: 300 } } } });

    // Both tools have the same address, so the window of the dice is left out by its target.
    const target = await client.browser.waitForTarget((each) => each.url().includes(TOOL) && each !== dice.page().target());
    const window = (await target.page())!;
    const tool = await window.waitForFrame((frame) => frame.url().includes('toollet-'));
    // The script leaves its findings in `self.outcome` when it is through, and may take up to a
    // minute for them.
    const outcome = await (await tool.waitForFunction('self.outcome', { timeout: 60_000 })).jsonValue();
    expect(outcome).toEqual({ answers: [], worker: 'refused', heard: { success: expect.any(Number), fail: expect.any(Number) }, own: true });
    expect((outcome as { heard: { success: number } }).heard.success).toBeLessThan(5000);
    // The server has seen the download of the package and no request from the script.
    expect(fetches).toEqual(['/package']);
    // As large as the screen, and no larger.
    const bounds = () => window.evaluate(() => [screenX, screenY, outerWidth, outerHeight]);
    const all = await window.evaluate(() => [0, 0, screen.availWidth, screen.availHeight]);
    // The window reaches its final place and size a little later, so the bounds are compared until
    // they fit.
    await vi.waitFor(async () => expect(await bounds()).toEqual(all), 10_000);
    expect(await client.main.evaluate('typeof isTaken')).toBe('undefined');
    // The dice still work after all this, and answer as they did before.
    await client.click('button', 'Roll', dice);
    await dice.waitForSelector('text/Nobody could be told.');
  });
});

// The counterpart to CANCEL above: OK in the meeting's window lets the whole client end. It has to
// stay last, since no test after it would find a client.
it('ends only when a running meeting has been left', async () => {
  const room = await openMeeting();
  await client.see('button', 'Lena Brook (Me) (Host)', room);
  await pressClose(client.main);
  await client.click('button', 'OK', room);
  await client.ended;
});
