import { LIVE_STREAM, type CdnLiveInfo } from '../../common/lives';
import type { BroadcastOptions } from '../broadcast';
import type { Broadcast, BroadcastLayout, MediaLogger, Source } from '../types';
import { LIVE_STREAM_REFUSED, WHOLE, type CdnLiveConverter, type LiveCastResult, type TranscodeOptions } from './types';
import { DONE, UNREACHED } from './results';

export interface StreamParts {
  openBroadcast(options: BroadcastOptions): Broadcast;
  log: MediaLogger;
}

interface StreamOptions extends StreamParts {
  /** Whether the server lets a stream begin, or has ended it. */
  ask(request: { streamId: number; stopStream: boolean }): Promise<LiveCastResult<never>>;
  sound(): MediaStreamTrack;
  sourceOf(uid: number): Source | undefined;
  changed(stream: { streamId: number; isOnAir: boolean }): void;
}

/** Thousand bits a second: more than that can't be heard. Players wait for sound with a shared screen, too, but nobody hears it. */
const MOST_SOUND = 64;
const UNHEARD = 8;

/** Encoders take even sizes only. Students tell layouts apart by the width, which is always even. */
const even = (size: number) => Math.max(2, 2 * Math.floor(size / 2));

function layoutOf({ audioOptions, videoOptions }: TranscodeOptions, sourceOf: (uid: number) => Source | undefined): BroadcastLayout {
  const { canvas, frameRate, bitrate, layout } = videoOptions;
  return {
    width: even(canvas.width),
    height: even(canvas.height),
    background: `#${canvas.color.toString(16).padStart(6, '0')}`,
    frameRate,
    bitrate,
    soundBitrate: Math.min(audioOptions.bitrate, MOST_SOUND),
    pictures: layout
      .toSorted((a, b) => a.region.zIndex - b.region.zIndex)
      .map(({ rtcStreamUid, placeholderImageUrl, region: { xPos, yPos, width, height, renderMode } }) => ({
        source: sourceOf(Number(rtcStreamUid)),
        isWhole: renderMode === WHOLE,
        placeholder: placeholderImageUrl,
        x: xPos,
        y: yPos,
        width,
        height,
      })),
  };
}

/** The tutor's streams to all who watch. */
export class Streams {
  readonly #addresses = new Map<number, string>();
  readonly #running = new Map<number, Broadcast>();

  constructor(private readonly options: StreamOptions) {}

  /** Takes the addresses that the server has given. */
  learn(infos: readonly CdnLiveInfo[]): void {
    for (const { streamId, cdnLivePush } of infos) if (cdnLivePush) this.#addresses.set(streamId, cdnLivePush.pushUrl);
  }

  async update({ streamId, stopStream, transcodeOptions }: CdnLiveConverter): Promise<LiveCastResult<never>> {
    const url = this.#addresses.get(streamId);
    if (!url) return { code: LIVE_STREAM_REFUSED, msg: 'The server takes no such stream of this device' };
    const { ask, openBroadcast, sound, sourceOf, changed, log } = this.options;
    let running = this.#running.get(streamId);
    if (stopStream || !transcodeOptions) {
      const answer = await ask({ streamId, stopStream: true });
      if (answer.code !== DONE.code) return answer;
      // It may have begun meanwhile.
      running = this.#running.get(streamId);
      this.#running.delete(streamId);
      await running?.stop();
      return DONE;
    }
    if (!running) {
      const answer = await ask({ streamId, stopStream: false });
      if (answer.code !== DONE.code) return answer;
      // Another layout may have come meanwhile.
      running = this.#running.get(streamId);
    }
    const isHeard = streamId === LIVE_STREAM.CAMERA;
    const broadcast =
      running ?? openBroadcast({ url, sound: sound(), isHeard, log, changed: (isOnAir) => changed({ streamId, isOnAir }) });
    this.#running.set(streamId, broadcast);
    const layout = layoutOf(transcodeOptions, sourceOf);
    if (streamId === LIVE_STREAM.SCREEN) layout.soundBitrate = UNHEARD;
    if (await broadcast.show(layout)) return DONE;
    // One that has been on air comes back by itself.
    if (!running && this.#running.get(streamId) === broadcast) {
      this.#running.delete(streamId);
      broadcast.close();
    }
    return UNREACHED;
  }

  close(): void {
    for (const broadcast of this.#running.values()) broadcast.close();
    this.#running.clear();
  }
}
