import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, request } from 'node:http';
import { connect as connectTo, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { channel } from '../common/channel';
import { LINE_PATH, PROTOCOL } from '../common/wire';
import { startRuntime } from './index';
import type { BrowserRuntime } from './runtime';
import type { AppWindow, WindowOptions } from './types';
import type { BrowserWindow } from './window';

const folder = mkdtempSync(join(tmpdir(), 'orvane-runtime-'));
const pages = join(folder, 'pages');
const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
let userData: string;
let runtime: BrowserRuntime;

vi.setConfig({ testTimeout: 120_000, hookTimeout: 60_000 });

/** Machines may be slow; only what never comes fails. */
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000 });

const start = async () => (await startRuntime({ userData, pages, headless: true, log })) as BrowserRuntime;

async function open(options: Partial<WindowOptions> = {}): Promise<AppWindow> {
  const window = await runtime.openWindow({ kind: 'main', path: 'index.html', width: 640, height: 480, ...options });
  await new Promise<void>((ready) => window.once('ready', ready));
  // Its scripts have run to their end.
  await run(window, 'connected');
  return window;
}

const sessionOf = (window: AppWindow) => runtime['browser'].devtools.session((window as BrowserWindow).sessionId!);

/** Runs a script in a window's page, where `runtime` is its line. */
async function run<T>(window: AppWindow, expression: string): Promise<T> {
  const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
  const { result, exceptionDetails } = await sessionOf(window).send('Runtime.evaluate', options);
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value as T;
}

async function closed(window: AppWindow): Promise<void> {
  if (!window.isDestroyed) await new Promise<void>((resolve) => window.once('closed', resolve));
}

beforeAll(async () => {
  const bundle = (entry: string, fileName: string, ssr: boolean) =>
    build({
      configFile: false,
      ssr: { noExternal: true },
      logLevel: 'error',
      build: {
        ssr,
        outDir: pages,
        emptyOutDir: false,
        lib: { entry: join(import.meta.dirname, entry), formats: ['es'] },
        rolldownOptions: { output: { entryFileNames: `${fileName}.js` } },
      },
    });
  await bundle('../renderer/index.ts', 'runtime', false);
  await bundle('index.ts', 'controller', true);
  writeFileSync(join(pages, 'index.html'), '<!doctype html><title>Test</title><script type="module" src="page.js"></script>');
  writeFileSync(
    join(pages, 'page.js'),
    `import { connect } from './runtime.js';
    self.received = [];
    self.connected = connect().then((line) => {
      self.runtime = line;
      line.on({ name: 'news' }, (...news) => received.push(...news));
    });`,
  );
  writeFileSync(join(folder, 'private.txt'), 'private');
  userData = join(folder, 'user');
  runtime = await start();
});

afterEach(async () => {
  vi.clearAllMocks();
  const { windows } = runtime;
  for (const window of windows) window.destroy();
  await Promise.all(windows.map(closed));
});

afterAll(async () => {
  await runtime.quit();
  rmSync(folder, { recursive: true, force: true });
});

