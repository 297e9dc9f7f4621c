import type { MeshOptions, Quality, Source } from '../types';
import { onSoundBack } from '../soundServer';
import type { RemotePicture } from './picture';
import { Sending } from './sending';
import { readState, type Signal, type State } from './signals';
import type { RemoteSound } from './sound';

/**
 * Milliseconds until the next try of a connection that doesn't come about; each wait is twice the one before. A try ends the
 * one before: slow lines need `most`, and nobody waits longer than that once there is a way.
 */
const PATIENCE = { first: 3000, most: 8000 };
/** Milliseconds after which somebody counts as lost who was never reached. */
const NEVER_REACHED = 8000;
/** Milliseconds between two states that are followed: each may open or end a video, and a peer may change its mind without end. */
const CALM = 250;

const OFF: Source = { track: undefined, onChange: () => () => undefined };

export interface LinkOptions extends Omit<MeshOptions, 'uid' | 'send'> {
  isCaller: boolean;
  send(signal: string): void;
  sound: RemoteSound;
  /** The peer's camera and screen. */
  pictures: readonly [RemotePicture, RemotePicture];
  connected(): void;
  lost(): void;
}

/**
 * The connection to one peer. It has three places from the beginning, for sound, camera and screen, so that nothing needs to
 * be arranged anew when one of them goes on or off. What the pages tell each other later goes through it too.
 */
