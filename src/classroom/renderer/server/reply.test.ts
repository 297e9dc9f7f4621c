import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, nextTick, ref } from 'vue';
import type { Answer } from '../../common/records';
import { classroomEventBus } from './eventBus';
import { useReply } from './reply';

vi.mock('@/ui/inSight', () => ({ useInSight: () => isInSight }));

const isInSight = ref(true);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('addEventListener', vi.fn());
  vi.stubGlobal('removeEventListener', vi.fn());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a page shows the newest answer that has come, and asks whenever there may be another one', async () => {
  let answers: ((name?: string) => void)[] = [];
  const ask = () =>
    new Promise<Answer & { name: string }>((resolve, reject) =>
      answers.push((name) => (name ? resolve({ result: { resultCode: 0, resultDesc: '' }, name }) : reject(new Error('timeout')))),
    );
  const scope = effectScope();
  const { reply, trouble } = scope.run(() => useReply(ask))!;
  /** Each gives what is shown after the answers to all that was asked for since, last one first. */
  const shown = async (...names: (string | undefined)[]) => {
    const given = answers;
    answers = [];
    expect(given).toHaveLength(names.length);
    given.map((answer, at) => () => answer(names[at])).reverse().forEach((answer) => answer());
    await vi.advanceTimersByTimeAsync(0);
    return reply.value?.name ?? trouble.value;
  };
  const move = async (isThere: boolean) => {
    isInSight.value = isThere;
    await nextTick();
  };

  expect(await shown(undefined)).toBe('KVT_Liveportal_Connected_Failed');
  await vi.advanceTimersByTimeAsync(5000);
  expect(await shown('first')).toBe('first');

  await move(false);
  classroomEventBus.emit('change-unanswered');
  expect(await shown()).toBe('first');
  await move(true);
  classroomEventBus.emit('change-unanswered');
  expect(await shown('old', 'second')).toBe('second');

  await move(false);
  await move(true);
  expect(await shown(undefined)).toBe('second');
  expect(trouble.value).toBe('');
  await vi.advanceTimersByTimeAsync(5000);
  expect(await shown('third')).toBe('third');
  scope.stop();
});
