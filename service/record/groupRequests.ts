import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { Accounts } from './accounts';
import type { Changes } from './changes';
import { TEAM_TAGS, type Group, type Groups } from './groups';

/** How somebody comes to a group by themselves, as notices write it. */
export const WAY = { code: 0, class: 1, link: 2, search: 3 } as const;
export type Way = (typeof WAY)[keyof typeof WAY];

/** Milliseconds after which nobody can say yes any more. */
const LIFE = 7 * 24 * 60 * 60 * 1000;

/** Of a group's requests the one by who asked for whom. */
interface Key {
  groupId: string;
  /** The member who brings somebody, or who wants to join. */
  initiatorId: string;
  /** Who is to join. */
  userId: string;
}

export interface GroupRequest extends Key {
  /** Nothing for somebody whom a member brings. */
  way: Way | null;
  /** 1: who was invited has to agree, in place of the group's manager. */
  isInvitation: 0 | 1;
  note: string;
  /** Milliseconds since 1970. */
  time: number;
}

const OF_RECEIVER = 'IIF(is_invitation, user_id, (SELECT manager_id FROM team WHERE id = group_id)) = @receiverId';
const BY_KEY = 'group_id = @groupId AND initiator_id = @initiatorId AND user_id = @userId';

/** People who are in a group once somebody agrees. */
export class GroupRequests {
  /** Nobody is brought into a larger chat group without having agreed. */
  freeSize = 100;

  constructor(
    private readonly database: Database,
    private readonly changes: Changes,
    private readonly accounts: Accounts,
    private readonly groups: Groups,
  ) {
    // Whoever has come in waits no longer.
    changes.on('membersChanged', ({ groupId, userIds }) => {
      const remove = database.prepare('DELETE FROM group_request WHERE group_id = ? AND user_id = ?');
      for (const userId of userIds) remove.run(groupId, userId);
    });
  }

  /** Brings people into a group. False where somebody has to agree first. */
  invite(group: Group, initiatorId: string, userIds: readonly string[], note = ''): boolean {
    const isManager = initiatorId === group.managerId;
    const asked = isManager ? [] : userIds.filter((userId) => this.#needsManager(group, userId));
    const others = userIds.filter((userId) => !asked.includes(userId));
    const size = this.groups.memberIds(group.id).length + others.length;
    const isLarge = group.tags !== TEAM_TAGS && size > this.freeSize;
    const request = { groupId: group.id, initiatorId, way: null, note };
    this.changes.run(() => {
      for (const userId of asked) this.#add({ ...request, userId, isInvitation: 0 });
      if (isLarge) for (const userId of others) this.#add({ ...request, userId, isInvitation: 1 });
      else this.groups.add(group.id, initiatorId, others);
    });
    return !asked.length && !(isLarge && others.length);
  }

  /** Somebody comes by themselves, or by a link that a member has shared. False where the manager has to agree first. */
  apply(group: Group, userId: string, way: Way, initiatorId = userId): boolean {
    const request = { groupId: group.id, initiatorId, userId, way, isInvitation: 0, note: '' } as const;
    const isFree = !this.#needsManager(group, userId);
    if (isFree) this.#enter(request, group.managerId);
    else this.changes.run(() => this.#add(request));
    return isFree;
  }

  /** What waits for the receiver's answer, or is too old for one; the newest first. */
  list(receiverId: string): GroupRequest[] {
    return this.#select(OF_RECEIVER, { receiverId });
  }

  /** Whether the user is invited, or has asked to join. */
  isFor(groupId: string, userId: string): boolean {
    return this.#select('group_id = @groupId AND user_id = @userId', { groupId, userId }).length > 0;
  }

  /** The receiver says yes. False when it is too late for that. */
  accept(receiverId: string, key: Key): boolean {
    const [request] = this.#select(`${OF_RECEIVER} AND ${BY_KEY}`, { receiverId, ...key });
    if (!request || request.time < Date.now() - LIFE) return false;
    this.#enter(request, receiverId);
    return true;
  }

  /** The receiver wants to hear no more of it. */
  remove(receiverId: string, key: Key): void {
    this.database.prepare(`DELETE FROM group_request WHERE ${OF_RECEIVER} AND ${BY_KEY}`).run({ receiverId, ...key });
  }

  #needsManager(group: Group, userId: string): boolean {
    return group.needsApproval || group.crossSite || this.accounts.get(userId)?.site !== group.site;
  }

  #enter({ groupId, initiatorId, userId, way, isInvitation }: GroupRequest | Omit<GroupRequest, 'time'>, agreedId: string): void {
    if (isInvitation) this.groups.add(groupId, initiatorId, [userId]);
    else if (way === null || way === WAY.link) {
      this.groups.add(groupId, agreedId, [userId], { kind: 'approved', inviterId: initiatorId });
    } else this.groups.add(groupId, userId, [userId], { kind: way === WAY.code ? 'scanned' : 'found' });
  }

  /** Only inside a change. */
  #add(request: Omit<GroupRequest, 'time'>): void {
    this.database
      .prepare(
        `INSERT OR REPLACE INTO group_request (group_id, initiator_id, user_id, way, is_invitation, note, time)
         VALUES (@groupId, @initiatorId, @userId, @way, @isInvitation, @note, @time)`,
      )
      .run({ ...request, time: Date.now() });
    const userId = request.isInvitation ? request.userId : this.groups.get(request.groupId)!.managerId;
    this.changes.announce('groupRequested', { userId });
  }

  #select(condition: string, values: object): GroupRequest[] {
    return this.database
      .prepare<[object], GroupRequest>(
        `SELECT group_id AS groupId, initiator_id AS initiatorId, user_id AS userId, way, is_invitation AS isInvitation,
           note, time
         FROM group_request WHERE ${condition} ORDER BY time DESC, entry DESC`,
      )
      .all(values);
  }
}
