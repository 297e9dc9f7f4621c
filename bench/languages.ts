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
      // What the page before has left behind isn't this one's.
      heaps[name] = Math.min(heap!, heaps[name] ?? Infinity);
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
  /** Milliseconds, where nothing disturbed it: a few, which the median of a busy machine would hide. */
  const added = (name: string) => Math.min(...times[name]!) - Math.min(...times.plain!);
  print(
    compare({
      measure: 'what the largest language adds to it',
      value: added(HINDI),
      against: 'what Chinese adds',
      baseline: added(CHINESE),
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
