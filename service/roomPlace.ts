import { SIGN_OF_LIFE } from '@/platform/media/common/roomLine';
import type { Line } from './roomLine';

/** Milliseconds after which a silent line has been given up, here or there. */
const LONGEST_SILENCE = 4 * SIGN_OF_LIFE;

/** One device's place in a room. It outlives its line for a while. */
export class RoomPlace<Notice> {
  line?: Line<Notice>;
  timer?: NodeJS.Timeout;
  /** Of the latest notice. Those of the next service are higher. */
  #number = Date.now();
  /** The latest notices, and all since the line was lost: what is said on a silent line is lost, too. */
  #told: { notice: Notice; number: number; at: number }[] = [];

  /** For what the device has to hear, if need be over a later line. */
  hear(notice: Notice): void {
    const at = performance.now();
    while (this.line && this.#told[0] && at - this.#told[0].at > LONGEST_SILENCE) this.#told.shift();
    this.#told.push({ notice, number: ++this.#number, at });
    this.line?.notify(notice, this.#number);
  }

  /** The device is back, over a new line. `heard`: the number of the last notice that has reached it. */
  resume(line: Line<Notice>, heard: number): void {
    clearTimeout(this.timer);
    this.line?.close();
    this.line = line;
    const at = performance.now();
    this.#told = this.#told.filter(({ number }) => number > heard).map((told) => ({ ...told, at }));
    for (const { notice, number } of this.#told) line.notify(notice, number);
  }
}
