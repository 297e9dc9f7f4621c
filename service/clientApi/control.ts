import type { SharedRecord } from '../record';

/** What tests can make of the client API. */
export class ClientApiControl {
  readonly #record: SharedRecord;

  constructor(record: SharedRecord) {
    this.#record = record;
  }

  /** A new version of the document, 280 the user agreement or 10120 the privacy statement. */
  renewAgreement(agrType: number): void {
    this.#record.agreements.renew(agrType);
  }
}
