import type { Database } from 'better-sqlite3-multiple-ciphers';
import { sceneAttributes } from '@/common/offers/team';
import { digits } from '../digits';
import type { SharedRecord } from '../record';
import { TEAM_TAGS, type Group } from '../record/groups';
import { applySchema } from '../record/schema';
import { SCHEMA } from './schema';

export interface Notice {
  id: string;
  content: string;
}

export interface Vote {
  id: string;
  groupId: string;
  question: string;
  answers: string[];
  /** How many have chosen each answer. */
  counts: number[];
  /** The user's own answer, by its place. */
  chosen: number | null;
}

interface NewVote {
  groupId: string;
  creatorId: string;
  question: string;
  answers: readonly string[];
  requestId?: string;
}

interface VoteRow {
  id: string;
  groupId: string;
  question: string;
  answers: string;
  chosen: number | null;
}

const TEAM = sceneAttributes('team');
/** Its first value is the user's id. */
const SELECT_VOTE = `SELECT id, group_id AS groupId, question, answers, answer AS chosen FROM vote
  LEFT JOIN vote_answer ON vote_id = id AND user_id = ?`;

/** What groups have beside their chat: a notice, and votes. Who may do what is for the servers to check. */
export class TeamSpace {
  readonly #record: SharedRecord;
  readonly #database: Database;

  constructor(record: SharedRecord) {
    this.#record = record;
    this.#database = record.database;
    applySchema(this.#database, SCHEMA);
  }

  createTeam(name: string, managerId: string): Group {
    return this.#record.groups.create({ name, managerId, memberIds: [], tags: TEAM_TAGS, attributes: TEAM });
  }

  /** How many teams the user has made and not disbanded. */
  countOwn(userId: string): number {
    return this.#database
      .prepare<[string, string], number>(
        'SELECT COUNT(*) FROM team WHERE manager_id = ? AND attributes = ? AND dismissed = 0',
      )
      .pluck()
      .get(userId, TEAM)!;
  }

  hasServices({ id, tags }: Group): boolean {
    return tags === TEAM_TAGS || Boolean(this.#database.prepare('SELECT 1 FROM team_service WHERE group_id = ?').get(id));
  }

  addServices(groupId: string): void {
    this.#database.prepare('INSERT OR IGNORE INTO team_service VALUES (?)').run(groupId);
    this.#changed(groupId);
  }

  notice(groupId: string): Notice | undefined {
    return this.#database
      .prepare<[string], Notice>('SELECT id, content FROM team_notice WHERE group_id = ?')
      .get(groupId);
  }

  /** An empty text clears it. The same text again is no change. */
  setNotice(groupId: string, content: string): void {
    const known = this.notice(groupId);
    if ((known?.content ?? '') === content) return;
    if (content) {
      const id = known?.id ?? digits(12);
      this.#database.prepare('INSERT OR REPLACE INTO team_notice VALUES (?, ?, ?)').run(groupId, id, content);
    } else {
      this.#database.prepare('DELETE FROM team_notice WHERE group_id = ?').run(groupId);
    }
    this.#changed(groupId);
  }

  /** The newest ones first, with what the user has answered. */
  votes(groupId: string, userId: string): Vote[] {
    return this.#database
      .prepare<[string, string], VoteRow>(`${SELECT_VOTE} WHERE group_id = ? ORDER BY created DESC, id LIMIT 500`)
      .all(userId, groupId)
      .map((row) => this.#toVote(row));
  }

  vote(id: string, userId: string): Vote | undefined {
    const row = this.#database
      .prepare<[string, string], VoteRow>(`${SELECT_VOTE} WHERE id = ?`)
      .get(userId, id);
    return row && this.#toVote(row);
  }

  /** Whoever starts one knows of it. Where its page has named it, it is started once. */
  startVote({ groupId, creatorId, question, answers, requestId }: NewVote): string {
    const id = requestId ? `${groupId}-${creatorId}-${requestId}` : digits(12);
    const { changes } = this.#database
      .prepare('INSERT OR IGNORE INTO vote VALUES (?, ?, ?, ?, ?, ?)')
      .run(id, groupId, creatorId, question, JSON.stringify(answers), Date.now());
    if (!changes) return id;
    this.open(id, creatorId);
    this.#changed(groupId);
    return id;
  }

  /** The first answer counts. */
  answer(id: string, userId: string, answer: number): void {
    this.#database.prepare('INSERT OR IGNORE INTO vote_answer VALUES (?, ?, ?)').run(id, userId, answer);
  }

  /** The user needn't be told of it any more. */
  open(id: string, userId: string): void {
    this.#database.prepare('INSERT OR IGNORE INTO vote_opened VALUES (?, ?)').run(id, userId);
  }

  /** The newest of which the user doesn't know yet. Everybody in the group is shown them. */
  newVotes(groupId: string, userId: string): Pick<Vote, 'id' | 'question'>[] {
    return this.#database
      .prepare<[string, string], Pick<Vote, 'id' | 'question'>>(
        `SELECT id, question FROM vote WHERE group_id = ?
         AND NOT EXISTS (SELECT 1 FROM vote_opened WHERE vote_id = id AND user_id = ?) ORDER BY created DESC, id LIMIT 20`,
      )
      .all(groupId, userId);
  }

  #toVote({ answers: text, ...row }: VoteRow): Vote {
    const answers = JSON.parse(text) as string[];
    const chosen = this.#database
      .prepare<[string], { answer: number; count: number }>(
        'SELECT answer, COUNT(*) AS count FROM vote_answer WHERE vote_id = ? GROUP BY answer',
      )
      .all(row.id);
    return { ...row, answers, counts: answers.map((_answer, at) => chosen.find(({ answer }) => answer === at)?.count ?? 0) };
  }

  #changed(groupId: string): void {
    const { changes } = this.#record;
    changes.run(() => changes.announce('teamServicesChanged', { groupId }));
  }
}