describe('windows', () => {
  test('move, minimise, maximise and come back', async () => {
    const window = await open({ x: 20, y: 30 });
    await eventually(async () => expect(await run(window, '[innerWidth, innerHeight]')).toEqual([640, 480]));
    window.setBounds({ x: 50, y: 60, width: 700, height: 500 });
    await eventually(async () => expect(await run(window, '[screenX, screenY]')).toEqual([50, 60]));
    expect(window.getBounds()).toEqual({ x: 50, y: 60, width: 700, height: 500 });
    const events: string[] = [];
    for (const event of ['minimise', 'restore', 'maximise', 'unmaximise', 'hide', 'show'] as const) {
      window.on(event, () => events.push(event));
    }
    const steps = [
      [() => window.minimise(), () => window.isMinimised],
      [() => window.restore(), () => !window.isMinimised],
      [() => window.maximise(), () => window.isMaximised],
      [() => window.restore(), () => !window.isMaximised],
      [() => window.hide(), () => window.isMinimised && !window.isVisible],
      [() => window.show(), () => !window.isMinimised && window.isVisible],
    ] as const;
    for (const [act, isDone] of steps) {
      act();
      await eventually(() => expect(isDone()).toBe(true));
    }
    expect(events).toEqual(['minimise', 'restore', 'maximise', 'unmaximise', 'hide', 'minimise', 'show', 'restore']);
    window.setAlwaysOnTop(true);
    await eventually(() => expect(window.recorded).toContainEqual(['alwaysOnTop', true]));
  });

  test('are in the taskbar again when a hidden one comes back, whoever has brought it', async () => {
    const window = await open();
    const lastWish = () => window.recorded.findLast(([wish]) => wish === 'skipTaskbar');
    window.hide();
    await eventually(() => expect(lastWish()).toEqual(['skipTaskbar', true]));
    window.restore();
    await eventually(() => expect(lastWish()).toEqual(['skipTaskbar', false]));
  });

  test('take finite numbers as places and sizes, and none that would end the browser', async () => {
    const window = await open();
    const script = `640,left=0\`); self.taken = true; (\`` as unknown as number;
    await expect(runtime.openWindow({ kind: 'main', path: 'index.html', width: script, height: 480 })).rejects.toThrow(TypeError);
    expect(() => window.setBounds({ width: script })).toThrow(TypeError);
    expect(() => window.setBounds({ x: Infinity })).toThrow(TypeError);
    window.setBounds({ width: 1e9, height: 1e9 });
    const other = await open({ width: 1e9, height: 1e9 });
    expect(await run(other, '[innerWidth > 640, typeof taken]')).toEqual([true, 'undefined']);
    expect(await run(window, '[innerWidth > 640, typeof taken]')).toEqual([true, 'undefined']);
  });

  test('without a frame are resized by their edges and maximised by their bar', async () => {
    const window = await open({ frame: false, minWidth: 600, minHeight: 400 });
    await run(window, `document.body.innerHTML = '<header data-window-drag style="height: 40px; touch-action: none"></header>'`);
    const size = () => run(window, '[innerWidth, innerHeight]');
    // So it is on Wayland, where the pointer is led from afar.
    const pointerOf = (type: string) => (type === 'mouseMoved' ? 'pen' : 'mouse');
    const press = (type: string, x: number, y: number, clickCount = 1) =>
      sessionOf(window).send('Input.dispatchMouseEvent', { type, x, y, clickCount, pointerType: pointerOf(type), button: 'left', buttons: 1 } as never);
    await eventually(async () => expect(await size()).toEqual([640, 480]));
    await press('mousePressed', 638, 478);
    await press('mouseMoved', 738, 408);
    await press('mouseReleased', 738, 408);
    await eventually(async () => expect(await size()).toEqual([740, 410]));
    const touch = (type: string, ...touchPoints: { x: number; y: number }[]) =>
      sessionOf(window).send('Input.dispatchTouchEvent', { type, touchPoints } as never);
    const { x, y } = window.getBounds();
    await touch('touchStart', { x: 300, y: 20 });
    await touch('touchMove', { x: 340, y: 50 });
    await eventually(() => expect(window.getBounds()).toMatchObject({ x: x + 40, y: y + 30 }));
    // The window has come along.
    await touch('touchMove', { x: 310, y: 20 });
    await eventually(() => expect(window.getBounds()).toMatchObject({ x: x + 50, y: y + 30 }));
    await touch('touchEnd');
    for (const count of [1, 2]) {
      await press('mousePressed', 300, 20, count);
      await press('mouseReleased', 300, 20, count);
    }
    await eventually(() => expect(window.isMaximised).toBe(true));
    await eventually(async () => expect(await run(window, 'outerWidth === screen.availWidth')).toBe(true));
    // The page may hear of its window's new size only after its own.
    await run(window, `for (const side of ['outerWidth', 'outerHeight']) void Object.defineProperty(self, side, { value: self[side] })`);
    window.restore();
    await eventually(async () => expect(await size()).toEqual([740, 410]));
    await eventually(async () => expect(await run(window, 'document.elementFromPoint(1, 200).style.cursor')).toBe('w-resize'));
  });

  test('fit a small screen, whatever size they were asked for', async () => {
    const switches = [['screen-info', '{1200x768 devicePixelRatio=1.5}']] as const;
    const laptop = await startRuntime({ userData: join(folder, 'laptop'), pages, headless: true, switches, log });
    const size = { width: 996, height: 652, minWidth: 996, minHeight: 652 };
    for (const frame of [true, false]) {
      const window = await laptop.openWindow({ kind: 'main', path: 'index.html', frame, ...size });
      await new Promise<void>((ready) => window.once('ready', ready));
      await eventually(() => expect(window.getBounds()).toEqual({ x: 0, y: 0, width: 800, height: 512 }));
    }
    await laptop.quit();
  });

  test('close when nobody keeps them, and the browser outlives the last one', async () => {
    const window = await open();
    const empty = vi.fn();
    runtime.on('allWindowsClosed', empty);
    const keep = window.on('close', (event) => event.preventDefault());
    const asked = new Promise<void>((resolve) => window.once('close', () => resolve()));
    // As the person does it.
    sessionOf(window).post('Page.close');
    await asked;
    expect(await run(window, 'document.title')).toBe('Test');
    keep();
    sessionOf(window).post('Page.close');
    await closed(window);
    expect([window.isDestroyed, runtime.windows.length, empty.mock.calls.length]).toEqual([true, 0, 1]);
    expect(await run(await open(), 'document.title')).toBe('Test');
  });

  test('get their values anew with each load', async () => {
    let loads = 0;
    const window = await open({ kind: 'tool', route: '/a', handOver: () => ({ loads: ++loads }) });
    const hello = 'connected.then(() => [runtime.windowId, runtime.kind, runtime.handed.loads, location.hash])';
    expect(await run(window, hello)).toEqual([window.id, 'tool', 1, '#/a']);
    await window.load(undefined, '/b');
    expect(await run(window, hello)).toEqual([window.id, 'tool', 2, '#/b']);
    const loaded = new Promise<void>((resolve) => window.once('loaded', resolve));
    await run(window, 'void setTimeout(() => location.reload())');
    await loaded;
    expect(await run(window, hello)).toEqual([window.id, 'tool', 3, '#/b']);
  });

  test.each([
    ['navigationRefused', `location.href = 'https://elsewhere.example/'`, 'https://elsewhere.example/'],
    ['navigationRefused', `location.href = '/page.js'`, expect.stringMatching(/page\.js$/)],
    ['newWindowRefused', `open('https://elsewhere.example/')`, 'https://elsewhere.example/'],
    ['newWindowRefused', `open(location.href)`, expect.stringMatching(/index\.html/)],
  ] as const)('%s: %s', async (event, script, address) => {
    const window = await open();
    const refused = new Promise((resolve) => window.once(event, resolve));
    await run(window, `void (${script})`);
    expect(await refused).toEqual({ address });
    await eventually(async () => {
      const { targetInfos } = await runtime['browser'].devtools.browser.send('Target.getTargets');
      expect(targetInfos.filter(({ type }) => type === 'page')).toHaveLength(1);
    });
    expect(await run(window, 'connected.then(() => location.pathname)')).toBe('/index.html');
  });

  test('that crash leave the others, end what was under way, and can be loaded again', async () => {
    const [first, second] = [await open(), await open()];
    const crashed = new Promise((resolve) => first.once('crashed', resolve));
    const pending = expect(run(first, 'new Promise(() => {})')).rejects.toThrow('crashed');
    sessionOf(first).post('Page.crash');
    await pending;
    await crashed;
    expect(await run(second, 'document.title')).toBe('Test');
    await first.load();
    expect(await run(first, 'connected.then(() => runtime.windowId)')).toBe(first.id);
  });
});

