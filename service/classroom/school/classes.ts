import type { Database } from 'better-sqlite3-multiple-ciphers';
import { sceneAttributes } from '@/common/offers/team';
import { digits } from '../../digits';
import type { Groups, NewGroup } from '../../record/groups';

export interface SchoolClass {
  id: string;
  groupId: string;
  name: string;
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
