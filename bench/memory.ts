import { setTimeout as delay } from 'node:timers/promises';
import { compare, median, type Print } from './report';
import { Windows } from './windows';

const ROUNDS = 3;

/** Until a window that nobody uses has tidied up, in milliseconds. */
const REST = 15_000;

/** Controller, browser and main window at rest. */
export async function run(print: Print): Promise<void> {
  const client: number[] = [];
  const empty: number[] = [];
  await Windows.lend(async (windows) => {
    for (let round = 0; round < ROUNDS; round++) {
      // Both at once: what they share with other programs of the machine then counts alike.
      const ours = windows.client();
      const bare = windows.empty();
      await delay(REST);
      client.push(ours.memory());
      empty.push(bare.memory());
      await ours.close();
      await bare.close();
    }
  });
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
