import { Events } from '@/platform/runtime/common/events';
import type { Source } from '../types';

/** A camera or a screen of a peer. */
export class RemotePicture implements Source {
  readonly #changes = new Events<{ change: [] }>(reportError);
  /** Nobody sees it: it tells the size of what comes. */
  readonly #gauge = document.createElement('video');
  #received: MediaStreamTrack | undefined;
  #isSent = false;
  /** Width and height that were told last. */
  #size = '';

  constructor(
    private readonly sized: (width: number, height: number) => void,
    private readonly went: () => void,
  ) {
    Object.assign(this.#gauge, { autoplay: true, muted: true, playsInline: true });
    this.#gauge.addEventListener('resize', () => {
      // It comes twice with a first picture.
      const { videoWidth, videoHeight } = this.#gauge;
      const size = `${videoWidth} ${videoHeight}`;
      if (!videoWidth || size === this.#size) return;
      this.#size = size;
      this.sized(videoWidth, videoHeight);
    });
  }

  get track(): MediaStreamTrack | undefined {
    return this.#isSent ? this.#received : undefined;
  }

  onChange(listener: () => void): () => void {
    return this.#changes.on('change', listener);
  }

  /** The track is there from the first connection on, whether the peer sends anything or not. */
  receive(track: MediaStreamTrack): void {
    this.#received = track;
    this.#follow();
  }

  set isSent(isSent: boolean) {
    if (isSent === this.#isSent) return;
    this.#isSent = isSent;
    this.#follow();
    if (!isSent) this.went();
  }

  #follow(): void {
    const { track } = this;
    this.#size = '';
    this.#gauge.srcObject = track ? new MediaStream([track]) : null;
    this.#changes.emit('change');
  }
}
