import { createHmac } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import { LIVE_STREAM, type CdnLiveInfo } from '@/platform/media/common/lives';
import type { Recorder } from '../recordings';
import type { Place } from '../room';
import { FEW_PICTURES, LiveStream } from './stream';

export const PUSH_PATH = '/push';
export const PLAY_PATH = '/play';

const KNOWN = Object.values(LIVE_STREAM) as number[];
/** The recording is for nobody to watch before the lesson has ended. */
const WATCHED: number[] = [LIVE_STREAM.CAMERA, LIVE_STREAM.SCREEN];

/** The streams of all lessons. An address is for one place, and ends with it. It can't be guessed. */
export class Streams {
  readonly #streams = new Map<string, LiveStream>();
  #brokenUntil = 0;

  /** `secret` outlives the service, and so the addresses do. `record` is asked for each stream that is for the recording. */
  constructor(
    private readonly secret: string,
    private readonly record: (liveId: string) => Recorder | undefined,
  ) {}

  /** What the one at that place learns of the streams of a live. `server`: the live server's address. */
  describe(liveId: string, server: string, { uid, isTutor }: Place): CdnLiveInfo[] {
    const play = WATCHED.filter((streamId) => this.#streams.get(`${liveId}/${streamId}`)?.isOnAir).map((streamId) => ({
      streamId,
      cdnLivePlay: { playUrls: [{ playFormat: 'FLV' as const, url: server + this.#sign(PLAY_PATH, liveId, streamId, uid) }] },
    }));
    if (!isTutor) return play;
    return KNOWN.map((streamId) => ({
      ...play.find((info) => info.streamId === streamId),
      streamId,
      cdnLivePush: {
        pushUrl: server.replace(/^http/, 'ws') + this.#sign(PUSH_PATH, liveId, streamId, uid),
        rtcMedia: { mediaUid: uid },
      },
    }));
  }

  /** Takes a sender. `url`: what it has asked for, below the server's address. */
  receive(url: string, sender: WebSocket, isTutor: (liveId: string, uid: number) => boolean): void {
    const { liveId, streamId, uid } = this.#read(url);
    if (!liveId || !isTutor(liveId, uid) || Date.now() < this.#brokenUntil) {
      sender.terminate();
      return;
    }
    const name = `${liveId}/${streamId}`;
    let stream = this.#streams.get(name);
    if (!stream) {
      const recorder = streamId === LIVE_STREAM.RECORD ? this.record(liveId) : undefined;
      const mostPictures = streamId === LIVE_STREAM.CAMERA ? FEW_PICTURES : undefined;
      this.#streams.set(name, (stream = new LiveStream(() => this.#streams.delete(name), recorder, mostPictures)));
    }
    stream.receive(sender);
  }

  /** Answers false when there is nothing to watch at the address. */
  serve(url: string, viewer: ServerResponse, placeOf: (liveId: string, uid: number) => Place | undefined): boolean {
    const { liveId = '', streamId, uid } = this.#read(url);
    const stream = this.#streams.get(`${liveId}/${streamId}`);
    const place = placeOf(liveId, uid);
    if (!stream?.isOnAir || !place || Date.now() < this.#brokenUntil) return false;
    viewer.writeHead(200, { 'content-type': 'video/x-flv', 'cache-control': 'no-store', 'access-control-allow-origin': '*' });
    stream.serve(viewer);
    place.viewers.add(viewer);
    viewer.once('close', () => place.viewers.delete(viewer));
    return true;
  }

  /** One stream, all of a live, or all. */
  end(liveId?: string, streamId?: number): void {
    for (const [name, stream] of [...this.#streams]) {
      const [live, id] = name.split('/');
      if ((liveId ?? live) === live && (streamId ?? Number(id)) === Number(id)) stream.end();
    }
  }

  /** Nothing gets through for so many milliseconds. */
  break(duration: number): void {
    this.#brokenUntil = Date.now() + duration;
    for (const stream of this.#streams.values()) stream.break();
  }

  #sign(path: string, liveId: string, streamId: number, uid: number): string {
    const signed = `${path}?live=${liveId}&stream=${streamId}&uid=${uid}`;
    return `${signed}&key=${createHmac('sha256', this.secret).update(signed).digest('base64url')}`;
  }

  #read(url: string): { liveId?: string; streamId?: number; uid: number } {
    const { pathname, searchParams } = new URL(url, 'http://localhost');
    const [liveId = '', streamId, uid] = ['live', 'stream', 'uid'].map((name) => searchParams.get(name) ?? '');
    const isSigned = url === this.#sign(pathname, liveId, Number(streamId), Number(uid));
    return isSigned ? { liveId, streamId: Number(streamId), uid: Number(uid) } : { uid: 0 };
  }
}