test('pages find their sound devices by another process of the browser once sound is renewed', async () => {
  const window = await open();
  const findHelper = async () => {
    await run(window, 'navigator.mediaDevices.enumerateDevices().then(() => null)');
    const { processInfo } = await runtime['browser'].devtools.browser.send('SystemInfo.getProcessInfo');
    return processInfo.find(({ type }) => type.startsWith('audio.'))?.id ?? 0;
  };
  const first = await findHelper();
  expect(first).not.toBe(0);
  await runtime.renewSound();
  await eventually(async () => expect([0, first]).not.toContain(await findHelper()));
});

test.runIf(process.platform === 'linux')("pages go on when the browser's own network process has ended", async () => {
  const window = await open();
  const processes = execFileSync('ps', ['-ww', '-eo', 'pid=,args='], { maxBuffer: Infinity }).toString().split('\n');
  const network = processes.find((line) => line.includes('network.mojom.NetworkService') && line.includes(`--user-data-dir=${userData}`));
  process.kill(parseInt(network!), 'SIGKILL');
  await eventually(async () => expect(log.warn).toHaveBeenCalledWith(expect.stringContaining('refused a connection'), expect.anything()));
  const answers = async () => expect(await run(window, `runtime.ask({ name: 'nobody' }).catch(({ code }) => code)`)).toBe('REFUSED');
  await eventually(answers);
  await open();
});

