import type { Database } from 'better-sqlite3-multiple-ciphers';
import { toAccount, type Account, type AccountRow } from './accounts';
import type { Changes, MembersChange } from './changes';
import { nextId, updateRow } from './database';
import { PAGE_SIZE, type Page, type PageRequest } from './page';
import { siteOf, type SiteId } from './sites';

export interface Group {
  /** Digits. */
  id: string;
  name: string;
  managerId: string;
  /** 0 a chat group, 5 a team or class. */
  tags: number;
  /** JSON text that the team pages keep with the group. */
  attributes: string;
  /** Says on which sites the group has members. */
  flags: string;
  needsApproval: boolean;
  country: string;
  site: SiteId;
  /** Milliseconds since 1970. */
  created: number;
  dismissed: boolean;
  /** Some member lives on another site than the group. */
  crossSite: boolean;
  memberVersion: number;
}

export interface Member {
  account: Account;
  /** The name that the member goes by in this group; empty for the usual one. */
  nickname: string;
  joined: number;
  gone: boolean;
}

/** A group as one of its members has it. */
export interface OwnGroup {
  group: Group;
  /** Left, removed or dismissed; clients take the entry out. */
  gone: boolean;
  setFlags: string;
  stickFlag: number;
}

export interface NewGroup {
  name: string;
  managerId: string;
  /** Without the manager. */
  memberIds: string[];
  tags?: number;
  attributes?: string;
  /** Its chat begins without the news that there is a new group. */
  isQuiet?: boolean;
}

export type GroupChange = Partial<
  Pick<Group, 'name' | 'managerId' | 'attributes' | 'needsApproval'>
>;

export type OwnSettings = Partial<Pick<OwnGroup, 'setFlags' | 'stickFlag'>>;

interface GroupRow {
  id: string;
  name: string;
  manager_id: string;
  tags: number;
  attributes: string;
  needs_approval: number;
  country: string;
  created: number;
  dismissed: number;
}

interface MemberRow {
  gone: number;
  nickname: string;
  joined: number;
  set_flags: string;
  stick_flag: number;
}

const COLUMNS: Record<keyof GroupChange, string> = {
  name: 'name',
  managerId: 'manager_id',
  attributes: 'attributes',
  needsApproval: 'needs_approval',
};

/** In the order in which a group's flags name them, from the third on. */
const FLAGGED_SITES: readonly SiteId[] = [1, 7, 5, 8];

/** `tags` of a team or class. */
export const TEAM_TAGS = 5;
/** In a team or class. */
export const MOST_MEMBERS = 500;

/** The next version of the user's group list and of the group's member list. */
const NEXT_IN_LIST =
  '(SELECT COALESCE(MAX(list_version), 0) + 1 FROM member AS same WHERE same.user_id = member.user_id)';
const NEXT_AMONG_MEMBERS =
  '(SELECT COALESCE(MAX(member_version), 0) + 1 FROM member AS same WHERE same.group_id = member.group_id)';

/** Who may do what is for the servers to check. */
export class Groups {
  readonly #database: Database;
  readonly #changes: Changes;
  readonly #memberIds;

  constructor(database: Database, changes: Changes) {
    this.#database = database;
    this.#changes = changes;
    this.#memberIds = database
      .prepare<[string], string>('SELECT user_id FROM member WHERE group_id = ? AND gone = 0 ORDER BY entry')
      .pluck();
  }

  get(id: string): Group | undefined {
    const row = this.#database.prepare<[string], GroupRow>('SELECT * FROM team WHERE id = ?').get(id);
    return row && this.#toGroup(row);
  }

  /** Those who are in the group now. */
  memberIds(groupId: string): string[] {
    return this.#memberIds.all(groupId);
  }

  hasMember(groupId: string, userId: string): boolean {
    return (
      this.#database
        .prepare('SELECT 1 FROM member WHERE group_id = ? AND user_id = ? AND gone = 0')
        .get(groupId, userId) !== undefined
    );
  }

  /** Also those who have left. */
  hadMember(groupId: string, userId: string): boolean {
    const member = this.#database.prepare('SELECT 1 FROM member WHERE group_id = ? AND user_id = ?');
    return member.get(groupId, userId) !== undefined;
  }

  /** Whether everybody may join who has found the group. */
  isOpen(groupId: string): boolean {
    return this.#database.prepare('SELECT 1 FROM open_team WHERE group_id = ?').get(groupId) !== undefined;
  }

  setOpen(groupId: string, isOpen: boolean): void {
    const change = isOpen ? 'INSERT OR IGNORE INTO open_team VALUES (?)' : 'DELETE FROM open_team WHERE group_id = ?';
    this.#database.prepare(change).run(groupId);
  }

