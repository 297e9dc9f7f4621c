import type { ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import { ON_AIR, PACKET, PACKET_HEAD, STREAM_OVER, type PacketKind } from '@/platform/media/common/streamPackets';
import type { Recorder } from '../recordings';
import { LONGEST_HEADER } from '../recordings/packets';
import { FLV_HEAD, picture, pictureHeader, sound, soundHeader } from './flv';

/** Milliseconds for which viewers wait for a lost sender. */
const PATIENCE = 10_000;
/** Milliseconds of sound after which its sender hears that it has arrived. */
const ANSWERED = 200;
/** Milliseconds between the last packet of one connection and the first of the next. */
const GAP = 40;
/** Bytes that may wait for a viewer. Who takes too little goes on with the next whole picture. */
const LONGEST_QUEUE = 1_000_000;
/** The same for the pictures of a stream with words, which come first. */
export const FEW_PICTURES = 50_000;
/** Milliseconds by which a sender's time may be ahead of the service's: the first picture may have come late. */
const MOST_AHEAD = 60_000;
/** Bytes that are kept for newcomers. Whoever sends more without a whole picture is no camera. */
const MOST_KEPT = 30_000_000;
/** Packets that newcomers get. */
const MOST_PACKETS = 1000;
/** Packets of one sender after which others have their turn: of tiny ones a hundred thousand may be there at once. */
const LONGEST_TURN = 1000;

/** Passes on what one sender sends. */
export class LiveStream {
  #sender?: WebSocket;
  /** Viewers, and whether they are waiting for a whole picture. Sound goes on meanwhile. */
  readonly #viewers = new Map<ServerResponse, boolean>();
  #pictureHeader?: Buffer;
  #soundHeader?: Buffer;
  /** Everything from the last whole picture on: so newcomers see something at once. */
  #latest: Buffer[] = [];
  #kept = 0;
  /** What is added to the sender's times; none before its first whole picture. */
  #shift?: number;
  #lastTime = 0;
  /** By a clock that nobody sets. */
  readonly #begun = performance.now();
  /** The sender's time of the latest sound of which it has heard. */
  #answered = 0;
  #patience?: NodeJS.Timeout;

  /** `ended` is told when nobody sends any more. `mostPictures`: bytes that may wait for a viewer before pictures are left out. */
  constructor(
    private readonly ended: () => void,
    private readonly recorder?: Recorder,
    private readonly mostPictures = LONGEST_QUEUE,
  ) {}

  get isOnAir(): boolean {
    return this.#latest.length > 0;
  }

  /** A newer sender takes the place of the one before. */
  receive(sender: WebSocket): void {
    this.#sender?.close();
    this.#sender = sender;
    this.#shift = undefined;
    clearTimeout(this.#patience);
    let count = 0;
    sender.on('message', (packet: Buffer) => {
      if (++count % LONGEST_TURN === 0) {
        sender.pause();
        setImmediate(() => sender.resume());
      }
      if (this.#sender === sender && packet.length > PACKET_HEAD) this.#take(packet);
    });
    sender.on('close', (code) => {
      if (this.#sender !== sender) return;
      this.#sender = undefined;
      if (code === STREAM_OVER) this.end();
      else this.#patience = setTimeout(() => this.end(), PATIENCE);
    });
  }

  serve(viewer: ServerResponse): void {
    viewer.on('close', () => this.#viewers.delete(viewer));
    for (const part of [FLV_HEAD, this.#pictureHeader!, this.#soundHeader, ...this.#latest]) if (part) viewer.write(part);
    this.#viewers.set(viewer, false);
  }

  /** All connections end, as if the network had failed. */
  break(): void {
    this.#sender?.terminate();
    for (const viewer of this.#viewers.keys()) viewer.destroy();
  }

  end(): void {
    clearTimeout(this.#patience);
    this.#sender?.close();
    this.#sender = undefined;
    for (const viewer of this.#viewers.keys()) viewer.end();
    this.#latest = [];
    this.recorder?.close();
    this.ended();
  }

  #take(packet: Buffer): void {
    const kind = packet.readUInt8(0) as PacketKind;
    const sent = packet.readUInt32BE(1);
    const data = packet.subarray(PACKET_HEAD);
    if (kind === PACKET.PICTURE_HEADER || kind === PACKET.SOUND_HEADER) {
      if (data.length > LONGEST_HEADER) return this.#sender?.terminate();
      const time = this.#lastTime;
      if (kind === PACKET.PICTURE_HEADER) this.#tellAll((this.#pictureHeader = pictureHeader(time, data)));
      else this.#tellAll((this.#soundHeader = soundHeader(time, data)));
      this.recorder?.write({ kind, time, data });
      return;
    }
    const isWhole = kind === PACKET.WHOLE_PICTURE;
    if (isWhole && this.#pictureHeader && this.#shift === undefined) {
      this.#shift = this.isOnAir ? this.#lastTime + GAP - sent : -sent;
      this.#sender!.send(ON_AIR);
    }
    if (this.#shift === undefined || (kind === PACKET.SOUND && !this.#soundHeader)) return;
    const time = this.#timeOf(sent);
    if (time === undefined) {
      this.#sender?.terminate();
      return;
    }
    if (isWhole) {
      this.#latest = [];
      this.#kept = 0;
    }
    this.#pass(kind, kind === PACKET.SOUND ? sound(time, data) : picture(time, data, isWhole));
    this.recorder?.write({ kind, time, data });
    if (kind === PACKET.SOUND) this.#answer(sent);
  }

  /** Whoever doesn't read gets no more answers. */
  #answer(sent: number): void {
    if (Math.abs(sent - this.#answered) < ANSWERED || this.#sender?.bufferedAmount !== 0) return;
    this.#answered = sent;
    this.#sender.send(String(sent));
  }

  /** Nothing for one that is still to come. */
  #timeOf(sent: number): number | undefined {
    const time = Math.max(0, sent + this.#shift!);
    if (time > performance.now() - this.#begun + MOST_AHEAD) return undefined;
    this.#lastTime = Math.max(this.#lastTime, time);
    return time;
  }

  /** Headers are for those who wait, too. */
  #tellAll(header: Buffer): void {
    for (const viewer of this.#viewers.keys()) viewer.write(header);
  }

  #pass(kind: PacketKind, tag: Buffer): void {
    // On a narrow line there may be words alone for minutes. Of them nobody needs the old ones.
    if (this.#latest.length === MOST_PACKETS) {
      this.#latest.length = 1;
      this.#kept = 0;
    }
    this.#kept += tag.length;
    if (this.#kept > MOST_KEPT) {
      this.#sender?.terminate();
      return;
    }
    this.#latest.push(tag);
    for (const [viewer, isWaiting] of this.#viewers) {
      const { writableLength: queue } = viewer;
      if (kind === PACKET.SOUND) {
        if (queue <= LONGEST_QUEUE) viewer.write(tag);
        continue;
      }
      const isFull = queue > this.mostPictures;
      if (isFull !== isWaiting && (isFull || kind === PACKET.WHOLE_PICTURE)) this.#viewers.set(viewer, isFull);
      if (!this.#viewers.get(viewer)) viewer.write(tag);
    }
  }
}
