import { expect, test } from 'vitest';
import { Lines } from './lines';

test('in a line one thing is done after the other, also behind one that fails, and other lines go on', async () => {
  const lines = new Lines();
  const began: string[] = [];
  const ends: Record<string, (error?: Error) => void> = {};
  const work = (line: string, name: string) =>
    lines.take(line, () => {
      began.push(name);
      return new Promise<void>((resolve, reject) => (ends[name] = (error) => (error ? reject(error) : resolve())));
    });
  const [first, second, other] = [work('ann', 'first'), work('ann', 'second'), work('ben', 'other')];
  await Promise.resolve();
  expect([began, lines.lengthOf('ann')]).toEqual([['first', 'other'], 2]);
  ends.first!(new Error('No'));
  await expect(first).rejects.toThrow('No');
  expect(began).toEqual(['first', 'other', 'second']);
  ends.second!();
  ends.other!();
  await Promise.all([second, other]);
  expect(lines.lengthOf('ann')).toBe(0);
});
