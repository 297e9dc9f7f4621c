import { Events } from '@/platform/runtime/common/events';
import type { Source } from '../types';

/** What is heard of a peer: silence while that peer's microphone is off. */
export class RemoteSound implements Source {
  readonly #changes = new Events<{ change: [] }>(reportError);
  track: MediaStreamTrack | undefined;

  onChange(listener: () => void): () => void {
    return this.#changes.on('change', listener);
  }

  receive(track: MediaStreamTrack): void {
    this.track = track;
    this.#changes.emit('change');
  }
}
