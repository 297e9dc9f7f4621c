import type { Database } from 'better-sqlite3-multiple-ciphers';
import { sceneAttributes } from '@/common/offers/team';
import { digits } from '../../digits';
import type { Groups, NewGroup } from '../../record/groups';

export interface SchoolClass {
  id: string;
  groupId: string;
  name: string;
}

/** A class as one of its people has it. */
export interface OwnClass extends SchoolClass {
  isCreator: boolean;
  memberCount: number;
}

const TEAM_TAGS = 5;

export class Classes {
  readonly #database: Database;
  readonly #groups: Groups;

  constructor(database: Database, groups: Groups) {
    this.#database = database;
    this.#groups = groups;
  }

  get(id: string): SchoolClass | undefined {
    return this.#database
      .prepare<[string], SchoolClass>(
        `SELECT class.id, group_id AS groupId, name FROM class JOIN team ON team.id = group_id WHERE class.id = ?`,
      )
      .get(id);
  }

  /** Those that the user is in, newest first. */
  of(userId: string): OwnClass[] {
    const rows = this.#database
      .prepare<{ userId: string }, SchoolClass & { isCreator: number; memberCount: number }>(
        `SELECT class.id, class.group_id AS groupId, name, manager_id = @userId AS isCreator,
           (SELECT COUNT(*) FROM member AS each WHERE each.group_id = class.group_id AND gone = 0) AS memberCount
         FROM class JOIN team ON team.id = class.group_id JOIN member ON member.group_id = class.group_id
         WHERE user_id = @userId AND gone = 0 AND dismissed = 0 ORDER BY class.rowid DESC`,
      )
      .all({ userId });
    return rows.map((row) => ({ ...row, isCreator: row.isCreator === 1 }));
  }

  /** Everybody but the one who made it. */
  studentIds(id: string): string[] {
    return this.#database
      .prepare<[string], string>(
        `SELECT user_id FROM class JOIN team ON team.id = class.group_id JOIN member ON member.group_id = class.group_id
         WHERE class.id = ? AND gone = 0 AND user_id <> manager_id ORDER BY entry`,
      )
      .pluck()
      .all(id);
  }

  /** With its chat group, whose manager is the class's creator. */
  create(group: Pick<NewGroup, 'name' | 'managerId' | 'memberIds' | 'isQuiet'>): SchoolClass {
    const { id: groupId, name } = this.#groups.create({ ...group, tags: TEAM_TAGS, attributes: sceneAttributes('class') });
    const id = digits(12);
    this.#database.prepare('INSERT INTO class (id, group_id) VALUES (?, ?)').run(id, groupId);
    return { id, groupId, name };
  }

  hasMember(id: string, userId: string): boolean {
    const groupId = this.get(id)?.groupId;
    return groupId !== undefined && this.#groups.hasMember(groupId, userId);
  }
}
