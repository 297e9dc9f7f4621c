import { findPerson } from '../control/person';
import type { SharedRecord } from '../record';
import { WAY } from '../record/groupRequests';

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

  /** Somebody has read a group's code with their phone, or opened a link that a member has shared. */
  joinGroup(person: string, groupId: string, sharedBy?: string): void {
    const group = this.#record.groups.get(groupId);
    if (!group) throw new Error(`There is no group ${groupId}`);
    const { id } = findPerson(this.#record, person);
    if (sharedBy) this.#record.groupRequests.apply(group, id, WAY.link, findPerson(this.#record, sharedBy).id);
    else this.#record.groupRequests.apply(group, id, WAY.code);
  }

  /** Into groups that are larger than this nobody comes without having agreed. */
  setFreeSize(members: number): void {
    this.#record.groupRequests.freeSize = members;
  }
}
