import type { SharedScreen } from '@/platform/media/renderer/types';

const SURFACE = { id: 1, name: 'Screen', imageUrl: '', x: 0, y: 0, width: 1600, height: 900, dpi: 100 };

/** One screen without a picture, and no windows. */
export class TestScreen implements SharedScreen {
  track: MediaStreamTrack | undefined;
  readonly #listeners = new Set<() => void>();

  onChange(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  listScreens = () => [SURFACE];
  listWindows = () => [];

  async share() {
    this.#set({} as MediaStreamTrack);
    return undefined;
  }

  /** As if the person did it in the browser, too. */
  stop = () => this.#set(undefined);

  /** As if they did it with the next one while the server is being told of it. */
  stopNextAtOnce(): void {
    const end = this.onChange(() => {
      end();
      setImmediate(this.stop);
    });
  }

  #set(track: MediaStreamTrack | undefined): void {
    if (track === this.track) return;
    this.track = track;
    for (const listener of this.#listeners) listener();
  }
}
