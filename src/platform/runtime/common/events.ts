import type { Dispose } from './channel';

/** Typed events. A listener that fails doesn't keep the others from theirs. */
export class Events<Table extends Record<keyof Table, unknown[]>> {
  readonly #listeners = new Map<keyof Table, Set<(...args: never) => void>>();

  constructor(private readonly failed: (error: unknown) => void) {}

  on<E extends keyof Table>(event: E, listener: (...args: Table[E]) => void): Dispose {
    const listeners = this.#listeners.get(event) ?? new Set();
    // A function of its own: the same listener may be added twice.
    const entry = (...args: Table[E]) => listener(...args);
    this.#listeners.set(event, listeners.add(entry));
    return () => {
      listeners.delete(entry);
    };
  }

  once<E extends keyof Table>(event: E, listener: (...args: Table[E]) => void): Dispose {
    const dispose = this.on(event, (...args) => {
      dispose();
      listener(...args);
    });
    return dispose;
  }

  emit<E extends keyof Table>(event: E, ...args: Table[E]): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) {
      try {
        (listener as (...args: Table[E]) => void)(...args);
      } catch (error) {
        this.failed(error);
      }
    }
  }
}
