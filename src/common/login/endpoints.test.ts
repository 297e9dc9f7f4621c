import { describe, expect, it } from 'vitest';
import { clientApiWorld, OK, SESSION_INVALID, UNREACHABLE, type Reply } from './testing';

const tokens = { sessionId: 's', accessToken: 'a' };

describe('the client API', () => {
  it('gets what each method asks for', async () => {
    const { endpoints, requests } = clientApiWorld();
    await endpoints.requestUserInfo('a');
    await endpoints.queryAgreement({ ...tokens, countryCode: 'DE' });
    await endpoints.getAT({ ...tokens, sign: 'x' });
    await endpoints.clientLogout('a', 's');
    await endpoints.requestSign({ locale: 'en_US', accountZone: 'DE' });
    const [userinfo, agreement, token, logout, front] = requests;
    expect(userinfo).toMatchObject({ method: 'client.userinfo', code: '', net: 1, accessToken: 'a' });
    expect(agreement).toMatchObject({
      serviceType: '35',
      authorization: '{"serviceToken":"s","accessToken":"a"}',
      request:
        '%7B%22agrInfo%22:%5B%7B%22agrType%22:280,%22branchId%22:2,%22country%22:%22DE%22%7D,' +
        '%7B%22agrType%22:10120,%22branchId%22:2,%22country%22:%22DE%22%7D%5D%7D',
    });
    expect(token).toMatchObject({ authorization: '{"serviceToken":"s","accessToken":"a"}', clientId: '1', sign: 'x' });
    expect(logout).toMatchObject({ authorization: '{"accessToken":"a","serviceToken":"s"}', code: '0000' });
    expect(Object.keys(front!).slice(0, 9)).toEqual([
      'locale', 'accountZone', 'timeZone', 'version', 'versionCode', 'method', 'gmsSupport', 'vexoApiLevel', 'resolution',
    ]);
  });

  type World = ReturnType<typeof clientApiWorld>;
  const operations = {
    userinfo: ({ endpoints }: World) => endpoints.requestUserInfo('a'),
    getToken: ({ endpoints }: World) => endpoints.getAT({ ...tokens, sign: '' }),
    login: ({ endpoints }: World) => endpoints.clientLogin('code', '', 0),
    logout: ({ endpoints }: World) => endpoints.clientLogout('a', 's'),
    getSettings: ({ endpoints }: World) => endpoints.getUserSettings(tokens),
    setSettings: ({ endpoints }: World) => endpoints.setUserSettings({ ...tokens, status: 1 }),
  };

  it.each<[keyof typeof operations, Reply, string]>([
    ['userinfo', { rtnCode: '0' }, 'OV_Login_FailedGetData'],
    ['getToken', SESSION_INVALID, 'OV_SessionId_Invalid'],
    ['getToken', { rtnCode: 1 }, 'OV_Login_FailedGetData'],
    ['getToken', UNREACHABLE, 'OV_Login_FailedGetData'],
    ['login', SESSION_INVALID, 'OV_FailedObtainLoginInformation'],
    ['logout', SESSION_INVALID, 'succeeds'],
    ['logout', { rtnCode: 1 }, 'OV_Login_LogOutError'],
    ['getSettings', { rtnCode: 1, settings: {} }, 'succeeds'],
    ['getSettings', OK, 'getUserSetting failed'],
    ['setSettings', OK, 'setUserSetting failed'],
  ])('%s answered with %j: %s', async (method, reply, outcome) => {
    const world = clientApiWorld({ [`client.${method}`]: reply });
    const ended = await operations[method](world).then(() => 'succeeds', (error: Error) => error.message);
    expect(ended).toBe(outcome);
  });

  it('stays where its first request went until it is moved', async () => {
    const { endpoints, state, requests } = clientApiWorld();
    await endpoints.requestUserInfo('a');
    state.setItem('my.rzp', { loginUrl: 'https://new', userInfoUrl: 'https://new/api' });
    await endpoints.requestUserInfo('a');
    // The account's site keeps the name.
    await endpoints.updateNickname({ ...tokens, nickName: 'Lena' });
    endpoints.updateLoginRequestUrl();
    await endpoints.requestUserInfo('a');
    const [first, own] = ['https://default/teamspace/api/clientApi', 'https://new/api'];
    expect(requests.map(({ address }) => address)).toEqual([first, first, own, own]);
  });
});

describe('the request signature', () => {
  it('is fetched once for a language and a country', async () => {
    const { signService, requests } = clientApiWorld();
    const asked = async (step: () => unknown) => {
      requests.length = 0;
      await step();
      return requests.map(({ locale, accountZone }) => [locale, accountZone]);
    };
    expect(await asked(() => signService.getSign())).toEqual([['en_US', 'US']]);
    expect(await asked(() => signService.getSign())).toEqual([]);
    expect(await asked(() => signService.getSign('de_DE'))).toEqual([['de_DE', 'US']]);
    expect(await asked(() => signService.getSign())).toEqual([['en_US', 'US']]);
    signService.updateUserCountryCode('US');
    expect(await asked(() => signService.getSign())).toEqual([]);
    signService.updateUserCountryCode('DE');
    expect(await asked(() => signService.getSign())).toEqual([['en_US', 'DE']]);
  });

  it('is never one for a country that has changed meanwhile', async () => {
    const { signService, requests } = clientApiWorld();
    const fetching = signService.getSign();
    signService.updateUserCountryCode('DE');
    await fetching;
    await signService.getSign();
    expect(requests.map(({ accountZone }) => accountZone)).toEqual(['US', 'DE']);
  });
});
