import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { OK, SESSION_INVALID, UNREACHABLE, USER, type Reply } from '@/common/login/testing';
import { eventBus } from '@/framework/renderer';
import { useAppStore } from '../store/app';
import { useRootStore } from '../store/root';
import { signInWorld } from './testing';

const STORED = { userId: '<7>', sessionId: '<session>' };
const pageResult = { tempSessionId: 'page session', loginState: 0, userCountryCode: 'DE' };
const settle = () => vi.advanceTimersByTimeAsync(1);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('sessionStorage', { removeItem: () => undefined });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

describe('signing in on the page', () => {
  it('leads to the signed-in state of all windows', async () => {
    const { login, account, state, config, sent } = signInWorld();
    const heard = vi.fn();
    eventBus.on('orvane-login', heard);
    await login.browserLogin(pageResult);
    expect(account.getAccountInfo()).toMatchObject({ sessionId: 'session', accessToken: 'token', userInfo: USER });
    expect(state.getItem('my.rzp')).toMatchObject({
      loginUrl: 'https://DE',
      userInfoUrl: 'https://DE/teamspace/api/clientApi',
      logUrl: 'https://root.DE',
    });
    expect(state.getItem('account.userAccountId')).toBe('<7>');
    expect(config.getItem('my.userCountryCode')).toBe('DE');
    expect(useRootStore().userInfo).toEqual(USER);
    expect(useAppStore().isShowMenu).toBe(true);
    expect(sent).toEqual([['sign-data-changed', { userCountryCode: 'DE' }]]);
    expect(heard).toHaveBeenCalledOnce();
  });

  it('waits for the features, which have to hear of it', async () => {
    const world = signInWorld();
    const heard = vi.fn();
    eventBus.on('orvane-login', heard);
    const featuresLoaded = world.holdFeatures();
    const signingIn = world.login.browserLogin(pageResult);
    await settle();
    expect(heard).not.toHaveBeenCalled();
    featuresLoaded();
    await signingIn;
    expect(heard).toHaveBeenCalledOnce();
  });

  it('is dropped when somebody signs out meanwhile', async () => {
    const world = signInWorld();
    const featuresLoaded = world.holdFeatures();
    const signingIn = world.login.browserLogin(pageResult);
    await settle();
    await world.logout.logout('/login');
    featuresLoaded();
    await signingIn;
    expect(world.account.getAT().accessToken).toBe('');
    expect(world.shown).toEqual(['/login']);
  });

  it.each<[loginState: unknown, failure: string | undefined]>([
    [0, undefined],
    [1, undefined],
    [2, undefined],
    [3, 'OV_Login_AddressNotSupport'],
    ['3', undefined],
    [4, 'OV_Login_AddressInconsistent'],
    [5, 'OV_Login_UserBanned'],
    [77, undefined],
    ['', 'OV_FailedObtainLoginInformation'],
    [undefined, 'OV_FailedObtainLoginInformation'],
  ])('with login state %j: %s', async (loginState, failure) => {
    const { login, account, shown } = signInWorld();
    await login.browserLogin({ ...pageResult, loginState });
    expect(shown).toEqual(failure ? [failure, '/loginUnload'] : []);
    expect(account.getAT().accessToken).toBe(failure ? '' : 'token');
  });

  it.each<[title: string, server: Record<string, Reply>, failure: string]>([
    ['no signature', { 'client.front2': UNREACHABLE }, 'GetLoginSignError'],
    ['no token', { 'client.getToken': UNREACHABLE }, 'OV_Login_FailedGetData'],
    ['no profile', { 'client.userinfo': { rtnCode: '0' } }, 'OV_Login_FailedGetData'],
    ['a refusing proxy', { 'client.front2': Object.assign(new Error(), { code: 'EPROXYAUTHFAILED' }) }, 'OV_EPROXYAUTHFAILED'],
    ['a country without servers', { 'client.userinfo': { ...OK, userInfo: { ...USER, userCountryCode: 'ZZ' } } }, 'No server is known for the country "ZZ"'],
  ])('with %s the person is told', async (_title, server, failure) => {
    const { login, account, shown } = signInWorld(server);
    await login.browserLogin(pageResult);
    expect(shown).toEqual([failure, '/loginUnload']);
    expect(account.getAccountInfo()).toMatchObject({ accessToken: '', userInfo: {} });
  });
});