/** What the keys A, C, V, X, Z and then R, P, W, N, T write on different keyboards. */
const LAYOUTS = ['acvxzrpwnt', 'фсмчякзцте', 'αψωχζρπςντ', "שבהסזרפ'מא", 'شؤرءئقحصىف'];

const KEYS = [
  ...LAYOUTS.flatMap((letters) => Array.from(letters, (letter, at) => [`Control+${letter}`, at < 5, `Key${'ACVXZRPWNT'[at]}`])),
  ...['a', 'Tab', 'Escape', 'Shift+F10', 'Shift+Insert', 'Control+Shift+V', 'Control+ArrowLeft', 'Control+Backspace'].map((keys) => [keys, true]),
  ...['F1', 'F5', 'F12', 'Shift+Escape', 'Alt+ArrowLeft', 'BrowserBack', 'BrowserRefresh', 'BrowserHome'].map((keys) => [keys, false]),
  ...['Control++', 'Control+Shift+C', 'Control+Shift+N', 'Control+Shift+Delete'].map((keys) => [keys, false]),
] as [keys: string, isLeft: boolean, code?: string][];

test.each(['our pages', 'embedded ones'])('the browser takes no key or button from %s, whatever the keyboard writes', async (which) => {
  const window = await open();
  let session = sessionOf(window);
  const tell = `for (const type of ['keydown', 'contextmenu', 'mouseup']) addEventListener(type, ({ key, button, defaultPrevented }) =>
    top.postMessage([key ?? button, !defaultPrevented], '*'));`;
  await run(window, `self.heard = []; addEventListener('message', ({ data }) => heard.push(data))`);
  if (which === 'our pages') await run(window, tell);
  else {
    const unmount = runtime.server.mount('frames.localhost', '/tool/', (_, response) => {
      response.removeHeader('content-security-policy');
      response.setHeader('content-type', 'text/html').end(`<script>${tell}</script>`);
    });
    onTestFinished(unmount);
    session.on('Target.attachedToTarget', ({ sessionId }) => (session = session.child(sessionId)));
    const frame = await window.openFrame({ address: `${runtime.server.originOf('frames.localhost')}/tool/`, title: '', top: 0 });
    await new Promise<void>((loaded) => frame.on('loaded', loaded));
  }
  const expected: unknown[] = [];
  for (const [keys, isLeft, code] of KEYS) {
    const [key, ...held] = keys.split(/\b\+/).toReversed();
    const modifiers = held.reduce((all, name) => all + { Alt: 1, Control: 2, Shift: 8 }[name]!, 0);
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code, modifiers });
    expected.push([key, isLeft]);
  }
  for (const [at, button] of (['left', 'middle', 'right', 'back', 'forward'] as const).entries()) {
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await session.send('Input.dispatchMouseEvent', { type, x: 100, y: 100, button, clickCount: 1 });
    }
    // The menu comes with the press.
    if (button === 'right') expected.push([at, false]);
    expected.push([at, at < 3]);
  }
  await eventually(async () => expect(await run(window, 'heard')).toEqual(expected));
});

