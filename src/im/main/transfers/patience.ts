import { HTTP_ERROR, HttpError } from '@/framework/main/http';

/** Ends work on which nothing has moved for so many milliseconds. */
export class Patience {
  readonly signal: AbortSignal;
  readonly #silence = new AbortController();
  readonly #timer: NodeJS.Timeout;

  constructor(milliseconds: number, cancelled: AbortSignal) {
    this.signal = AbortSignal.any([cancelled, this.#silence.signal]);
    this.#timer = setTimeout(() => this.#silence.abort(new HttpError('The server has fallen silent', HTTP_ERROR.TIMEOUT)), milliseconds);
  }

  moved(): void {
    this.#timer.refresh();
  }

  end(): void {
    clearTimeout(this.#timer);
  }
}