describe("an account of another site", () => {
  const otherSite = { ...OK, sessionId: 'other', accessToken: '', loginState: 6, userInfo: { userCountryCode: 'RU' } };
  const toOtherSite = { ...pageResult, loginState: 6, userCountryCode: 'RU' };

  it('is signed in there, under one guard', async () => {
    const { login, account, requests } = signInWorld({
      'client.login': [otherSite, { ...OK, sessionId: 'new', accessToken: 'new', loginState: 0 }],
    });
    const signingIn = login.login('code');
    while (login.loading) await settle();
    await signingIn;
    const tries = requests.filter(({ method }) => method === 'client.login');
    expect(tries).toMatchObject([
      { authCode: 'code', redirect: 0, address: 'https://default/teamspace/api/clientApi' },
      { authCode: 'other', redirect: 1, address: 'https://RU/teamspace/api/clientApi' },
    ]);
    expect(account.getAT().accessToken).toBe('new');
  });

  it('is tried there once', async () => {
    const { login, methods, shown } = signInWorld({ 'client.login': otherSite });
    await login.browserLogin(toOtherSite);
    while (login.loading) await settle();
    expect(methods().filter((method) => method === 'login')).toHaveLength(1);
    expect(shown).toEqual(['OV_Cross_Site_login', '/loginUnload']);
  });
});

describe('the stored session', () => {
  it.each<[title: string, stored: typeof STORED | '', server: Record<string, Reply>, shown: string[], kept: boolean]>([
    ['signs in', STORED, {}, ['/loading'], true],
    ['is missing', '', {}, ['/loading', '/login'], false],
    ['was revoked', STORED, { 'client.getToken': SESSION_INVALID }, ['/loading', '/login'], false],
    ['can not be read', { ...STORED, sessionId: 'old' }, {}, ['/loading', '/login'], false],
    ['waits for the network', STORED, { 'client.getToken': UNREACHABLE }, ['/loading', 'OV_Login_FailedGetData', '/loginUnload'], true],
    ['waits for the server', STORED, { 'client.front2': { rtnCode: 1 } }, ['/loading', 'GetLoginSignError', '/loginUnload'], true],
    ['waits behind a portal', STORED, { 'client.userinfo': { page: 'html' } }, ['/loading', 'OV_Login_FailedGetData', '/loginUnload'], true],
    ['is of no use', STORED, { 'client.userinfo': { rtnCode: 1 } }, ['/loading', 'OV_Login_FailedGetData', '/loginUnload'], false],
  ])('%s', async (_title, stored, server, shown, kept) => {
    const world = signInWorld(server);
    world.state.setItem('account.orvane-account-session', stored);
    await world.login.resumeSession();
    await settle();
    expect(world.shown).toEqual(shown);
    expect(world.login.hasLocalAccountSession()).toBe(kept);
  });

  it('outlives features that can not be loaded', async () => {
    const world = signInWorld();
    world.state.setItem('account.orvane-account-session', STORED);
    world.features = Promise.reject(new Error('OV_Login_InitError'));
    await world.login.resumeSession();
    await settle();
    expect(world.shown).toEqual(['/loading', 'OV_Login_InitError', '/loginUnload']);
    expect(world.login.hasLocalAccountSession()).toBe(true);
  });

  it("keeps what the account's country allows", async () => {
    const world = signInWorld();
    const blocklist = [{ id: 'onlineclass.recording', state: 1 }];
    await world.login.browserLogin({ ...pageResult, blocklist });
    world.account.setAccountInfo({ blocklist: [] });
    world.state.setItem('account.orvane-account-session', STORED);
    await world.login.autoLogin();
    expect(world.account.getAccountInfo().blocklist).toEqual(blocklist);
  });

  it('is tried again from the offline page', async () => {
    const world = signInWorld({ 'client.getToken': [UNREACHABLE, { ...OK, sessionId: 'session', accessToken: 'late' }] });
    world.state.setItem('account.orvane-account-session', STORED);
    await world.login.resumeSession();
    await settle();
    await world.login.retry();
    await settle();
    expect(world.account.getAT().accessToken).toBe('late');
  });

  it.each<[title: string, away: string, shown: string[]]>([
    ['signs in by itself when the servers return', 'client.front2', ['/loading', 'GetLoginSignError', '/loginUnload', '/loading']],
    ['waits for the person when they answered all the time', 'client.userinfo', ['/loading', 'OV_Login_FailedGetData', '/loginUnload']],
  ])('%s', async (_title, away, shown) => {
    const world = signInWorld({ [away]: UNREACHABLE });
    world.state.setItem('account.orvane-account-session', STORED);
    await world.login.resumeSession();
    await vi.advanceTimersByTimeAsync(60_000);
    Object.assign(world.replies, signInWorld().replies);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(world.shown).toEqual(shown);
  });

  it('stays untouched when the account client module has another account', async () => {
    const world = signInWorld();
    Object.assign(world.accountSDK, { status: 'OAUTH_OK', same: 'OAUTH_IS_NOT_LOGIN' });
    world.state.setItem('account.orvane-account-session', STORED);
    expect(await world.login.autoLogin()).toBeNull();
    expect(world.login.hasLocalAccountSession()).toBe(true);
    expect(world.methods()).toEqual([]);
  });
});

