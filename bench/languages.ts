import { Pages } from './pages';
import { compare, median, type Print } from './report';

const ROUNDS = 25;

const CHINESE = 'engine:zh_CN';
/** Of all languages its texts take the most room. */
const HINDI = 'engine:hi_IN';

/**
 * What the language engine with every text of the client adds to a page: Chinese is shown, English stands behind it.
 * Its memory is held against the same texts beside an idle engine.
 */
export async function run(print: Print): Promise<void> {
  const pages = await Pages.start({ switches: [['enable-precise-memory-info'], ['js-flags', '--expose-gc']] });
  const times: Record<string, number[]> = {};
  const heaps: Record<string, number> = {};
  for (let round = 0; round < ROUNDS; round++) {
    for (const name of ['plain', 'texts', CHINESE, HINDI]) {
      const { time, heap } = await pages.run(name);
      (times[name] ??= []).push(time!);
      heaps[name] = heap!;
    }
  }
  await pages.close();

  print(
    compare({
      measure: 'start of a page with the language engine',
      value: median(times[CHINESE]!),
      against: 'without it',
      baseline: median(times.plain!),
      unit: 'ms',
      aim: { more: 30 },
    }),
  );
  print(
    compare({
      measure: 'what the largest language adds to it',
      value: median(times[HINDI]!) - median(times.plain!),
      against: 'what Chinese adds',
      baseline: median(times[CHINESE]!) - median(times.plain!),
      unit: 'ms',
      aim: { times: 1.5 },
    }),
  );
  print(
    compare({
      measure: 'memory of the engine with the texts of two languages',
      value: heaps[CHINESE]! - heaps.plain!,
      against: 'its code and the bare texts',
      baseline: heaps.texts! - heaps.plain!,
      unit: 'MB',
      aim: { times: 2 },
    }),
  );
}
