import { findPerson } from '../control/person';
import type { SharedRecord } from '../record';

/** What tests can make of friends and groups. */
export class SnsControl {
  readonly #record: SharedRecord;

  constructor(record: SharedRecord) {
    this.#record = record;
  }

  /** Groups and friend requests then ask for a phone number first. */
  takePhone(person: string, taken = true): void {
    const { withoutPhone } = this.#record.accounts;
    withoutPhone[taken ? 'add' : 'delete'](findPerson(this.#record, person).id);
  }
}
