import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { readDeviceWith } from '@/framework/common/device';
import { connectHttp } from '@/framework/common/http';
import { eventBus } from '@/framework/renderer';
import { useRouterStore } from '../store/router';

// The dialogs of the sign-in need a page.
vi.mock('../login/commonUtil', () => ({ alertReLogin: () => undefined }));

const DAY = 24 * 60 * 60 * 1000;
const feedback = { routerKey: 'feedback_pageUrl', routerUrl: 'https://feedback', routerName: 'Feedback' };
const GOOD = {
  'client.front2': { rtnCode: 0, sign: 'sign' },
  'client.getConfig': { rtnCode: 0, configs: [{ key: 'PC_FeedBackLogServerSecretKey', value: 'key' }, { key: 'other', value: 1 }] },
  'client.routerList': { rtnCode: 0, routers: [feedback] },
};

let replies: Record<string, object>;
let asked: string[];
const settle = () => vi.advanceTimersByTimeAsync(1);

beforeEach(async () => {
  vi.useFakeTimers();
  replies = { ...GOOD };
  asked = [];
  setActivePinia(createPinia());
  eventBus.removeAllListeners();
  readDeviceWith(async () => ({ uuid: 'device', model: '' }));
  connectHttp({
    async send({ body }) {
      const method = new URLSearchParams(String(body)).get('method')!;
      asked.push(method);
      return { status: 200, statusText: '', headers: {}, data: JSON.stringify(await replies[method]) };
    },
  });
  const { installPreset } = await import('./index');
  installPreset();
});
afterEach(() => void vi.useRealTimers());

function signedIn() {
  const world = clientApiWorld();
  world.state.setItem('my.rzp', { loginUrl: 'https://store', userInfoUrl: 'https://store/api' });
  world.account.setAccountInfo({ sessionId: 'session', accessToken: 'token' });
  return world;
}

it('keeps what the client uses of both lists, from the sign-in to the sign-out', async () => {
  const { state } = signedIn();
  eventBus.emit('orvane-localeChage');
  expect(asked).toEqual([]);
  eventBus.emit('orvane-login');
  await settle();
  expect(state.getItem('my.commonConfig')).toEqual({ PC_FeedBackLogServerSecretKey: 'key' });
  expect(state.getItem('my.routerList')).toEqual({ feedback_pageUrl: feedback, about_functionIntroduce: {} });
  expect(useRouterStore()).toMatchObject({ entries: { feedback_pageUrl: feedback }, isLoading: false });

  const fetches = () => asked.filter((method) => method === 'client.getConfig').length;
  eventBus.emit('orvane-localeChage');
  await vi.advanceTimersByTimeAsync(DAY);
  expect(fetches()).toBe(3);

  eventBus.emit('orvane-logout');
  await vi.advanceTimersByTimeAsync(DAY);
  eventBus.emit('orvane-localeChage');
  expect(fetches()).toBe(3);
  expect([state.getItem('my.commonConfig'), state.getItem('my.routerList')]).toEqual([{}, {}]);
});

it('keeps the old lists when new ones don’t come, and asks again soon', async () => {
  const { state } = signedIn();
  eventBus.emit('orvane-login');
  await settle();
  Object.assign(replies, { 'client.getConfig': Promise.reject(new Error('away')), 'client.routerList': { rtnCode: 1 } });
  eventBus.emit('orvane-localeChage');
  await settle();
  expect(state.getItem('my.commonConfig')).toEqual({ PC_FeedBackLogServerSecretKey: 'key' });
  expect(useRouterStore()).toMatchObject({ entries: { feedback_pageUrl: feedback }, isLoading: false });

  const renamed = { ...feedback, routerName: '反馈' };
  Object.assign(replies, GOOD, { 'client.routerList': { rtnCode: 0, routers: [renamed] } });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(useRouterStore()).toMatchObject({ entries: { feedback_pageUrl: renamed } });
});

it('drops what arrives after the sign-out', async () => {
  const { state, account } = signedIn();
  let answer: (reply: object) => void = () => undefined;
  replies['client.getConfig'] = new Promise((resolve) => (answer = resolve));
  eventBus.emit('orvane-login');
  await settle();
  eventBus.emit('orvane-logout');
  account.setAccountInfo({ sessionId: '', accessToken: '' });
  answer(GOOD['client.getConfig']);
  await settle();
  expect(state.getItem('my.commonConfig')).toEqual({});
});
