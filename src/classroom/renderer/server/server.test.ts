/*
 * Sends the classroom's requests to a service that is started once for all the tests, and checks
 * how they behave with old tokens, broken answers, a sign-out midway and a missing group sign-in.
 * Each test begins with a new store and a new session for the same account. The sender is wrapped
 * so that `sent` holds every request that goes out, repeats included, while `asked` holds the
 * names of what the renderer asks the main process. Counting in these two lists shows the retries
 * that a caller of `api` can't see. Faults live in the shared service, so they are cleared after
 * each test.
 */
import { createPinia, setActivePinia } from 'pinia';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { clientApiWorld } from '@/common/login/testing';
import { MAIN_EVENTS } from '@/common/messages';
import { fixSysConfig } from '@/common/sysConfig';
import { readDeviceWith } from '@/framework/common/device';
import { connectHttp, type OutgoingRequest } from '@/framework/common/http';
import { send } from '@/framework/main/http/send';
import { dev } from '@/main/environment/dev';
import { startService, type Service } from '../../../../service';
import { testClient } from '../../../../service/testing';
import { api } from './api';
import { classroomApiPaths as paths } from './api/paths';
import { forgetPerson, initClassroom } from './connection';
import { useClassroomStore } from './store';

/**
 * `vi.mock` is moved above the imports, so a list that its factory uses has to be hoisted with it.
 */
const asked = vi.hoisted(() => [] as string[]);
vi.mock('@/platform/runtime/renderer', () => ({
  runtime: { ask: async ({ name }: { name: string }) => (asked.push(name), ''), send: () => undefined },
}));

let service: Service;
let world: ReturnType<typeof clientApiWorld>;
let sent: OutgoingRequest[];

/**
 * Compares only the end of the path, so host and query don't matter and a bare name such as
 * `getGroupInfo` is enough.
 */
const times = (path: string) => sent.filter(({ url }) => new URL(url).pathname.endsWith(path)).length;

beforeAll(async () => {
  fixSysConfig(dev());
  // Port 0 lets the system choose a free one; the tests read it from `service.address`.
  service = await startService({ port: 0 });
});
afterAll(() => service.close());
beforeEach(async () => {
  const client = testClient(service.address);
  const { STORE, DES, SNS } = client.addresses;
  readDeviceWith(async () => ({ uuid: 'device', model: '' }));
  setActivePinia(createPinia());
  world = clientApiWorld();
  world.state.setItem('my.rzp', { loginUrl: STORE, userInfoUrl: `${STORE}/teamspace/api/clientApi`, onlineUrl: { DES, SNS } });
  const { userId, ...session } = await client.signIn('lena');
  world.account.setAccountInfo({ ...session, userInfo: { userId } });
  sent = [];
  // Emptied in place, because the mocked runtime holds this very array; `sent` can be replaced, as
  // its readers look the variable up each time.
  asked.length = 0;
  // Notes the request before sending it, so one that fails is counted too.
  connectHttp({ send: (request) => (sent.push(request), send(request)) });
});
afterEach(() => {
  forgetPerson();
  service.control.clearFaults();
});

describe('an access token that is too old', () => {
  test('is renewed, and the request sent once more', async () => {
    service.control.accounts.ageTokens('lena');
    expect(await api.getTeacher()).toMatchObject({ result: { resultCode: 0 }, approveStatus: 1 });
    // The refused request and its repeat with the renewed token.
    expect(times(paths.getTeacher)).toBe(2);
  });

  test('of a session that has ended fails the request, and the person is asked to sign in', async () => {
    service.control.accounts.revokeSessions('lena');
    await expect(api.getTeacher()).rejects.toThrow();
    // Without a new token there is no second try.
    expect(times(paths.getTeacher)).toBe(1);
    expect(asked).toContain(MAIN_EVENTS.MAY_ASK_TO_RELOGIN.name);
  });
});

test.each([
  ['a status', { status: 401 }],
  ['nothing', { body: '' }],
  ['a page', { body: '<html>Sign in to the network</html>' }],
  ['a cut line', { refuse: true }],
])('%s in place of an answer is an error', async (_case, fault) => {
  // The fault holds for every path below `/classroom/`, so it meets the token request as well as
  // the teacher's.
  service.control.fault({ path: '/classroom/', ...fault });
  await expect(initClassroom()).rejects.toThrow();
  await expect(api.getTeacher()).rejects.toThrow(/^get teacher Application Status (fail|timeout)$/);
});

test('what arrives after signing out is nobody’s', async () => {
  const late = initClassroom();
  // Signing out must fall between the request and its answer, so this looks every millisecond for
  // the request to have left.
  await vi.waitFor(() => expect(times(paths.getCsrfTokenUrl)).toBe(1), { interval: 1 });
  world.account.setAccountInfo({ accessToken: '', sessionId: '', userInfo: {} });
  forgetPerson();
  await expect(late).rejects.toThrow();
  expect(useClassroomStore().csrfToken).toBe('');
});

test('changes carry the anti-forgery token, and nothing that goes elsewhere', async () => {
  await initClassroom();
  await api.enterSection({ sectionId: service.control.classroom.nextLesson().id });
  const { csrfToken } = useClassroomStore();
  expect(sent.at(-1)!.headers).toMatchObject({ 'x-qx-csrftoken': csrfToken, 'x-qx-language': expect.any(String) });
  await api.loginSNS();
  // `arrayContaining` with one pattern matches if a single header fits, so its negation means that
  // no header begins with `x-qx`.
  expect(Object.keys(sent.at(-1)!.headers)).not.toEqual(expect.arrayContaining([expect.stringMatching(/^x-qx/)]));
});

test('a group service that goes on asking for a sign-in is given one', async () => {
  const { userId = '' } = world.account.getAccountInfo().userInfo;
  service.control.fault({ path: '/sns/SNS/client/IGroup/', body: { resultCode: 1002 } });
  await expect(api.getClassGroupInfo(userId, '1')).rejects.toThrow('get group info fail');
  // Ask, sign in, ask again, then give up: the fault is still there at the second try, and no
  // further round follows.
  expect([times('getGroupInfo'), times('loginSNS')]).toEqual([2, 1]);
});
