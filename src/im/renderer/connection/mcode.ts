import { scopedLogger } from '@/framework/common/logger';

const log = scopedLogger('mcode', 'imsns');

const LIFETIME = 60 * 60 * 1000;
/** Milliseconds after which a question without an answer no longer holds back the next one. */
const PATIENCE = 10_000;
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 60_000;

/** Keeps the M-code, with which files are fetched and stored; the IM client module issues it. */
export class Mcode {
  #code = '';
  #receivedAt = 0;
  #askedAt = 0;
  #pause = FIRST_PAUSE;
  #retry?: ReturnType<typeof setTimeout>;
  #waiting: ((code: string) => void)[] = [];

  /** `ask` has the module send a new code to `onMCodeCallback`. */
  constructor(private readonly ask: () => void) {}

  /** Waits for a new code when the last one is too old; an empty answer means that there was none to be had. */
  getMCode(): Promise<string> {
    if (this.#receivedAt && Date.now() - this.#receivedAt <= LIFETIME) return Promise.resolve(this.#code);
    const answer = new Promise<string>((resolve) => this.#waiting.push(resolve));
    if (Date.now() - this.#askedAt >= PATIENCE) this.#askAnew();
    return answer;
  }

  onMCodeCallback(code: string): void {
    log.info('onMCodeCallback: ', code ? 'success' : 'fail');
    this.#code = code;
    this.#receivedAt = Date.now();
    this.#askedAt = 0;
    for (const answer of this.#waiting.splice(0)) answer(code);
    if (code) {
      this.#pause = FIRST_PAUSE;
      return;
    }
    clearTimeout(this.#retry);
    this.#retry = setTimeout(() => this.#askAnew(), this.#pause);
    this.#pause = Math.min(this.#pause * 2, LONGEST_PAUSE);
  }

  /** Whoever still waits gets no code. */
  end(): void {
    clearTimeout(this.#retry);
    for (const answer of this.#waiting.splice(0)) answer('');
  }

  #askAnew(): void {
    this.#askedAt = Date.now();
    this.ask();
  }
}