export class Link {
  readonly #connection: RTCPeerConnection;
  readonly #channel: RTCDataChannel;
  readonly #sources: readonly [Source, Source, Source];
  readonly #sound = new Audio();
  readonly #ends: (() => void)[];
  #sendings: Sending[] = [];
  #wants: [Quality, Quality] = ['low', 'low'];
  #round = 0;
  #isLost = false;
  #patience = PATIENCE.first;
  #timer: ReturnType<typeof setTimeout> | undefined;
  readonly #first = setTimeout(() => this.#lose(), NEVER_REACHED);
  #work: Promise<unknown> = Promise.resolve();
  /** The peer's newest state, while it waits for its turn. */
  #heard: (() => unknown) | undefined;
  #calm: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly options: LinkOptions) {
    const { microphone, camera, screen = OFF } = options.sources;
    this.#sound.autoplay = true;
    this.#sources = [microphone, camera, screen];
    this.#ends = [camera, screen].map((source) => source.onChange(() => this.#tell()));
    const playAnew = () => {
      const { srcObject } = this.#sound;
      this.#sound.srcObject = null;
      this.#sound.srcObject = srcObject;
    };
    this.#ends.push(onSoundBack(playAnew));
    this.#connection = new RTCPeerConnection(this.#configuration);
    this.#connection.onicecandidate = ({ candidate }) => {
      if (candidate) this.#send({ kind: 'candidate', candidate: candidate.toJSON() });
    };
    this.#connection.onconnectionstatechange = () => this.#follow(this.#connection.connectionState);
    this.#channel = this.#connection.createDataChannel('state', { negotiated: true, id: 0 });
    this.#channel.onopen = () => this.#tell();
    this.#channel.onmessage = ({ data }) => this.#hear(() => JSON.parse(data as string));
    if (options.isCaller) {
      for (const kind of ['audio', 'video', 'video']) this.#connection.addTransceiver(kind);
      this.#fill();
      this.call();
    } else {
      this.#wait();
    }
  }

  get isConnected(): boolean {
    return this.#connection.connectionState === 'connected';
  }

  /** Connects, or connects anew. */
  call(): void {
    this.#wait();
    if (!this.options.isCaller) {
      this.#send({ kind: 'ask' });
      return;
    }
    this.#do(async () => {
      if (this.#round > 0) this.#connection.setConfiguration(this.#configuration);
      await this.#connection.setLocalDescription(await this.#connection.createOffer({ iceRestart: this.#round > 0 }));
      this.#describe('offer', ++this.#round);
    });
  }

  receive(text: string): void {
    this.#do(async () => {
      const signal = JSON.parse(text) as Signal;
      if (signal.kind === 'candidate') {
        await this.#connection.addIceCandidate(signal.candidate);
      } else if (signal.kind === 'ask') {
        if (this.options.isCaller) this.call();
      } else if (signal.kind === 'answer' ? signal.round === this.#round : !this.options.isCaller) {
        if (signal.kind === 'offer') this.#connection.setConfiguration(this.#configuration);
        await this.#connection.setRemoteDescription({ type: signal.kind, sdp: signal.sdp });
        if (!this.#sendings.length) this.#fill();
        // Once the channel has been open, it knows better.
        if (this.#channel.readyState === 'connecting') this.#hear(() => signal.state);
        if (signal.kind === 'offer') await this.#answer(signal.round);
      }
    });
  }

  hear(isHeard: boolean): void {
    this.#sound.muted = !isHeard;
  }

  want(picture: 0 | 1, quality: Quality): void {
    if (this.#wants[picture] === quality) return;
    this.#wants[picture] = quality;
    this.#tell();
  }

  measure(): Promise<RTCStatsReport> {
    return this.#connection.getStats();
  }

  close(): void {
    clearTimeout(this.#timer);
    clearTimeout(this.#first);
    clearTimeout(this.#calm);
    for (const end of this.#ends) end();
    for (const sending of this.#sendings) sending.close();
    this.#connection.close();
    this.#sound.srcObject = null;
    for (const picture of this.options.pictures) picture.isSent = false;
  }

  async #answer(round: number): Promise<void> {
    // From here on it is for the caller to try again.
    clearTimeout(this.#timer);
    await this.#connection.setLocalDescription();
    this.#describe('answer', round);
  }

  /** Puts everything into its place. */
  #fill(): void {
    const places = this.#connection.getTransceivers().slice(0, this.#sources.length);
    for (const place of places) place.direction = 'sendrecv';
    this.#sendings = places.map(({ sender }, index) => new Sending(sender, this.#sources[index]!, this.options.log));
    const [sound, ...pictures] = places.map(({ receiver }) => receiver.track);
    this.#sound.srcObject = new MediaStream([sound!]);
    this.options.sound.receive(sound!);
    this.options.pictures.forEach((picture, index) => picture.receive(pictures[index]!));
  }

  #describe(kind: 'offer' | 'answer', round: number): void {
    this.#send({ kind, round, sdp: this.#connection.localDescription!.sdp, state: this.#state });
  }

  get #configuration(): RTCConfiguration {
    return { iceServers: this.options.iceServers?.(), bundlePolicy: 'max-bundle' };
  }

  get #state(): State {
    const [, camera, screen] = this.#sources;
    return { sends: [!!camera.track, !!screen.track], wants: this.#wants };
  }

  #tell(): void {
    if (this.#channel.readyState === 'open') this.#channel.send(JSON.stringify(this.#state));
  }

  /** The first state is followed at once, of those that come soon after it only the newest. */
  #hear(state: () => unknown): void {
    this.#heard = state;
    if (!this.#calm) this.#heed();
  }

  #heed(): void {
    const state = this.#heard;
    this.#heard = undefined;
    this.#calm = state && setTimeout(() => this.#heed(), CALM);
    if (state) this.#do(() => this.#learn(state()));
  }

  #learn(value: unknown): void {
    const { sends, wants } = readState(value);
    this.options.pictures.forEach((picture, index) => (picture.isSent = sends[index]!));
    const [, ...pictures] = this.#sendings;
    pictures.forEach((picture, index) => (picture.quality = wants[index]!));
  }

  #follow(state: RTCPeerConnectionState): void {
    if (state === 'connected') {
      clearTimeout(this.#timer);
      clearTimeout(this.#first);
      this.#patience = PATIENCE.first;
      this.#isLost = false;
      this.options.connected();
    } else if ((state === 'disconnected' || state === 'failed') && !this.#isLost) {
      this.#lose();
      if (this.options.isCaller) this.call();
    }
  }

  #lose(): void {
    if (this.#isLost) return;
    this.#isLost = true;
    this.options.lost();
  }

  #wait(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.isConnected || this.call(), this.#patience);
    this.#patience = Math.min(2 * this.#patience, PATIENCE.most);
  }

  #send(signal: Signal): void {
    this.options.send(JSON.stringify(signal));
  }

  /** One step after the other. What a peer sends may be wrong, and what it sent earlier out of date. */
  #do(step: () => unknown): void {
    this.#work = this.#work
      .then(() => (this.#connection.connectionState === 'closed' ? undefined : step()))
      .catch((error) => this.options.log.error('A step of a connection failed:', error));
  }
}
