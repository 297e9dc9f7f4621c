import { Pages } from './pages';
import { compare, type Print } from './report';

/** How many pictures a camera gives while the room is blurred, against the camera alone. */
export async function run(print: Print): Promise<void> {
  const pages = await Pages.start({ switches: [['use-fake-device-for-media-stream']] });
  const { blurred, bare } = await pages.run('effects');
  await pages.close();
  print(
    compare({
      measure: 'from one picture of the camera to the next, with the room blurred',
      value: blurred!,
      baseline: bare!,
      unit: 'ms',
      against: 'the same camera without effects',
      // At least nine tenths of the pictures.
      aim: { times: 1.11 },
    }),
  );
}
