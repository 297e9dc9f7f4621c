import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { LoginParams } from '@/common/login/browserLogin';
import { EventEmitter } from '@/framework/common/events';
import type { Frame, FrameOptions } from '@/platform/runtime/main';
import { LoginView } from './loginView';

const ADDRESS = 'https://account.example/authorize?redirect_uri=x';
const REDIRECT = encodeURIComponent('https://store.example/pclogin');
const PARAMS: LoginParams = {
  sign: 's',
  clientId: 'c',
  userAgent: 'u',
  deviceType: 2,
  deviceId: 'd',
  redirectUri: REDIRECT,
};

class TestFrame extends EventEmitter {
  shown = false;
  removed = false;

  constructor(readonly options: FrameOptions) {
    super();
  }

  show() {
    this.shown = true;
  }

  insertStyle = async () => undefined;

  remove() {
    this.removed = true;
    this.removeAllListeners();
  }
}

function viewWith(getLoginParams: () => Promise<LoginParams> = async () => PARAMS) {
  const frames: TestFrame[] = [];
  const told: unknown[][] = [];
  const view = new LoginView({
    openFrame: async (options) => {
      frames.push(new TestFrame(options));
      return frames.at(-1) as unknown as Frame;
    },
    getLoginParams,
    clearStorageData: async () => undefined,
    onOffline: (...args) => told.push(['offline', ...args]),
    onFailed: (...args) => told.push(['failed', ...args]),
    onResult: (...args) => told.push(['result', ...args]),
    openWindow: (address) => told.push(['window', address]),
  });
  return { view, frames, told, open: () => view.open(ADDRESS, REDIRECT) };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('the sign-in view', () => {
  const signedIn = { sessionId: 'session', simpleLogin: { rtnCode: 0 } };
  const loaded = ['loaded'];
  const stopped = ['stopped'];
  const started = ['started'];

  it.each<[title: string, events: unknown[][], told: unknown[][], removed: boolean]>([
    ['stays after two loads', [loaded, loaded, stopped], [], false],
    ['stays when the second page comes late', [loaded, stopped, started], [], false],
    ['goes when loading ends too early', [loaded, stopped], [['offline', { statusCode: 'LoadFailed' }]], true],
    ['goes when the page can not be loaded', [['loadFailed', { code: -2, text: 'x' }]], [['offline', { statusCode: 'LoadFailed' }]], true],
    ['hands a session over and waits until it is taken', [loaded, ['call', 'setLoginResult', signedIn]], [['result', signedIn]], false],
    ['takes an empty session for one', [['call', 'setLoginResult', { sessionId: '' }]], [['result', { sessionId: '' }]], false],
    ['lets the page open windows', [['newWindow', { address: 'https://help' }]], [['window', 'https://help']], false],
    ['goes when nobody signed in', [['call', 'setLoginResult', { sessionId: null, statusCode: 7 }]], [['failed', { statusCode: 7 }]], true],
    ['goes when the page says nothing at all', [['call', 'setLoginResult', undefined]], [['failed', { statusCode: undefined }]], true],
  ])('%s', async (_title, events, expected, removed) => {
    const { frames, told, open } = viewWith();
    await open();
    for (const [event, ...args] of events) frames[0]!.emit(event as string, ...args);
    vi.advanceTimersByTime(5_000);
    expect(told).toEqual(expected);
    expect(frames[0]!.removed).toBe(removed);
  });

  it('is hidden until its first page has loaded', async () => {
    const { frames, open } = viewWith();
    await open();
    expect(frames[0]!.shown).toBe(false);
    frames[0]!.emit('loaded');
    expect(frames[0]!.shown).toBe(true);
  });

  it('tells the client only to pages of the provider and of the service', async () => {
    const { frames, open } = viewWith();
    await open();
    expect(frames[0]!.options.bridge).toMatchObject({
      answers: { getLoginParams: PARAMS },
      origins: ['https://account.example', 'https://store.example'],
    });
  });

  it.each([
    ['SignFailed', () => Promise.reject(new Error('GetLoginSignError'))],
    ['OV_EPROXYAUTHFAILED', () => Promise.reject(new Error('OV_EPROXYAUTHFAILED'))],
    ['SignInvalid', async () => ({ ...PARAMS, deviceId: '' })],
  ])('does not open with %s', async (statusCode, getLoginParams) => {
    const { frames, told, open } = viewWith(getLoginParams);
    await open();
    expect(frames).toEqual([]);
    expect(told).toEqual([['failed', { statusCode }]]);
  });

  it('goes when the server never answers', async () => {
    const { frames, told, open } = viewWith();
    await open();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(told).toEqual([['offline', { statusCode: 'LoadFailed' }]]);
    expect(frames[0]!.removed).toBe(true);
  });

  it('is there once, however often it is asked for', async () => {
    const { frames, open } = viewWith();
    await Promise.all([open(), open()]);
    await open();
    expect(frames.filter(({ removed }) => !removed)).toHaveLength(1);
  });
});
