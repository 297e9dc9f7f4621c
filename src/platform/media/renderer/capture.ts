import { Events } from '@/platform/runtime/common/events';
import type { Capture, CaptureFailure, MediaLogger } from './types';

const FAILURES: Record<string, CaptureFailure> = {
  NotFoundError: 'missing',
  NotReadableError: 'busy',
  NotAllowedError: 'refused',
};

export const failureOf = (error: unknown): CaptureFailure => FAILURES[(error as Error).name] ?? 'failed';

/** What cameras and microphones have in common. */
export abstract class DeviceCapture implements Capture {
  readonly #changes = new Events<{ change: [] }>(reportError);
  #device: string | undefined;
  #isOn = false;
  /** The open device. While this is off, it may wait here for the next time. */
  #open: MediaStreamTrack | undefined;
  /** The latest try; earlier ones answer what it does. */
  #opening: Promise<CaptureFailure | undefined> = Promise.resolve(undefined);
  #tries = 0;

  constructor(
    protected readonly log: MediaLogger,
    private readonly kind: 'audio' | 'video',
  ) {}

  /** What the device is asked for. Fails where the browser would give something else in its place. */
  protected abstract constraints(): MediaTrackConstraints | Promise<MediaTrackConstraints>;

  get isOn(): boolean {
    return this.#isOn;
  }

  get track(): MediaStreamTrack | undefined {
    return this.#isOn ? this.#open : undefined;
  }

  onChange(listener: () => void): () => void {
    return this.#changes.on('change', listener);
  }

  turnOn(): Promise<CaptureFailure | undefined> {
    if (this.#isOn) return this.#opening;
    this.#isOn = true;
    if (!this.#open) return this.#start();
    this.changed();
    return this.#opening;
  }

  turnOff(): void {
    if (!this.#isOn) return;
    this.#isOn = false;
    this.#tries++;
    this.rest();
    this.changed();
  }

  async choose(device: string | undefined): Promise<CaptureFailure | undefined> {
    if (device === this.#device) return this.#opening;
    this.#device = device;
    return this.renew();
  }

  close(): void {
    this.turnOff();
    this.#release();
  }

  /** What happens to the device when this goes off. */
  protected rest(): void {
    this.#release();
  }

  /** Opens the device anew if this is on. Nobody is told before it gives something. */
  protected async renew(): Promise<CaptureFailure | undefined> {
    this.#release();
    return this.#isOn ? this.#start() : undefined;
  }

  protected changed(): void {
    this.#changes.emit('change');
  }

  #release(): void {
    this.#open?.stop();
    this.#open = undefined;
  }

  #start(): Promise<CaptureFailure | undefined> {
    return (this.#opening = this.#try(++this.#tries));
  }

  async #try(turn: number): Promise<CaptureFailure | undefined> {
    let track: MediaStreamTrack | undefined;
    let failure: CaptureFailure | undefined;
    try {
      // A device that isn't there any more is only a wish, so another one serves.
      const constraints = { ...(await this.constraints()), deviceId: this.#device };
      const stream = await navigator.mediaDevices.getUserMedia({ [this.kind]: constraints });
      track = stream.getTracks()[0]!;
    } catch (error) {
      failure = failureOf(error);
      this.log.error(`No ${this.kind} (${failure}):`, error);
    }
    if (turn !== this.#tries) {
      track?.stop();
      return this.#isOn ? this.#opening : undefined;
    }
    this.#open = track;
    this.#isOn = !!track;
    track?.addEventListener('ended', () => this.#isGone(track));
    this.changed();
    return failure;
  }

  #isGone(track: MediaStreamTrack): void {
    if (track !== this.#open) return;
    this.log.info(`The ${this.kind} device is gone`);
    void this.renew();
  }
}
