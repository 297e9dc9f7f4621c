import { setImmediate as letOthersGo } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Turns } from './turns';

test('whoever keeps the service busy waits for others, whose requests come later', async () => {
  const turns = new Turns();
  const done: string[] = [];
  const work = (person: string) =>
    turns.take(person, () => {
      for (const end = performance.now() + 20; performance.now() < end; );
      done.push(person);
    });
  const all = Array.from({ length: 20 }, () => work('busy'));
  await work('other');
  expect(done.length).toBeLessThan(5);
  await Promise.all(all);
  expect(done).toHaveLength(21);
});

test('a request that fails takes its turn like any other', async () => {
  const turns = new Turns();
  const fail = () => {
    throw new Error('No');
  };
  const both = [turns.take('ann', fail), turns.take('ann', () => 'yes')];
  expect(await Promise.allSettled(both)).toMatchObject([{ status: 'rejected' }, { value: 'yes' }]);
});

test('who has others told again and again waits, and not those who are told', async () => {
  const turns = new Turns();
  for (let time = 0; time < 50; time++) turns.use('ann', () => turns.tell());
  expect(turns.pauseOf('ann')).toBe(0);
  for (let time = 0; time < 100; time++) turns.use('ann', () => turns.tell());
  expect(turns.pauseOf('ann')).toBeGreaterThan(0);
  expect(turns.pauseOf('ben')).toBe(0);
});

test('one person has one turn, over however many connections, and the next one after the others', async () => {
  const turns = new Turns();
  const work = (person: string) =>
    turns.use(person, () => {
      for (const end = performance.now() + 15; performance.now() < end; );
    });
  work('ann');
  work('ann');
  expect(turns.pauseOf('ann')).toBeGreaterThan(0);
  expect(turns.pauseOf('ben')).toBe(0);
  await letOthersGo();
  expect(turns.pauseOf('ann')).toBe(0);
});