test('a right click opens no menu of the browser, and a key only the one with corrections', async () => {
  const window = await open();
  const menu = (target: string, button: number) =>
    run(window, `${target}.dispatchEvent(new MouseEvent('contextmenu', { button: ${button}, bubbles: true, cancelable: true }))`);
  await run(window, 'document.body.append(document.createElement("input"))');
  expect([await menu('document.body', 2), await menu('document.querySelector("input")', 0)]).toEqual([false, true]);
});

test('cookies are read, set and removed, but for the one that lets the browser in', async () => {
  await open();
  const address = 'https://team.school.example/desk/today';
  const { cookies, server } = runtime;
  const names = async (where = address) => (await cookies.get(where)).map(({ name }) => name).sort();
  await cookies.set(address, { name: 'host', value: '1' });
  await cookies.set(address, { name: 'domain', value: '2', domain: 'school.example', secure: true });
  await cookies.set(address, { name: 'elsewhere', value: '3', path: '/other' });
  expect(await names()).toEqual(['domain', 'host']);
  expect(await names('https://school.example/')).toEqual(['domain']);
  await cookies.remove(address, 'domain');
  expect(await names()).toEqual(['host']);
  await cookies.clearOrigin(address);
  expect([await names(), await names('https://team.school.example/other')]).toEqual([[], []]);
  expect(await names(server.origin)).toEqual([]);
  await expect(cookies.set(server.origin, { name: server.cookie.name, value: '' })).rejects.toThrow();
  await cookies.clearOrigin(server.origin);
  expect(await run(await open(), 'document.title')).toBe('Test');
});

test('the controller learns where picked files lie, and of no file that a script has made', async () => {
  const window = await open();
  const picked = ['private.txt', 'a b.txt'].map((name) => join(folder, name));
  writeFileSync(picked[1]!, '');
  await run(window, `document.body.innerHTML = '<input type="file" multiple>'`);
  const { result } = await sessionOf(window).send('Runtime.evaluate', { expression: 'document.querySelector("input")' });
  await sessionOf(window).send('DOM.setFileInputFiles', { files: picked, objectId: result.objectId });
  const shown = await run<string>(
    window,
    `import('./runtime.js').then(({ showFiles }) =>
      showFiles([...document.querySelector('input').files, new File(['x'], ${JSON.stringify(picked[0])})]))`,
  );
  expect(await window.findPicked(shown)).toEqual([...picked, '']);
  expect(await window.findPicked(shown)).toEqual([]);
});

test.runIf(process.platform === 'linux')('downloads take the place of no file in the person’s folder', async () => {
  const downloads = join(folder, '下载');
  writeFileSync(join(folder, 'user-dirs.dirs'), '# Folders\nXDG_DOWNLOAD_DIR="$HOME/下载"\n');
  vi.stubEnv('HOME', folder);
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  const window = await open();
  await run(window, `Object.assign(document.createElement('a'), { href: 'data:,text', download: 'a.txt' }).click()`);
  await eventually(() => expect(readFileSync(join(downloads, 'a.txt'), 'utf8')).toBe('text'));
  expect(await window.askForPlace('a.txt')).toBe(join(downloads, 'a(1).txt'));
  const address = await run<string>(window, `URL.createObjectURL(new Blob(['list']))`);
  expect(readFileSync((await window.askForPlace('a.txt', address))!, 'utf8')).toBe('list');
  expect(readdirSync(downloads).sort()).toEqual(['a(1).txt', 'a(2).txt', 'a.txt']);
  vi.unstubAllEnvs();
});

