import { makeVideo } from './video';

export interface Order {
  pieces: string[];
  file: string;
}

/** A program of its own, for one video: noting where everything stands in a long one keeps a program busy for seconds. */
process.once('message', async ({ pieces, file }: Order) => {
  const isMade = await makeVideo(pieces, file);
  process.send!(isMade, () => process.exit());
});
// The next service begins anew.
process.once('disconnect', () => process.exit());
