import { expect, it } from 'vitest';
import { claimInstance } from './singleInstance';

it('tells a running client of a second start, which takes the place of one that is ending', async () => {
  const folder = `/nowhere/${process.pid}`;
  const first = (await claimInstance(folder, []))!;
  const heard: string[][] = [];
  first.onSecondStart((args) => heard.push(args));
  expect(await claimInstance(folder, ['--uninstall'])).toBeNull();
  expect(heard).toEqual([['--uninstall']]);

  first.onSecondStart(() => {
    setImmediate(first.release);
    return false;
  });
  const second = await claimInstance(folder, []);
  expect(second).not.toBeNull();
  second!.release();
});
