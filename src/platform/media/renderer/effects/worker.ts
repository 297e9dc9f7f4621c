import type { CameraEffects } from '../types';
import type { Order, Report } from './messages';
import { Retoucher } from './retoucher';

/** The page has a line to this worker, as to a port. */
const page = self as unknown as MessagePort;
const report = (message: Report) => page.postMessage(message);
const failed = (error: unknown) => report({ kind: 'failed', message: String(error) });

const retoucher = new Retoucher();
let latest = 0;
/** None before the first ones can be applied: nobody sees what they are to hide. */
let effects: CameraEffects | undefined;

async function apply(number: number, wanted: CameraEffects): Promise<void> {
  latest = number;
  await retoucher.prepare(wanted);
  if (number === latest) effects = wanted;
  report({ kind: 'applied', number });
}

const retouched = () =>
  new TransformStream<VideoFrame, VideoFrame>({
    async transform(frame, next) {
      if (effects) next.enqueue(await retoucher.retouch(frame, effects));
      frame.close();
    },
  });

page.onmessage = ({ data }: MessageEvent<Order>) => {
  if (data.kind === 'effects') apply(data.number, data.effects).catch(failed);
  else data.pictures.pipeThrough(retouched()).pipeTo(data.changed).catch(failed);
};