  /** Whether both are in one team or class. */
  areTeammates(userId: string, otherId: string): boolean {
    return (
      this.#database
        .prepare(
          `SELECT 1 FROM member JOIN member AS other USING (group_id) JOIN team ON team.id = group_id
           WHERE member.user_id = ? AND other.user_id = ? AND member.gone = 0 AND other.gone = 0 AND tags = ${TEAM_TAGS}`,
        )
        .get(userId, otherId) !== undefined
    );
  }

  /** The user's group list. */
  list(userId: string, { since = 0, from = 0, limit = PAGE_SIZE }: PageRequest): Page<OwnGroup> {
    return {
      ...this.#extent('user_id', 'list_version', userId, since),
      entries: this.#database
        .prepare<[string, number, number, number], { team: GroupRow; member: MemberRow }>(
          `SELECT * FROM member JOIN team ON team.id = group_id
           WHERE user_id = ? AND list_version > ? ORDER BY entry LIMIT ? OFFSET ?`,
        )
        .expand()
        .all(userId, since, limit, from)
        .map(({ team, member }) => ({
          group: this.#toGroup(team),
          gone: member.gone === 1,
          setFlags: member.set_flags,
          stickFlag: member.stick_flag,
        })),
    };
  }

  /** The group's member list. */
  members(groupId: string, { since = 0, from = 0, limit = PAGE_SIZE }: PageRequest): Page<Member> {
    return {
      ...this.#extent('group_id', 'member_version', groupId, since),
      entries: this.#database
        .prepare<[string, number, number, number], { account: AccountRow; member: MemberRow }>(
          `SELECT * FROM member JOIN account ON account.id = user_id
           WHERE group_id = ? AND member_version > ? ORDER BY entry LIMIT ? OFFSET ?`,
        )
        .expand()
        .all(groupId, since, limit, from)
        .map(({ account, member }) => ({
          account: toAccount(account),
          nickname: member.nickname,
          joined: member.joined,
          gone: member.gone === 1,
        })),
    };
  }

  ownSettings(groupId: string, userId: string): Required<OwnSettings> | undefined {
    return this.#database
      .prepare<[string, string], Required<OwnSettings>>(
        `SELECT set_flags AS setFlags, stick_flag AS stickFlag FROM member
         WHERE group_id = ? AND user_id = ? AND gone = 0`,
      )
      .get(groupId, userId);
  }

  create({ name, managerId, memberIds, tags = 0, attributes = '', isQuiet }: NewGroup): Group {
    return this.#changes.run(() => {
      const row = this.#database
        .prepare<[string, string, number, string, number, string], GroupRow>(
          `INSERT INTO team (id, name, manager_id, tags, image_url, attributes, created, country)
           SELECT ?, ?, id, ?, '', ?, ?, country FROM account WHERE id = ? RETURNING *`,
        )
        .get(nextId(this.#database), name, tags, attributes, Date.now(), managerId);
      if (!row) throw new Error(`No account ${managerId}`);
      const userIds = [...new Set([managerId, ...memberIds])];
      this.#enter(row.id, userIds);
      if (!isQuiet) {
        this.#changes.announce('membersChanged', { groupId: row.id, kind: 'created', operatorId: managerId, userIds });
      }
      return this.#toGroup(row);
    });
  }

