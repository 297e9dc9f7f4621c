import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { clientApiWorld } from '@/common/login/testing';
import { BI_NAMESPACE, BI_REPORTER } from '@/framework/common/reporter';
import { injector } from '@/framework/renderer';
import { useClassroomStore } from '../../server/store';
import { createCallRoll } from './callRoll';

const { api, exportFile, toasts } = vi.hoisted(() => ({
  api: { startCallRoll: vi.fn(), getLastCallRoll: vi.fn(), getCallRollResult: vi.fn() },
  exportFile: vi.fn(),
  toasts: [] as string[],
}));
vi.mock('../../server/api', () => ({ api }));
vi.mock('../../components/alertDialog', () => ({
  $alertDialog: ({ signal }: { signal: AbortSignal }) => new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(new Error('cancel')))),
}));
vi.mock('@/ui/exportFile', () => ({ exportFile }));
vi.mock('@/ui/toast', () => ({ toast: (text: string) => toasts.push(text) }));

const answer = (resultCode: number, members = {}) => ({ result: { resultCode, resultDesc: '' }, ...members });
const running = (respondedCount: number, leftTime: number) =>
  answer(0, { status: 1, ongoingCallRoll: { callRollId: '5', totalCount: 9, respondedCount, leftTime } });

let scope: EffectScope;
let callRoll: ReturnType<typeof createCallRoll>;
let store: ReturnType<typeof useClassroomStore>;

beforeEach(() => {
  vi.useFakeTimers();
  toasts.length = 0;
  setActivePinia(createPinia());
  clientApiWorld();
  for (const namespace of [undefined, BI_NAMESPACE]) injector.register(BI_REPORTER, { report: vi.fn() }, { overwrite: true }, namespace);
  store = useClassroomStore();
  scope = effectScope();
  callRoll = scope.run(createCallRoll)!;
});
afterEach(() => {
  scope.stop();
  vi.useRealTimers();
});

const seen = () => [store.callRollStatus, store.teacherSeconds, callRoll.result.respondedCount];

test('a sign-in that this window has not begun is followed from its first answer on, and only forward', async () => {
  api.startCallRoll.mockResolvedValue(answer(1076107008));
  api.getLastCallRoll.mockResolvedValueOnce(running(5, 40)).mockResolvedValueOnce(running(4, 41)).mockResolvedValueOnce(running(6, 38));
  await callRoll.start();
  await vi.advanceTimersByTimeAsync(0);
  expect([seen(), toasts]).toEqual([[1, 40, 5], ['KVT_Liveportal_teacherSign_Ongoing']]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen()).toEqual([1, 40, 5]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen()).toEqual([1, 38, 6]);

  const finishedCallRoll = { callRollId: '5', totalCount: 9, respondedCount: 7, onlineCount: 8, finishTime: '2026-12-21T10:00:00Z' };
  api.getLastCallRoll.mockResolvedValue(answer(0, { status: 2, finishedCallRoll }));
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen()).toEqual([2, 38, 7]);
  const asked = api.getLastCallRoll.mock.calls.length;
  await vi.advanceTimersByTimeAsync(5000);
  expect(api.getLastCallRoll).toHaveBeenCalledTimes(asked);
});

test('the question whether to end a sign-in goes with it', async () => {
  store.callRollStatus = 1;
  const asked = callRoll.end();
  store.callRollStatus = 2;
  await asked;
  expect(callRoll.isOpen).toBe(false);
});

test('a list that the server refuses is no file', async () => {
  store.roomName = 'Algebra';
  api.getCallRollResult.mockResolvedValue({ data: new TextEncoder().encode(JSON.stringify(answer(-65533))) });
  await callRoll.exportList();
  expect([exportFile.mock.calls, toasts]).toEqual([[], ['KVT_Liveportal_teacherSign_Exportfail']]);
  const sheet = new Uint8Array([0xd0, 0xcf]);
  api.getCallRollResult.mockResolvedValue({ data: sheet });
  await callRoll.exportList();
  expect(exportFile).toHaveBeenCalledWith(sheet, 'Algebra.xls');
});
