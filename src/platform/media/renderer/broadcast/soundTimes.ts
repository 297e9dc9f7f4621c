/** Milliseconds by which times may go wrong before they are set anew. */
const LARGEST_DRIFT = 25;
/** So many sounds tell what is missing. Some of them come together, as the mixer makes them, with nearly the same time. */
const SOME_SOUNDS = 25;

/**
 * When sounds were said. They come with the time of a clock that began elsewhere, late on a busy computer and never early; and
 * encoders only count them, though a busy mixer leaves some out. All times are milliseconds.
 */
export class SoundTimes {
  /** What the sounds' clock is behind ours, and the latest time that it has shown. */
  #start = Infinity;
  #latest = Infinity;
  /** The encoder's time of the next sound, and how far it is behind the sounds' own. */
  #counted?: number;
  #missing = 0;
  #leastMissing = Infinity;
  #seen = 0;
  /** By how much the latest sound has come late. */
  delay = 0;

  /** A sound of this time and length goes to the encoder. */
  take(time: number, length: number, now: number): void {
    this.#counted ??= time;
    // A mixer that has just begun may set its clock back.
    if (time < this.#latest - LARGEST_DRIFT) {
      this.#start = Infinity;
      this.#missing = time - this.#counted;
    }
    this.#latest = time;
    this.#start = Math.min(this.#start, now - time);
    this.delay = now - time - this.#start;
    this.#leastMissing = Math.min(this.#leastMissing, time - this.#counted);
    this.#counted += length;
    if (++this.#seen % SOME_SOUNDS) return;
    if (Math.abs(this.#leastMissing - this.#missing) > LARGEST_DRIFT) this.#missing = this.#leastMissing;
    this.#leastMissing = Infinity;
  }

  /** When it was said what the encoder gives with this time. */
  said(encoded: number): number {
    return this.#start + this.#missing + encoded;
  }
}