describe('"Log in"', () => {
  const showsPage = [
    'show-login-view',
    'https://account.example/?redirect_uri=https%3A%2F%2Fdefault%2Fpclogin&lang=en_US',
    'https%3A%2F%2Fdefault%2Fpclogin',
  ];

  it.each([
    ['shows the page without the account client module', 'OAUTH_SERVICE_IS_NOT_INSTALL', 'OAUTH_OK', ['/loading'], showsPage],
    ['waits for the account client module', 'OAUTH_OK', 'OAUTH_IS_NOT_LOGIN', ['/loading', '/guide'], undefined],
    ['shows the page when the module can not sign in', 'OAUTH_OK', 'OAUTH_OTHER_ERROR', ['/loading'], showsPage],
  ])('%s', async (_title, status, signIn, shown, page) => {
    const world = signInWorld();
    Object.assign(world.accountSDK, { status, signIn });
    await world.login.goQuandorLoginCS();
    await settle();
    expect(world.shown).toEqual(shown);
    expect(world.sent).toEqual([['before-login'], ...(page ? [page] : [])]);
    expect(useAppStore().loginSDKStatus).toBe(shown.includes('/guide'));
  });

  it('finishes a sign-in that waited for the terms, or tells why it can not', async () => {
    const world = signInWorld({ 'client.queryAgreementV2': { ...OK, signInfo: [] } });
    world.state.setItem('my.signAgreementInfo', [{ userId: '<somebody else>', country: 'DE' }]);
    await world.login.browserLogin(pageResult);
    expect(world.shown).toEqual(['/agreement']);
    expect(world.account.getAT().accessToken).toBe('');

    const parked = world.state.getItem('my.StoreUserAgrSignInfo');
    await world.login.goQuandorLoginCS();
    await settle();
    expect(world.account.getAT().accessToken).toBe('token');
    expect(world.methods().at(-2)).toBe('signAgreementV2');

    world.shown.length = 0;
    world.state.setItem('my.StoreUserAgrSignInfo', { ...parked!, userInfo: { ...USER, userCountryCode: '' } } as typeof parked & object);
    await world.login.goQuandorLoginCS();
    await settle();
    expect(world.shown).toEqual(['/loading', 'No server is known for the country ""', '/loginUnload']);
  });

  it('shows no terms for a sign-in that ended while they were looked up', async () => {
    let answer: (reply: Reply) => void = () => undefined;
    const late = new Promise<Reply>((resolve) => (answer = resolve)) as unknown as Reply;
    const world = signInWorld({ 'client.queryAgreementV2': late });
    world.state.setItem('my.signAgreementInfo', [{ userId: '<somebody else>', country: 'DE' }]);
    const signingIn = world.login.browserLogin(pageResult);
    await settle();
    expect(world.methods().at(-1)).toBe('queryAgreementV2');
    await world.logout.logout('/login');
    answer({ ...OK, signInfo: [] });
    await signingIn;
    expect(world.shown).toEqual(['/login']);
    expect(world.state.getItem('my.StoreUserAgrSignInfo')).toBeFalsy();
  });

  it('leaves nothing of a sign-in whose owner refuses the terms', async () => {
    const world = signInWorld({ 'client.queryAgreementV2': { ...OK, signInfo: [] } });
    world.state.setItem('my.signAgreementInfo', [{ userId: '<somebody else>', country: 'DE' }]);
    await world.login.browserLogin(pageResult);
    world.login.refuseTerms();
    expect(world.state.getItem('my.StoreUserAgrSignInfo')).toBe(false);
  });
});

