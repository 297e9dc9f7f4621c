/*
 * Keeps the records of everybody in a meeting by `mediaUid` and turns each notice about them into
 * the events it causes. A complete list is first reduced to such a notice, so both go through the
 * same comparison. The events are only returned, when the map already holds the new state.
 */
import type { PeopleNotice } from '../../common/meetingLine';
import type { UserMediaInfo } from '../../common/meetings';
import type { ConferenceEvents } from './types';

/** An event that waits until the lists show all that has changed. */
export type Happening = {
  [Name in keyof ConferenceEvents]: [name: Name, ...args: ConferenceEvents[Name]];
}[keyof ConferenceEvents];

const copy = (users: readonly UserMediaInfo[]) => users.map((user) => ({ ...user }));
const isHost = ({ role }: UserMediaInfo) => role === 1;

const shareOf = ({ shareMediaUid, shareState, mediaUid, userId, deviceId, userCombinedId }: UserMediaInfo): Happening => [
  'onUserShare',
  { shareMediaUid, shareState, mediaUid, userId, deviceId, userCombinedId },
];

const hasChanged = (before: UserMediaInfo, after: UserMediaInfo) =>
  (Object.keys(after) as (keyof UserMediaInfo)[]).some((field) => before[field] !== after[field]);

/** Who is in the meeting. Each change is applied whole, and answers what there is to tell of it. */
export class People {
  #users = new Map<string, UserMediaInfo>();

  /** Copies, in the order of joining. */
  get all(): UserMediaInfo[] {
    return copy([...this.#users.values()]);
  }

  get(uid: string): UserMediaInfo | undefined {
    // The stored record itself, not a copy as in `all`: writing to it would falsify the next
    // comparison.
    return this.#users.get(uid);
  }

  /** Everybody who is there now, after a time without news. */
  replace(users: UserMediaInfo[]): Happening[] {
    const uids = new Set(users.map(({ mediaUid }) => mediaUid));
    // With 1 and 2 stored and 2 and 3 given, 1 has left, 2 is compared with its old record and 3
    // has joined.
    return this.change({ left: [...this.#users.keys()].filter((uid) => !uids.has(uid)), users });
  }

  change({ left = [], users = [], areRemoved, isTransfer }: PeopleNotice): Happening[] {
    // Has to be found before the map changes, since `#hostAfter` compares it with the new host.
    const host = this.all.find(isHost);
    // Records are fetched before they are deleted, as the events need them. A uid that isn't
    // stored drops out here and causes no event.
    const gone = left.flatMap((uid) => this.#users.get(uid) ?? []);
    for (const uid of left) this.#users.delete(uid);
    const joined: UserMediaInfo[] = [];
    const renamed: UserMediaInfo[] = [];
    const updated: UserMediaInfo[] = [];
    const shares: Happening[] = [];
    for (const user of users) {
      const before = this.#users.get(user.mediaUid);
      // Setting a key that exists keeps its place in the map, so an update doesn't disturb the
      // order of joining.
      this.#users.set(user.mediaUid, { ...user });
      if (!before) joined.push(user);
      else if (hasChanged(before, user)) updated.push(user);
      // A newcomer counts as not sharing before: joining with `shareState` 1 causes a share event,
      // joining with 0 none.
      if (user.shareState !== (before?.shareState ?? 0)) shares.push(shareOf(user));
      if (before && before.nickname !== user.nickname) renamed.push(user);
    }

    // Whoever leaves while sharing ends the share first, told with state 0 ahead of the leaving
    // itself.
    const happenings = gone.filter(({ shareState }) => shareState).map((user) => shareOf({ ...user, shareState: 0 }));
    if (gone.length) happenings.push([areRemoved ? 'onUserKickOut' : 'onUserLeave', copy(gone)]);
    if (joined.length) happenings.push(['onUserJoin', copy(joined)]);
    if (renamed.length) happenings.push(['onUserNameChange', copy(renamed)]);
    if (updated.length) happenings.push(['onUserUpdate', copy(updated)]);
    // Shares follow the joins, so a newcomer is announced before their screen. The host comes
    // last.
    return [...happenings, ...shares, ...this.#hostAfter(host, isTransfer ? 'onTransferChairman' : 'onUpdateChairman')];
  }

  #hostAfter(before: UserMediaInfo | undefined, event: 'onTransferChairman' | 'onUpdateChairman'): Happening[] {
    const now = [...this.#users.values()].find(isHost);
    if (now?.mediaUid === before?.mediaUid) return [];
    // The uids differ, so without a host now there was one before; that makes the `!` hold.
    if (!now) return [['onReleaseChairman', { userCombinedId: before!.userCombinedId }]];
    const { userId: chairmanId, deviceId: chairmanDeviceId, userCombinedId } = now;
    return [[event, { chairmanId, chairmanDeviceId, userCombinedId }]];
  }
}
