import { ON_AIR, PACKET, PACKET_HEAD, STREAM_OVER, type PacketKind } from '../../common/streamPackets';

/** Milliseconds from a lost connection to the next try. */
const PAUSE = 500;
/** Milliseconds by which words may come late before pictures have to wait. */
const LONGEST_DELAY = 800;
/** The same for a server that doesn't tell what has arrived: seconds of pictures that may wait here. */
const LONGEST_QUEUE = 1;
/** Sounds that are remembered while they are under way: 20 seconds. */
const MOST_UNDER_WAY = 1000;

/** The way to the server, over however many connections. */
export class Sender {
  #socket?: WebSocket;
  #timer?: ReturnType<typeof setTimeout>;
  readonly #headers = new Map<PacketKind, Uint8Array>();
  /** The time of the whole picture with which a connection begins, after the headers. */
  #start?: number;
  /** The server has got it. */
  isOnAir = false;
  #isOver = false;
  /** Sounds of which the server hasn't told yet that they have arrived, and when they were sent. */
  #underWay: { time: number; sent: number }[] = [];
  /** The fewest milliseconds that the way there and back has taken. None while the server has told of no sound. */
  #way?: number;
  #opening = 0;

  /** `begins`: a whole picture is needed. `onAir`: the server has got one. `lost`: it gets nothing any more. */
  constructor(
    private readonly url: string,
    private readonly events: { begins(): void; onAir(): void; lost(): void },
  ) {
    this.#connect();
  }

  get isOpen(): boolean {
    return this.#socket?.readyState === WebSocket.OPEN;
  }

  /** Words come late, however long the way is, and pictures have to wait. `bitrate`: thousand bits of these a second. */
  isLate(bitrate: number): boolean {
    // Nothing is known of the line yet.
    if (this.#start !== undefined && !this.isOnAir) return true;
    if (this.#way === undefined) return this.#socket!.bufferedAmount > (LONGEST_QUEUE * bitrate * 1000) / 8;
    const [oldest] = this.#underWay;
    return oldest !== undefined && performance.now() - oldest.sent - this.#way > LONGEST_DELAY;
  }

  /** `time`: milliseconds. */
  send(kind: PacketKind, time: number, data: Uint8Array): void {
    const isHeader = kind === PACKET.PICTURE_HEADER || kind === PACKET.SOUND_HEADER;
    if (isHeader) this.#headers.set(kind, data);
    if (!this.isOpen) return;
    if (kind === PACKET.WHOLE_PICTURE && this.#start === undefined) {
      this.#start = time;
      for (const [header, content] of this.#headers) this.#write(header, time, content);
    }
    // Busy computers bring sounds late. What was said before the first picture has no place.
    if (this.#start === undefined || (kind === PACKET.SOUND && time < this.#start)) return;
    if (kind === PACKET.SOUND) this.#underWay.push({ time: Math.trunc(time), sent: performance.now() });
    if (this.#underWay.length > MOST_UNDER_WAY) this.#underWay.shift();
    this.#write(kind, time, data);
  }

  /** The stream is over. */
  async stop(): Promise<void> {
    this.#isOver = true;
    clearTimeout(this.#timer);
    const socket = this.#socket;
    if (!socket || !this.isOpen) return;
    await new Promise((resolve) => {
      socket.onclose = resolve;
      socket.close(STREAM_OVER);
    });
  }

  #connect(): void {
    const socket = new WebSocket(this.url);
    this.#socket = socket;
    this.#start = undefined;
    this.#underWay = [];
    this.#way = undefined;
    const start = performance.now();
    socket.onopen = () => {
      this.#opening = performance.now() - start;
      this.events.begins();
    };
    socket.onmessage = ({ data }) => {
      if (data !== ON_AIR) return this.#arrived(Number(data));
      this.isOnAir = true;
      this.events.onAir();
    };
    socket.onclose = () => {
      this.isOnAir = false;
      if (this.#isOver) return;
      this.events.lost();
      this.#timer = setTimeout(() => this.#connect(), PAUSE);
    };
  }

  #arrived(time: number): void {
    const index = this.#underWay.findIndex((sound) => sound.time === time);
    const sound = this.#underWay[index];
    if (!sound) return;
    this.#underWay.splice(0, index + 1);
    // Pictures may have been in front of each sound so far, but of nothing while the connection was opened.
    this.#way = Math.min(this.#way ?? this.#opening, performance.now() - sound.sent);
  }

  #write(kind: PacketKind, time: number, data: Uint8Array): void {
    const packet = new Uint8Array(PACKET_HEAD + data.length);
    const head = new DataView(packet.buffer);
    head.setUint8(0, kind);
    head.setUint32(1, time);
    packet.set(data, PACKET_HEAD);
    this.#socket!.send(packet);
  }
}