describe('notices of the account client module', () => {
  it.each<[code: number | string, authCode: string | undefined, shown: string[], token: string]>([
    [0, undefined, ['/login'], ''],
    ['1', 'code', ['/loading'], 'token'],
    [1, '', [], ''],
    [2, undefined, ['/login'], ''],
    [8, undefined, ['/loginUnload'], ''],
    ['x', undefined, ['/loginUnload'], ''],
  ])('%j with code %j', async (code, authCode, shown, token) => {
    const world = signInWorld();
    await world.login.pivracoreCallback(code, authCode);
    expect(world.shown).toEqual(shown);
    expect(world.account.getAT().accessToken).toBe(token);
    expect(world.accountSDK.signIns).toBe(authCode === '' ? 1 : 0);
  });

  it('are left alone while a sign-in runs', async () => {
    const world = signInWorld();
    const signingIn = world.login.login('code');
    await world.login.pivracoreCallback(1, 'another');
    await world.login.pivracoreCallback(0);
    await signingIn;
    expect(world.methods().filter((method) => method === 'login')).toHaveLength(1);
    expect(world.account.getAT().accessToken).toBe('token');
  });
});

describe('staying signed in', () => {
  const PERIOD = 55 * 60 * 1000;

  it('renews token and profile every 55 minutes', async () => {
    const world = signInWorld();
    await world.login.browserLogin(pageResult);
    const heard: string[] = [];
    for (const event of ['orvane-refreshToken', 'orvane-loginSns'] as const) eventBus.on(event, () => heard.push(event));
    world.replies['client.getToken'] = { ...OK, sessionId: 'session', accessToken: 'renewed' };
    world.replies['client.userinfo'] = { ...OK, userInfo: { ...USER, nickName: 'Helena' } };
    await vi.advanceTimersByTimeAsync(PERIOD);
    expect(world.account.getAT().accessToken).toBe('renewed');
    expect(useRootStore().userInfo.nickName).toBe('Helena');
    expect(heard).toEqual(['orvane-refreshToken', 'orvane-loginSns']);
  });

  it('renews at once after the computer has slept, while its timers rested', async () => {
    const world = signInWorld();
    await world.login.browserLogin(pageResult);
    world.replies['client.getToken'] = { ...OK, sessionId: 'session', accessToken: 'renewed' };
    vi.setSystemTime(Date.now() + PERIOD);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(world.account.getAT().accessToken).toBe('renewed');
  });

  it('keeps the session when the server fails in another way, and asks again the next time', async () => {
    const world = signInWorld();
    await world.login.browserLogin(pageResult);
    world.replies['client.getToken'] = { rtnCode: 1 };
    await vi.advanceTimersByTimeAsync(PERIOD + 10_000);
    world.replies['client.getToken'] = { ...OK, sessionId: 'session', accessToken: 'renewed' };
    await vi.advanceTimersByTimeAsync(PERIOD + 10_000);
    expect([world.account.getAT().accessToken, world.shown]).toEqual(['renewed', []]);
  });

  it('waits for servers that are away, and renews as soon as they answer', async () => {
    const world = signInWorld();
    await world.login.browserLogin(pageResult);
    world.replies['client.getToken'] = UNREACHABLE;
    world.replies['client.front2'] = UNREACHABLE;
    await vi.advanceTimersByTimeAsync(3 * PERIOD);
    expect([world.account.getAT().accessToken, world.shown]).toEqual(['token', []]);
    world.replies['client.front2'] = { ...OK, sign: 'sign' };
    world.replies['client.getToken'] = { ...OK, sessionId: 'session', accessToken: 'renewed' };
    await vi.advanceTimersByTimeAsync(10_000);
    expect([world.account.getAT().accessToken, world.shown]).toEqual(['renewed', []]);
  });

  it('asks to sign in again where the server refuses the session', async () => {
    const world = signInWorld();
    await world.login.browserLogin(pageResult);
    world.replies['client.getToken'] = SESSION_INVALID;
    world.requests.length = 0;
    await vi.advanceTimersByTimeAsync(3 * PERIOD);
    expect(world.methods().filter((method) => method === 'getToken')).toHaveLength(1);
    expect(new Set(world.shown)).toEqual(new Set(['expired']));
  });

  it('ends with the sign-out, whose late answers change nothing', async () => {
    const world = signInWorld();
    await world.login.browserLogin(pageResult);
    let answer: (reply: Reply) => void = () => undefined;
    world.replies['client.getToken'] = new Promise<Reply>((resolve) => (answer = resolve)) as unknown as Reply;
    const refreshing = world.refreshAT('conference').catch((error: Error) => error.message);
    await world.logout.logout('/login');
    answer({ ...OK, sessionId: 'session', accessToken: 'late' });
    expect(await refreshing).toBe('Signed out meanwhile');
    expect(world.account.getAccountInfo()).toMatchObject({ sessionId: '', accessToken: '', userInfo: {} });
    world.requests.length = 0;
    await vi.advanceTimersByTimeAsync(2 * PERIOD);
    expect(world.requests).toEqual([]);
    expect(world.shown).toEqual(['/login']);
  });
});

describe('signing out', () => {
  it.each<[title: string, reply: Reply]>([
    ['with the server', OK],
    ['from a session that the server has forgotten', SESSION_INVALID],
    ['without a network', UNREACHABLE],
  ])('%s leaves nothing behind', async (_title, reply) => {
    const world = signInWorld({ 'client.logout': reply });
    await world.login.browserLogin(pageResult);
    world.state.setItem('account.orvane-account-session', STORED);
    let tokenOfListener = '';
    eventBus.on('orvane-logout', () => {
      throw new Error('A feature fails');
    });
    eventBus.on('orvane-logout', () => void (tokenOfListener = world.account.getAT().accessToken));
    await Promise.all([world.logout.logout('/login'), world.logout.logout()]);
    expect(tokenOfListener).toBe('token');
    expect(world.account.getAccountInfo()).toMatchObject({ sessionId: '', accessToken: '', userInfo: {}, sid: 0 });
    expect(world.login.hasLocalAccountSession()).toBe(false);
    expect(useRootStore().userInfo).toEqual({});
    expect(world.methods().filter((method) => method === 'logout')).toHaveLength(1);
  });
});
