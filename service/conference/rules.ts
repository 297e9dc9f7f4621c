import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { MeetingRules, Medium } from '@/platform/media/common/hosting';
import type { Flag, UserMediaInfo } from '@/platform/media/common/meetings';
import { flag } from '../checks';
import { applySchema } from '../record/schema';
import type { Place } from './places';

const SCHEMA = `
CREATE TABLE IF NOT EXISTS conference_rules (
  conference_id TEXT PRIMARY KEY REFERENCES conference,
  rules TEXT NOT NULL
);
`;

const SAID_NOTHING = { enable: 1, allowed: 1, count: 0 } as const;
const AT_FIRST: MeetingRules = { lock: 0, allShare: 1, mic: SAID_NOTHING, camera: SAID_NOTHING, broadcast: '' };

/** How hosts keep their meetings, until the last one has left. */
export class Rules {
  readonly #database: Database;
  readonly #changed: (conferenceId: string, rules: MeetingRules) => void;

  constructor(database: Database, changed: (conferenceId: string, rules: MeetingRules) => void) {
    this.#database = database;
    this.#changed = changed;
    applySchema(database, SCHEMA);
  }

  of(conferenceId: string): MeetingRules {
    const rules = this.#database
      .prepare<[string], string>('SELECT rules FROM conference_rules WHERE conference_id = ?')
      .pluck()
      .get(conferenceId);
    // They may have been stored by an earlier service, which knew fewer.
    return { ...AT_FIRST, ...(rules && (JSON.parse(rules) as Partial<MeetingRules>)) };
  }

  change(conferenceId: string, change: Partial<MeetingRules>): void {
    const rules = { ...this.of(conferenceId), ...change };
    this.#database
      .prepare('INSERT OR REPLACE INTO conference_rules (conference_id, rules) VALUES (?, ?)')
      .run(conferenceId, JSON.stringify(rules));
    this.#changed(conferenceId, rules);
  }

  say(conferenceId: string, medium: Medium, enable: Flag, allowed: Flag): void {
    this.change(conferenceId, { [medium]: { enable, allowed, count: this.of(conferenceId)[medium].count + 1 } });
  }

  forget(conferenceId: string): void {
    this.#database.prepare('DELETE FROM conference_rules WHERE conference_id = ?').run(conferenceId);
  }
}

/** Microphone and camera, as somebody has them. */
export type Switches = Partial<Record<Medium, Flag>>;

type Rights = Pick<UserMediaInfo, 'role' | 'mediaState' | Medium>;

/** What is on may stay; what else is to go on needs the right to speak, and that the host has nothing against it. */
export function permitted(
  { role, mediaState, ...before }: Rights,
  wanted: Switches,
  rules: MeetingRules,
  /** What the host has asked for. Each time holds once. */
  invited?: Place['invited'],
): Switches {
  const mayHave = (medium: Medium) => {
    const { enable, allowed } = rules[medium];
    return before[medium] === 1 || (mediaState === 1 && (invited?.delete(medium) || role === 1 || enable === 1 || allowed === 1));
  };
  const media = (['mic', 'camera'] as const).filter((medium) => wanted[medium] !== undefined);
  return Object.fromEntries(media.map((medium) => [medium, flag(flag(wanted[medium]) && mayHave(medium))]));
}
