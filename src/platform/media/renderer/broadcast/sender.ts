import { ON_AIR, PACKET, PACKET_HEAD, STREAM_OVER, type PacketKind } from '../../common/streamPackets';

/** Milliseconds from a lost connection to the next try. */
const PAUSE = 500;

/** The way to the server, over however many connections. */
export class Sender {
  #socket?: WebSocket;
  #timer?: ReturnType<typeof setTimeout>;
  readonly #headers = new Map<PacketKind, Uint8Array>();
  /** A connection begins with the headers and a whole picture. */
  #hasBegun = false;
  #isOver = false;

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

  /** Bytes that wait for the network. */
  get queue(): number {
    return this.#socket?.bufferedAmount ?? 0;
  }

  /** `time`: milliseconds. */
  send(kind: PacketKind, time: number, data: Uint8Array): void {
    const isHeader = kind === PACKET.PICTURE_HEADER || kind === PACKET.SOUND_HEADER;
    if (isHeader) this.#headers.set(kind, data);
    if (!this.isOpen) return;
    if (kind === PACKET.WHOLE_PICTURE && !this.#hasBegun) {
      this.#hasBegun = true;
      for (const [header, content] of this.#headers) this.#write(header, time, content);
    }
    if (this.#hasBegun) this.#write(kind, time, data);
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
    this.#hasBegun = false;
    socket.onopen = () => this.events.begins();
    socket.onmessage = ({ data }) => {
      if (data === ON_AIR) this.events.onAir();
    };
    socket.onclose = () => {
      if (this.#isOver) return;
      this.events.lost();
      this.#timer = setTimeout(() => this.#connect(), PAUSE);
    };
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
