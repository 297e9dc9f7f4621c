import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { clientApiWorld } from '@/common/login/testing';
import { useClassroomStore } from '../../server/store';
import { createStudentSignIn } from './studentSignIn';

const { api, $alertDialog } = vi.hoisted(() => ({ api: { getLastCallRoll: vi.fn(), respondCallRoll: vi.fn() }, $alertDialog: vi.fn() }));
vi.mock('../../server/api', () => ({ api }));
vi.mock('../../components/alertDialog', () => ({ $alertDialog }));
vi.mock('@/ui/toast', () => ({ toast: () => undefined }));
// The real one takes a time of its own.
vi.mock('@/common/sha256', () => ({ sha256: async (text: string) => text }));

const answer = (members = {}) => ({ result: { resultCode: 0, resultDesc: '' }, ...members });
const running = (callRollId: string) => answer({ status: 1, ongoingCallRoll: { callRollId, leftTime: 30 } });

let scope: EffectScope;

beforeEach(() => {
  vi.useFakeTimers();
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key), setItem: (key: string, value: string) => kept.set(key, value) });
  setActivePinia(createPinia());
  clientApiWorld();
  api.getLastCallRoll.mockReset();
});
afterEach(() => {
  scope.stop();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const later = () => vi.advanceTimersByTimeAsync(2000);
async function comeIn() {
  scope = effectScope();
  const signIn = scope.run(createStudentSignIn)!;
  await later();
  return signIn;
}

test('a lost request costs nobody the sign-in', async () => {
  api.getLastCallRoll.mockResolvedValueOnce(answer({ status: 0 }));
  const signIn = await comeIn();
  api.getLastCallRoll.mockRejectedValueOnce(new Error('timeout')).mockResolvedValue(running('1'));
  useClassroomStore().callRoll = { action: 'START' };
  await later();
  expect(signIn.state.isOpen).toBe(true);
});

test('who has signed in and comes back is asked no more, until the next one', async () => {
  api.getLastCallRoll.mockResolvedValue(running('1'));
  api.respondCallRoll.mockResolvedValue(answer());
  await (await comeIn()).respond();
  scope.stop();
  expect((await comeIn()).state.isOpen).toBe(false);
  scope.stop();
  api.getLastCallRoll.mockResolvedValue(running('2'));
  expect((await comeIn()).state.isOpen).toBe(true);
});

test('an answer that comes after the next sign-in has begun is none to that one', async () => {
  api.getLastCallRoll.mockResolvedValue(running('1'));
  const signIn = await comeIn();
  let arrive!: (reply: object) => void;
  api.respondCallRoll.mockReturnValue(new Promise((resolve) => (arrive = resolve)));
  const responded = signIn.respond();
  api.getLastCallRoll.mockResolvedValue(running('2'));
  useClassroomStore().callRoll = { action: 'START' };
  await later();
  arrive(answer());
  await responded;
  await later();
  expect(signIn.state).toMatchObject({ isOpen: true, isAnswered: false });
  scope.stop();
  expect((await comeIn()).state.isOpen).toBe(true);
});

test('the question whether to close a sign-in goes with it, and stands in the way of no other', async () => {
  $alertDialog.mockImplementation(({ signal }: { signal: AbortSignal }) => new Promise((_resolve, reject) => (signal.onabort = reject)));
  api.getLastCallRoll.mockResolvedValue(running('1'));
  const signIn = await comeIn();
  const closed = signIn.close();
  api.getLastCallRoll.mockResolvedValue(answer({ status: 0 }));
  useClassroomStore().callRoll = { action: 'START' };
  await closed;
  expect(signIn.state.isOpen).toBe(false);

  api.getLastCallRoll.mockResolvedValue(running('2'));
  useClassroomStore().callRoll = { action: 'START' };
  await later();
  const closedAgain = signIn.close();
  await vi.advanceTimersByTimeAsync(30_000);
  await closedAgain;
  expect(signIn.state.isOpen).toBe(false);
});
