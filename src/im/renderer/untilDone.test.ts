import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UntilDone } from './untilDone';

const MINUTE = 60_000;

/** Of each try: its task, and how many were under way then. */
let tries: [task: string, running: number][];
let running: number;
let tasks: UntilDone<string>;

beforeEach(async () => {
  vi.useFakeTimers();
  [tries, running] = [[], 0];
  // A server that takes requests and answers none.
  const work = async (task: string) => {
    tries.push([task, ++running]);
    await new Promise((resolve) => setTimeout(resolve, 10_000));
    running--;
    return false;
  };
  const database = { queryVersion: async () => [], setVersion: async () => undefined };
  tasks = new UntilDone('tasks', database as never, String, work);
  for (const task of ['a', 'b', 'c']) void tasks.do(task);
  await vi.advanceTimersByTimeAsync(10_000);
  tries.length = 0;
});
afterEach(() => vi.useRealTimers());

test('a server that hangs is asked for one thing at a time, and more and more rarely', async () => {
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(tries.every(([, together]) => together === 1)).toBe(true);
  expect(tries.length).toBeGreaterThan(9);
  expect(tries.length).toBeLessThan(30);
});

test('what one person has left undone is never done for the next', async () => {
  await vi.advanceTimersByTimeAsync(5000);
  expect(tries).toEqual([['a', 1]]);
  tasks.end();
  void tasks.do('theirs');
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(tries.slice(1).filter(([task]) => task !== 'theirs')).toEqual([]);
});

test.each([
  ['while it waits for its turn', 2050],
  ['while the server has it', 2150],
])('what takes back an older task %s is done last', async (_, after) => {
  const done: string[] = [];
  let isAway = true;
  const work = async (task: string) => {
    await new Promise((resolve) => setTimeout(resolve, task === 'person block' ? 300 : 100));
    if (!isAway) done.push(task);
    return !isAway;
  };
  const database = { queryVersion: async () => [], setVersion: async () => undefined };
  tasks = new UntilDone('tasks', database as never, (task) => task.split(' ')[0]!, work);
  for (const task of ['group', 'person block']) void tasks.do(task);
  await vi.advanceTimersByTimeAsync(300);
  isAway = false;
  await vi.advanceTimersByTimeAsync(after - 200);
  void tasks.do('person unblock');
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(done.filter((task) => task.startsWith('person')).at(-1)).toBe('person unblock');
});
