import { openTrack, partsOf } from '../trackParts';
import type { CameraEffects, MediaLogger } from '../types';
import type { Order, Report } from './messages';
import EffectsWorker from './worker?worker';

/** The pictures of a track, changed. Nothing comes before the first effects are there. */
export interface ChangedPictures {
  readonly track: MediaStreamTrack;
  /** Answers true once every picture has these effects, false where nothing comes any more. */
  apply(effects: CameraEffects): Promise<boolean>;
  close(): void;
}

interface Listener {
  /** Nothing comes any more, and no `apply` is there to answer so. */
  broken(): void;
  log: MediaLogger;
}

export function changePictures(original: MediaStreamTrack, { broken, log }: Listener): ChangedPictures {
  const worker = new EffectsWorker();
  const track = openTrack();
  const waiting = new Map<number, (isDone: boolean) => void>();
  let number = 0;
  const order = (message: Order, parts: Transferable[] = []) => worker.postMessage(message, parts);

  const failed = (reason: string) => {
    log.error('The effects of a camera have failed:', reason);
    if (!waiting.size) broken();
    for (const answer of waiting.values()) answer(false);
    waiting.clear();
  };
  worker.onerror = ({ message }) => failed(message);
  worker.onmessage = ({ data }: MessageEvent<Report>) => {
    if (data.kind === 'failed') return failed(data.message);
    waiting.get(data.number)?.(true);
    waiting.delete(data.number);
  };
  const pictures = partsOf<VideoFrame>(original, 1);
  order({ kind: 'open', pictures, changed: track.writable }, [pictures, track.writable]);

  return {
    track,
    apply: (effects) =>
      new Promise((resolve) => {
        waiting.set(++number, resolve);
        order({ kind: 'effects', number, effects });
      }),
    close() {
      worker.terminate();
      track.stop();
      for (const answer of waiting.values()) answer(false);
    },
  };
}
