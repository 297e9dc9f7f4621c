import type { WebSocket } from 'ws';

/** In a second. */
interface Limits {
  requests: number;
  bytes: number;
}

/** Milliseconds by which somebody may be ahead: people send many files and long records at once, and then nothing. */
const AHEAD = 10_000;

/**
 * Keeps a person from sending more to others than their clients can take. Nothing is refused, and nothing waits here: who sends
 * too much is read more slowly.
 */
export class Pace {
  #reached = 0;

  constructor(private readonly most: Limits) {}

  /** All connections of the person share it. */
  slow(socket: WebSocket): void {
    socket.on('message', (data: Buffer) => {
      const now = performance.now();
      this.#reached = Math.max(now, this.#reached) + 1000 / this.most.requests + (1000 * data.length) / this.most.bytes;
      const pause = this.#reached - now - AHEAD;
      if (pause <= 0 || socket.isPaused) return;
      socket.pause();
      setTimeout(() => socket.resume(), pause).unref();
    });
  }
}
