import { beforeEach, expect, test } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { readDeviceWith } from '@/framework/common/device';
import { connectHttp } from '@/framework/common/http';
import { requestDeskData } from './deskData';
import { signService } from './login/services';

let world: ReturnType<typeof clientApiWorld>;
let sent: { url: string; fields: URLSearchParams }[];
let reply: object;

beforeEach(() => {
  world = clientApiWorld();
  world.account.setAccountInfo({ sessionId: 'session', accessToken: 'token' });
  readDeviceWith(async () => ({ uuid: 'device', model: '' }));
  signService.getSign = async () => 'sign';
  sent = [];
  reply = { rtnCode: 0, layoutData: [] };
  connectHttp({
    async send({ url, body }) {
      sent.push({ url, fields: new URLSearchParams(String(body)) });
      return { status: 200, statusText: '', headers: {}, data: JSON.stringify(reply) };
    },
  });
});

test('the desk and the team templates come from the address of the moment', async () => {
  for (const [kind, address] of [[undefined, 'https://one/'], ['team', 'https://two/']] as const) {
    world.state.setItem('my.rzp', { userInfoUrl: address });
    expect(await requestDeskData(kind)).toEqual([]);
  }
  expect(sent.map(({ url, fields }) => [url, fields.get('uri')])).toEqual([
    ['https://one/', 'Fennick_tab_myDesk'],
    ['https://two/', 'teamtemplates'],
  ]);
  expect(sent[0]!.fields.get('authorization')).toBe('{"serviceToken":"session","accessToken":"token"}');
});

test('nothing comes without a signature, or of a refusal', async () => {
  world.state.setItem('my.rzp', { userInfoUrl: 'https://one/' });
  reply = { rtnCode: 7, layoutData: [] };
  expect(await requestDeskData()).toBeUndefined();
  signService.getSign = async () => '';
  expect(await requestDeskData()).toBeUndefined();
  expect(sent).toHaveLength(1);
});
