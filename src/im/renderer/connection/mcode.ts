import { scopedLogger } from '@/framework/common/logger';

const log = scopedLogger('mcode', 'imsns');

const LIFETIME = 60 * 60 * 1000;
/** Milliseconds after which a question without an answer no longer holds back the next one. */
const PATIENCE = 10_000;
/** Milliseconds that somebody waits for a code: after the start there is none before the connection stands. */
const LONGEST_WAIT = 15_000;
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 60_000;

/** Keeps the M-code, with which files are fetched and stored; the IM client module issues it. */
export class Mcode {
  #code = '';
  #receivedAt = 0;
  #askedAt = 0;
  #pause = FIRST_PAUSE;
  #retry?: ReturnType<typeof setTimeout>;
  readonly #waiting = new Set<(code: string) => void>();

  /** `ask` has the module send a new code to `onMCodeCallback`. */
  constructor(private readonly ask: () => void) {}

  /** Waits for a new code when the last one is too old; an empty answer means that there was none to be had. */
  getMCode(): Promise<string> {
    if (this.#code && Date.now() - this.#receivedAt <= LIFETIME) return Promise.resolve(this.#code);
    const answer = new Promise<string>((resolve) => {
      const settle = (code: string) => {
        clearTimeout(timer);
        this.#waiting.delete(settle);
        resolve(code);
      };
      const timer = setTimeout(settle, LONGEST_WAIT, '');
      this.#waiting.add(settle);
    });
    if (Date.now() - this.#askedAt >= PATIENCE) this.#askAnew();
    return answer;
  }

  /** There is a connection again: whoever waits needn't wait for the next try. */
  connected(): void {
    if (this.#waiting.size) this.#askAnew();
  }

  onMCodeCallback(code: string): void {
    log.info('onMCodeCallback: ', code ? 'success' : 'fail');
    this.#code = code;
    this.#receivedAt = Date.now();
    this.#askedAt = 0;
    clearTimeout(this.#retry);
    if (code) {
      this.#pause = FIRST_PAUSE;
      this.#settle(code);
      return;
    }
    this.#retry = setTimeout(() => {
      this.#pause = Math.min(this.#pause * 2, LONGEST_PAUSE);
      this.#askAnew();
    }, this.#pause);
  }

  /** Whoever still waits gets no code. */
  end(): void {
    clearTimeout(this.#retry);
    this.#settle('');
  }

  #settle(code: string): void {
    for (const settle of this.#waiting) settle(code);
  }

  #askAnew(): void {
    this.#askedAt = Date.now();
    this.ask();
  }
}
