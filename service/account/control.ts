import { findPerson } from '../control/person';
import type { SharedRecord } from '../record';

/** What tests can make happen to people's accounts. */
export class AccountControl {
  readonly #record: SharedRecord;

  constructor(record: SharedRecord) {
    this.#record = record;
  }

  /** The person's access tokens are over an hour old; the session stays. */
  ageTokens(person: string): void {
    this.#record.sessions.expireTokens(findPerson(this.#record, person).id);
  }

  revokeSessions(person: string): void {
    this.#record.sessions.endAll(findPerson(this.#record, person).id);
  }

  /** Also ends the person's sessions. */
  ban(person: string, banned = true): void {
    const { id } = findPerson(this.#record, person);
    this.#record.accounts.change(id, { banned });
    if (banned) this.#record.sessions.endAll(id);
  }

  /** To the site of the country. The sessions stay, so that only the next sign-in finds out. */
  move(person: string, country: string): void {
    this.#record.accounts.change(findPerson(this.#record, person).id, { country });
  }

  /** 1 and 2 make the person a minor, 0 an adult. */
  setAgeGroup(person: string, ageGroup: number): void {
    this.#record.accounts.change(findPerson(this.#record, person).id, { ageGroup });
  }
}
