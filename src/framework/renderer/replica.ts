import { scopedLogger } from '../common/logger';

const log = scopedLogger('replica');

/**
 * Keeps a page's copy of a record of the controller in the controller's order. Own changes show at once; until the
 * controller has told them back they are laid over every other change, which it had made before them.
 */
export class Replica<Change> {
  private readonly unconfirmed: Change[] = [];
  /** What has come since the record was asked for and must be laid over it. */
  private recent?: Change[];

  constructor(private readonly apply: (change: Change) => void) {}

  change(change: Change, sent: Promise<unknown>): void {
    this.apply(change);
    this.unconfirmed.push(change);
    sent.catch((error: unknown) => {
      log.error('A change did not reach the controller:', error);
      const index = this.unconfirmed.indexOf(change);
      if (index >= 0) this.unconfirmed.splice(index, 1);
    });
  }

  /** A change that the controller tells; `own` when this page made it. */
  notice(change: Change, own: boolean): void {
    this.recent?.push(change);
    if (own) {
      this.unconfirmed.shift();
    } else {
      this.apply(change);
      this.unconfirmed.forEach((each) => this.apply(each));
    }
  }

  /**
   * Takes the whole record, which changes must be subscribed to before. One that was handed over is used at once and
   * gives way to the controller's own as soon as that arrives: it may have changed since.
   */
  async load<T>(fetch: () => Promise<T>, replace: (record: T) => void, handed?: T): Promise<void> {
    const loaded = this.fetch(fetch, replace);
    if (handed === undefined) return loaded;
    replace(handed);
    loaded.catch((error: unknown) => log.error('The record handed over could not be renewed:', error));
  }

  private async fetch<T>(fetch: () => Promise<T>, replace: (record: T) => void): Promise<void> {
    const recent: Change[] = [];
    this.recent = recent;
    try {
      replace(await fetch());
    } finally {
      this.recent = undefined;
    }
    [...recent, ...this.unconfirmed].forEach((change) => this.apply(change));
  }
}
