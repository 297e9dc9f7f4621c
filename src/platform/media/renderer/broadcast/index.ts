import { partsOf } from '../trackParts';
import type { Broadcast, BroadcastLayout, MediaLogger, Source } from '../types';
import type { Order, Report } from './messages';
import BroadcastWorker from './worker?worker&inline';

/** Milliseconds that a stream's end may take. */
const LONGEST_END = 5_000;
/** The same for a layout's first picture: on slow computers it takes its time, and another try would begin from nothing. */
const LONGEST_START = 15_000;
/** Pieces of sound that may wait while a busy computer draws: some seconds. */
const WAITING_SOUNDS = 500;

export interface BroadcastOptions {
  /** Where the server takes the stream: `ws` or `wss`. */
  url: string;
  sound: MediaStreamTrack;
  /** People listen to it now: while its sound comes late, others' pictures wait. */
  isHeard?: boolean;
  log: MediaLogger;
  /** It is on air, or nothing gets through any more until it has come back by itself. */
  changed?(isOnAir: boolean): void;
}

/** Pictures and sounds go from their devices to a worker, which does all the work. */
export function openBroadcast({ url, sound, isHeard = false, log, changed }: BroadcastOptions): Broadcast {
  const worker = new BroadcastWorker();
  const sources = new Map<Source, { number: number; end(): void }>();
  const waiting = new Map<number, (isShown: boolean) => void>();
  let layouts = 0;
  let followed = 0;
  let isStopped = () => {};
  const tell = (order: Order, parts?: ReadableStream) => worker.postMessage(order, parts ? [parts] : []);

  worker.onmessage = ({ data }: MessageEvent<Report>) => {
    if (data.kind === 'failed') log.error('A broadcast:', data.message);
    else if (data.kind === 'stopped') isStopped();
    else if (data.kind === 'air') changed?.(data.isOnAir);
    else waiting.get(data.number)?.(true);
  };
  worker.onerror = ({ message }) => log.error('A broadcast has failed:', message);
  const sounds = partsOf<AudioData>(sound, WAITING_SOUNDS);
  tell({ kind: 'open', url, sound: sounds, isHeard }, sounds);

  function follow(source: Source): number {
    const known = sources.get(source);
    if (known) return known.number;
    const number = ++followed;
    let track: MediaStreamTrack | undefined;
    const look = () => {
      if (track === source.track) return;
      track = source.track;
      const pictures = track && partsOf<VideoFrame>(track);
      tell({ kind: 'source', source: number, pictures }, pictures);
    };
    sources.set(source, { number, end: source.onChange(look) });
    look();
    return number;
  }

  function forget(source: Source): void {
    const { number, end } = sources.get(source)!;
    end();
    sources.delete(source);
    tell({ kind: 'source', source: number });
  }

  const close = () => {
    for (const { end } of sources.values()) end();
    for (const answer of waiting.values()) answer(false);
    worker.terminate();
  };

  return {
    show({ pictures, ...canvas }: BroadcastLayout) {
      const number = ++layouts;
      for (const source of [...sources.keys()]) if (!pictures.some((each) => each.source === source)) forget(source);
      const numbered = pictures.map(({ source, ...place }) => ({ ...place, source: source && follow(source) }));
      tell({ kind: 'show', number, layout: { ...canvas, pictures: numbered } });
      return new Promise((resolve) => {
        const answer = (isShown: boolean) => {
          clearTimeout(timer);
          waiting.delete(number);
          resolve(isShown);
        };
        const timer = setTimeout(() => answer(false), LONGEST_START);
        waiting.set(number, answer);
      });
    },
    async stop() {
      await new Promise<void>((resolve) => {
        isStopped = resolve;
        setTimeout(resolve, LONGEST_END);
        tell({ kind: 'stop' });
      });
      close();
    },
    close,
  };
}
