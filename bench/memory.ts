import { setTimeout as delay } from 'node:timers/promises';
import { compare, median, type Print } from './report';
import { Windows } from './windows';

const ROUNDS = 3;

/** Until a window that nobody uses has tidied up, in milliseconds. */
const REST = 15_000;

/** Controller, browser and main window at rest. */
export async function run(print: Print): Promise<void> {
  const windows = await Windows.prepare();
  const client: number[] = [];
  const empty: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Both at once: what they share with other programs of the machine then counts alike.
    const open = [await windows.client(), await windows.empty()] as const;
    await delay(REST);
    client.push(open[0].memory());
    empty.push(open[1].memory());
    for (const window of open) await window.close();
  }
  await windows.remove();
  print(
    compare({
      measure: 'memory of the controller and the main window at rest',
      value: median(client),
      against: 'the same browser with an empty window',
      baseline: median(empty),
      unit: 'MB',
      aim: { more: 150 },
    }),
  );
}