test.runIf(process.platform === 'linux')('web addresses go to the system as one argument, others nowhere', async () => {
  const note = join(folder, 'opened');
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\nprintf '%s|' "$@" > '${note}'\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  await runtime.openExternally('https://school.example/?a=1&b=$(id);c d');
  await eventually(() => expect(readFileSync(note, 'utf8')).toBe('https://school.example/?a=1&b=$(id);c%20d|'));
  await runtime.openFile('/tmp/a $(id).pdf');
  await eventually(() => expect(readFileSync(note, 'utf8')).toBe('/tmp/a $(id).pdf|'));
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\ncase $1 in *.unknown) exit 3;; esac\nprintf '%s|' "$@" > '${note}'\n`);
  await runtime.openFile('/tmp/some/a.unknown');
  await eventually(() => expect(readFileSync(note, 'utf8')).toBe('/tmp/some|'));
  writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\nexit 3\n');
  await expect(runtime.openFile('/tmp/a.pdf')).rejects.toThrow();
  await expect(runtime.openExternally('https://school.example')).rejects.toThrow();
  vi.unstubAllEnvs();
  for (const address of ['file:///etc/passwd', 'javascript:0', '--help']) {
    await expect(runtime.openExternally(address)).rejects.toThrow();
  }
});

describe('messages', () => {
  const news = channel<[string]>('news');

  test('reach only the page they are for, and wait until it is connected', async () => {
    const first = await runtime.openWindow({ kind: 'main', path: 'index.html', width: 640, height: 480 });
    first.page.send(news, 'early');
    const second = await open();
    first.page.send(news, 'late');
    await eventually(async () => expect(await run(first, 'self.received')).toEqual(['early', 'late']));
    expect(await run(second, 'received')).toEqual([]);
  });

  test('are answered exactly once, in each way', async () => {
    const window = await open();
    runtime.messages.answer(channel<[number, number], number>('add', ['main']), async (_, a, b) => a + b);
    runtime.messages.answer(channel('fail', ['main']), () => {
      throw Object.assign(new Error('No room'), { code: 'ENOSPC' });
    });
    runtime.messages.answer(channel('others', ['other']), () => {});
    runtime.messages.answer(channel('nobody'), () => {});
    runtime.messages.answer(channel('hang', ['main']), () => new Promise<void>(() => {}));
    const outcome = (call: string) => `${call}.then((value) => ['answer', value], ({ message, code }) => [code, message])`;
    const now = (name: string) => `(async () => runtime.askNow({ name: '${name}' }, 2, 3))()`;
    for (const way of [(name: string) => `runtime.ask({ name: '${name}' }, 2, 3)`, now]) {
      expect(await run(window, outcome(way('add')))).toEqual(['answer', 5]);
      expect(await run(window, outcome(way('fail')))).toEqual(['ENOSPC', 'No room']);
      for (const name of ['others', 'nobody', 'unknown']) {
        expect(await run(window, outcome(way(name)))).toEqual(['REFUSED', expect.any(String)]);
      }
    }
    const hanging = run(window, outcome(`runtime.ask({ name: 'hang' })`));
    await run(window, `runtime.ask({ name: 'add' }, 1, 1)`);
    (window as BrowserWindow).page.end();
    expect(await hanging).toEqual(['LINE_BROKEN', expect.any(String)]);
    // Connected again at once.
    expect(await run(window, outcome(`runtime.ask({ name: 'add' }, 2, 3)`))).toEqual(['answer', 5]);
  });
});

describe('strangers', () => {
  const get = (path: string, headers: Record<string, string>) =>
    new Promise<[status: number | undefined, body: string]>((resolve, reject) => {
      const { port } = new URL(runtime.server.origin);
      request({ host: '127.0.0.1', port, path, headers }, async (response) => {
        resolve([response.statusCode, (await response.toArray()).join('')]);
      })
        .on('error', reject)
        .end();
    });

  test('get no pages, and our browser gets no file beside them', async () => {
    await open();
    const { host } = new URL(runtime.server.origin);
    const cookie = `${runtime.server.cookie.name}=${runtime.server.cookie.value}`;
    const cases: [path: string, headers: Record<string, string>, status: number][] = [
      ['/index.html', { host, cookie }, 200],
      ['/index.html', { host }, 403],
      ['/index.html', { host, cookie: `${cookie}x` }, 403],
      ['/index.html', { cookie }, 404],
      ['/../private.txt', { host, cookie }, 404],
      ['/%2e%2e/private.txt', { host, cookie }, 404],
      ['/..%2fprivate.txt', { host, cookie }, 404],
      ['/%00', { host, cookie }, 404],
      ['/%', { host, cookie }, 400],
    ];
    for (const [path, headers, status] of cases) {
      const [given, body] = await get(path, headers);
      expect([path, given, body.includes('private')]).toEqual([path, status, false]);
    }
  });

  test('get nothing from the frame of another host', async () => {
    const window = await open();
    const { server } = runtime;
    const unmount = server.mount('frames.localhost', '/tool/', (_, response) => {
      // The page's own policy would keep it from trying.
      response.removeHeader('content-security-policy');
      response.setHeader('content-type', 'text/html').end(`<script>
        const line = new Promise((resolve) => {
          const socket = new WebSocket('${server.origin.replace('http', 'ws')}${LINE_PATH}', ['${PROTOCOL}']);
          socket.onopen = () => resolve('open');
          socket.onerror = () => resolve('refused');
        });
        const page = fetch('${server.origin}/index.html', { credentials: 'include' }).then(() => 'got', () => 'refused');
        Promise.all([line, page, typeof orvaneSecret]).then((all) => parent.postMessage(all, '*'));
      </script>`);
    });
    const result = run(window, `new Promise((resolve) => {
      addEventListener('message', ({ data, origin }) => resolve([origin, ...data]));
      document.body.append(Object.assign(document.createElement('iframe'), { src: '${server.originOf('frames.localhost')}/tool/' }));
    })`);
    expect(await result).toEqual([server.originOf('frames.localhost'), 'refused', 'refused', 'undefined']);
    unmount();
  });

  test('get no line, and senseless messages are refused', async () => {
    const window = (await open()) as BrowserWindow;
    const { origin, cookie } = runtime.server;
    const ours = {
      host: new URL(origin).host,
      origin,
      cookie: `${cookie.name}=${cookie.value}`,
      protocols: [PROTOCOL, window.page.secret],
    };
    const connect = ({ protocols, ...headers }: typeof ours) =>
      new WebSocket(`ws://127.0.0.1:${new URL(origin).port}${LINE_PATH}`, protocols, { headers });
    for (const wrong of [
      { host: new URL(runtime.server.originOf('frames.localhost')).host },
      { origin: runtime.server.originOf('frames.localhost') },
      { cookie: '' },
      { protocols: [PROTOCOL, 'a'.repeat(43)] },
      { protocols: [PROTOCOL] },
    ]) {
      const error = await new Promise<Error>((resolve) => connect({ ...ours, ...wrong }).once('error', resolve));
      expect([wrong, error.message]).toEqual([wrong, expect.stringContaining('403')]);
    }
    // Reset in the middle, by a stranger and by one who knows the cookie.
    for (const cookie of ['', ours.cookie]) {
      const { port, host } = new URL(origin);
      const socket = connectTo(Number(port), '127.0.0.1');
      const lines = [`GET ${LINE_PATH} HTTP/1.1`, `host: ${host}`, `origin: ${origin}`, `cookie: ${cookie}`];
      socket.write([...lines, 'connection: upgrade', 'upgrade: websocket', '', ''].join('\r\n'), () => socket.resetAndDestroy());
      await new Promise((resolve) => socket.once('close', resolve));
    }
    const echo = vi.fn();
    runtime.messages.on(channel<[unknown]>('echo', ['main']), echo);
    const line = connect(ours);
    expect(JSON.parse(String(await new Promise((resolve) => line.once('message', resolve))))[0]).toBe('hello');
    const senseless = ['', '{', '7', 'null', '[]', '["send"]', '["send","echo",1]', '["ask","1","echo",[]]', '["other","echo",[]]', '["notice","closed"]', '["place",{"x":1e999}]', '["place",null]'];
    for (const text of senseless) line.send(text);
    line.send('["send","unknown",[]]');
    line.send('["send","echo",["sense"]]');
    await eventually(() => expect(echo.mock.calls).toEqual([[window.page, 'sense']]));
    expect(log.warn.mock.calls.filter(([text]) => /^refused .*message/.test(String(text)))).toHaveLength(senseless.length + 1);
    const broken = new Promise((resolve) => line.once('close', resolve));
    line.send(Buffer.alloc(64 * 1024 * 1024, ' '), { binary: false });
    expect(await broken).toBe(1009);
  });
});

