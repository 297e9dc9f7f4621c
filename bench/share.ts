/*
 * Runs the page `share` and prints its two medians side by side. If the bare connections took 200
 * ms, ours would meet the aim with up to 300 ms.
 */
import { Pages } from './pages';
import { compare, type Print } from './report';

/** How soon others see what changes on a shared screen. */
export async function run(print: Print): Promise<void> {
  const pages = await Pages.start({ switches: [['allow-loopback-in-peer-connection'], ['use-fake-device-for-media-stream']] });
  const { ours, bare } = await pages.run('share');
  await pages.close();
  print(
    compare({
      measure: "from a change on the shared screen to the viewer's picture",
      value: ours!,
      baseline: bare!,
      unit: 'ms',
      against: 'the same stream between two bare connections',
      aim: { times: 1.5 },
    }),
  );
}
