import { Refusal } from '../refusal';

/** Requests that are to fail, for tests. */
export class Refusals {
  #refusals: { request: string; code: number; times: number }[] = [];

  add(request: string, code: number, times: number): void {
    this.#refusals.push({ request, code, times });
  }

  /** Throws when the request is to be refused. */
  check(request: string): void {
    const found = this.#refusals.find((refusal) => refusal.request === request && refusal.times > 0);
    if (!found) return;
    found.times--;
    throw new Refusal(found.code);
  }
}