test('embedded pages come over the proxy that was named last, with its password, without one as the system says, and else not at all', async () => {
  const asked: unknown[] = [];
  const proxy = createServer()
    .on('connect', ({ url, headers }, socket) => {
      const authorization = headers['proxy-authorization'];
      asked.push([url, authorization]);
      socket.end(`HTTP/1.1 ${authorization ? 502 : 407} No\r\nproxy-authenticate: Basic realm="x"\r\ncontent-length: 0\r\n\r\n`);
    })
    .listen(0, '127.0.0.1');
  onTestFinished(() => void proxy.close());
  await once(proxy, 'listening');
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const window = await open();
  const load = async () => {
    const frame = await window.openFrame({ address: 'https://elsewhere.example/', title: '', top: 0 });
    await new Promise((resolve) => frame.on('loadFailed', resolve));
    frame.remove();
  };

  void runtime.useProxy(Promise.resolve({ address, username: 'lena', password: 'right' }));
  await load();
  expect(asked).toContainEqual(['elsewhere.example:443', `Basic ${btoa('lena:right')}`]);

  asked.length = 0;
  void runtime.useProxy(Promise.reject(new Error('No address')));
  await expect(load()).rejects.toThrow('No address');
  const { browser } = runtime['browser'].devtools;
  const { targetInfos } = await browser.send('Target.getTargets', { filter: [{ type: 'service_worker' }] });
  for (const { targetId } of targetInfos) await browser.send('Target.closeTarget', { targetId });
  void runtime.useProxy(Promise.resolve(undefined));
  await load();
  expect(asked).toEqual([]);
});

