/*
 * Starts the client and the same browser with an empty window in turn, and compares the medians of
 * their times.
 */
import { compare, median, type Print } from './report';
import { type OpenWindow, Windows } from './windows';

/**
 * Odd, so the median is the fifth of nine sorted times.
 */
const ROUNDS = 9;

/** From the start of the controller's process until the main window can be used. */
export async function run(print: Print): Promise<void> {
  const client: number[] = [];
  const empty: number[] = [];
  await Windows.lend(async (windows) => {
    for (let round = 0; round < ROUNDS; round++) {
      client.push(await timeOf(windows.client()));
      empty.push(await timeOf(windows.empty()));
    }
  });
  print(
    compare({
      measure: 'start until the main window can be used',
      value: median(client),
      against: 'the same browser with an empty window',
      baseline: median(empty),
      unit: 'ms',
      aim: { times: 1.6 },
    }),
  );
}

async function timeOf(window: OpenWindow): Promise<number> {
  // Read first, as the window has to be open for it; closing then keeps two starts from
  // overlapping.
  const time = await window.painted();
  await window.close();
  return time;
}