  /** Those who were in the group already are left out. */
  add(groupId: string, operatorId: string, userIds: string[], how: Pick<MembersChange, 'kind' | 'inviterId'> = { kind: 'added' }): void {
    const present = new Set(this.memberIds(groupId));
    const added = [...new Set(userIds)].filter((id) => !present.has(id));
    if (!added.length) return;
    this.#changes.run(() => {
      this.#enter(groupId, added);
      this.#changes.announce('membersChanged', { groupId, operatorId, userIds: added, ...how });
    });
  }

  /** A person who removes themselves leaves. The manager stays. */
  remove(groupId: string, operatorId: string, userIds: string[]): void {
    const present = new Set(this.memberIds(groupId));
    const managerId = this.get(groupId)?.managerId;
    const removed = [...new Set(userIds)].filter((id) => present.has(id) && id !== managerId);
    if (!removed.length) return;
    this.#changes.run(() => {
      this.#leave(groupId, removed);
      const kind = removed.length === 1 && removed[0] === operatorId ? 'left' : 'removed';
      this.#changes.announce('membersChanged', { groupId, kind, operatorId, userIds: removed });
    });
  }

  dismiss(groupId: string, operatorId: string): void {
    this.#changes.run(() => {
      const userIds = this.memberIds(groupId);
      this.#leave(groupId, userIds);
      this.#database.prepare('UPDATE team SET dismissed = 1 WHERE id = ?').run(groupId);
      this.#changes.announce('membersChanged', { groupId, kind: 'dismissed', operatorId, userIds });
    });
  }

  change(groupId: string, operatorId: string, change: GroupChange): void {
    this.#changes.run(() => {
      const changed = updateRow(this.#database, 'team', groupId, COLUMNS, change);
      if (!changed.length) return;
      this.#database
        .prepare(`UPDATE member SET list_version = ${NEXT_IN_LIST} WHERE group_id = ? AND gone = 0`)
        .run(groupId);
      this.#changes.announce('groupChanged', { groupId, operatorId, changed });
      for (const userId of this.memberIds(groupId)) this.#changes.announce('groupListChanged', { userId });
    });
  }

  /** The member's name in the group. */
  rename(groupId: string, userId: string, nickname: string): void {
    this.#database
      .prepare(
        `UPDATE member SET nickname = ?, member_version = ${NEXT_AMONG_MEMBERS}
         WHERE group_id = ? AND user_id = ? AND gone = 0`,
      )
      .run(nickname, groupId, userId);
  }

  setOwnSettings(groupId: string, userId: string, { setFlags, stickFlag }: OwnSettings): void {
    this.#changes.run(() => {
      this.#database
        .prepare(
          `UPDATE member SET set_flags = COALESCE(?, set_flags), stick_flag = COALESCE(?, stick_flag),
             list_version = ${NEXT_IN_LIST}
           WHERE group_id = ? AND user_id = ? AND gone = 0`,
        )
        .run(setFlags ?? null, stickFlag ?? null, groupId, userId);
      this.#changes.announce('groupListChanged', { userId });
    });
  }

  #enter(groupId: string, userIds: string[]): void {
    const enter = this.#database.prepare(
      `INSERT INTO member (group_id, user_id, joined, list_version, member_version)
       VALUES (@groupId, @userId, @now,
         (SELECT COALESCE(MAX(list_version), 0) + 1 FROM member WHERE user_id = @userId),
         (SELECT COALESCE(MAX(member_version), 0) + 1 FROM member WHERE group_id = @groupId))
       ON CONFLICT (group_id, user_id) DO UPDATE SET gone = 0, nickname = '', joined = excluded.joined,
         set_flags = '1000', stick_flag = 0,
         list_version = excluded.list_version, member_version = excluded.member_version`,
    );
    for (const userId of userIds) {
      enter.run({ groupId, userId, now: Date.now() });
      this.#changes.announce('groupListChanged', { userId });
    }
  }

  #leave(groupId: string, userIds: string[]): void {
    const leave = this.#database.prepare(
      `UPDATE member SET gone = 1, list_version = ${NEXT_IN_LIST}, member_version = ${NEXT_AMONG_MEMBERS}
       WHERE group_id = ? AND user_id = ?`,
    );
    for (const userId of userIds) {
      leave.run(groupId, userId);
      this.#changes.announce('groupListChanged', { userId });
    }
  }

  #extent(owner: 'user_id' | 'group_id', version: 'list_version' | 'member_version', id: string, since: number) {
    return this.#database
      .prepare<[number, string], { version: number; total: number }>(
        `SELECT COALESCE(MAX(${version}), 0) AS version, COUNT(*) FILTER (WHERE ${version} > ?) AS total
         FROM member WHERE ${owner} = ?`,
      )
      .get(since, id)!;
  }

  #toGroup(row: GroupRow): Group {
    const { sites, memberVersion } = this.#database
      .prepare<[string], { sites: string | null; memberVersion: number }>(
        `SELECT GROUP_CONCAT(DISTINCT IIF(gone, NULL, site(country))) AS sites,
           COALESCE(MAX(member_version), 0) AS memberVersion
         FROM member JOIN account ON account.id = user_id WHERE group_id = ?`,
      )
      .get(row.id)!;
    const site = siteOf(row.country);
    const has = (each: SiteId) => Boolean(sites?.includes(String(each)));
    return {
      id: row.id,
      name: row.name,
      managerId: row.manager_id,
      tags: row.tags,
      attributes: row.attributes,
      flags: `00${FLAGGED_SITES.map((each) => Number(has(each))).join('')}0000000`,
      needsApproval: row.needs_approval === 1,
      country: row.country,
      site,
      created: row.created,
      dismissed: row.dismissed === 1,
      crossSite: FLAGGED_SITES.some((each) => each !== site && has(each)),
      memberVersion,
    };
  }
}