test('the next start waits for the browser of a controller that was killed', async () => {
  await runtime.quit();
  const script = `
    import { startRuntime } from ${JSON.stringify(join(pages, 'controller.js'))};
    const log = { info() {}, warn() {}, error() {} };
    const runtime = await startRuntime({ userData: ${JSON.stringify(userData)}, pages: ${JSON.stringify(pages)}, headless: true, log });
    const window = await runtime.openWindow({ kind: 'main', path: 'index.html', width: 640, height: 480 });
    window.once('ready', () => console.log('ready'));`;
  const controller = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await new Promise((resolve) => controller.stdout.once('data', resolve));
  const browser = Number(execFileSync('pgrep', ['-P', String(controller.pid)]));
  process.kill(browser, 'SIGSTOP');
  controller.kill('SIGKILL');
  setTimeout(() => process.kill(browser, 'SIGCONT'), 500);
  runtime = await start();
  expect(await run(await open(), 'document.title')).toBe('Test');
});

test.runIf(existsSync('/etc/machine-id'))('a client that was killed starts again under another host name', async () => {
  const profile = join(userData, 'browser');
  const mark = readFileSync(join(profile, 'in-use'));
  await runtime.quit();
  writeFileSync(join(profile, 'in-use'), mark);
  symlinkSync('elsewhere-1', join(profile, 'SingletonLock'));
  runtime = await start();
  expect(await run(await open(), 'document.title')).toBe('Test');
});
