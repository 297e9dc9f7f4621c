import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { ClassRole } from '@/classroom/common/records';
import { sceneAttributes } from '@/common/offers/team';
import { digits } from '../../digits';
import { TEAM_TAGS, type Groups, type NewGroup } from '../../record/groups';

export interface SchoolClass {
  id: string;
  groupId: string;
  name: string;
  creatorId: string;
}

/** A class as one of its people has it. */
export interface OwnClass extends SchoolClass {
  role: ClassRole;
  memberCount: number;
}

const SELECT = `SELECT class.id, class.group_id AS groupId, name, manager_id AS creatorId
  FROM class JOIN team ON team.id = class.group_id`;

export class Classes {
  readonly #database: Database;
  readonly #groups: Groups;

  constructor(database: Database, groups: Groups) {
    this.#database = database;
    this.#groups = groups;
  }

  get(id: string): SchoolClass | undefined {
    return this.#database.prepare<[string], SchoolClass>(`${SELECT} WHERE class.id = ?`).get(id);
  }

  /** Those that the user is in, newest first. */
  of(userId: string): OwnClass[] {
    return this.#database
      .prepare<{ userId: string }, OwnClass>(
        `SELECT class.id, class.group_id AS groupId, name, manager_id AS creatorId,
           CASE WHEN manager_id = @userId THEN 'creator'
             WHEN EXISTS (SELECT 1 FROM class_tutor WHERE class_id = class.id AND user_id = @userId) THEN 'teacher'
             ELSE 'student' END AS role,
           (SELECT COUNT(*) FROM member AS each WHERE each.group_id = class.group_id AND gone = 0) AS memberCount
         FROM class JOIN team ON team.id = class.group_id JOIN member ON member.group_id = class.group_id
         WHERE user_id = @userId AND gone = 0 ORDER BY class.rowid DESC`,
      )
      .all({ userId });
  }

  /** Its creator first. */
  tutorIds(id: string): string[] {
    return this.#database
      .prepare<{ id: string }, string>(
        `SELECT manager_id FROM class JOIN team ON team.id = group_id WHERE class.id = @id
         UNION ALL SELECT user_id FROM class_tutor WHERE class_id = @id`,
      )
      .pluck()
      .all({ id });
  }

  /** Everybody who doesn't lead it. */
  studentIds(id: string): string[] {
    const tutorIds = this.tutorIds(id);
    return this.#groups.memberIds(this.get(id)?.groupId ?? '').filter((userId) => !tutorIds.includes(userId));
  }

  /** Those who lead it with its creator from now on. */
  setTutors(id: string, userIds: string[]): void {
    this.#database.prepare('DELETE FROM class_tutor WHERE class_id = ?').run(id);
    const add = this.#database.prepare('INSERT OR IGNORE INTO class_tutor VALUES (?, ?)');
    for (const userId of userIds) add.run(id, userId);
  }

  /** The number by which people find it; empty before it was ever open. */
  displayId(id: string): string {
    const number = this.#database.prepare<[string], string>('SELECT display_id FROM class_number WHERE class_id = ?').pluck();
    return number.get(id) ?? '';
  }

  isOpen({ groupId }: SchoolClass): boolean {
    return this.#groups.isOpen(groupId);
  }

  /** Whether people can join by its number. */
  setOpen({ id, groupId }: SchoolClass, isOpen: boolean): void {
    if (isOpen) this.#database.prepare('INSERT OR IGNORE INTO class_number VALUES (?, ?)').run(id, digits(9));
    this.#groups.setOpen(groupId, isOpen);
  }

  /** An open one by its number. */
  find(displayId: string): SchoolClass | undefined {
    return this.#database
      .prepare<[string], SchoolClass>(
        `${SELECT} JOIN class_number ON class_id = class.id JOIN open_team ON open_team.group_id = class.group_id
         WHERE display_id = ?`,
      )
      .get(displayId);
  }

  /** With its chat group, whose manager is the class's creator. */
  create(group: Pick<NewGroup, 'name' | 'managerId' | 'memberIds' | 'isQuiet'>): SchoolClass {
    const { id: groupId, name } = this.#groups.create({ ...group, tags: TEAM_TAGS, attributes: sceneAttributes('class') });
    const id = digits(12);
    this.#database.prepare('INSERT INTO class (id, group_id) VALUES (?, ?)').run(id, groupId);
    return { id, groupId, name, creatorId: group.managerId };
  }

  hasMember(id: string, userId: string): boolean {
    const groupId = this.get(id)?.groupId;
    return groupId !== undefined && this.#groups.hasMember(groupId, userId);
  }
}
