import type { Database } from 'better-sqlite3-multiple-ciphers';
import { CONF_CREATE_TYPE, JOIN_TYPE, type ConferenceInfo, type ConferenceSettings, type ConfParticipant } from '@/platform/media/common/meetings';
import { portraitAddress } from '../account/portrait';
import type { ServiceContext } from '../context';
import { digits } from '../digits';
import { applySchema } from '../record/schema';

/**
 * `conference_invited` holds the host too. `conference_place` has a row for each device in a meeting, so that a restart of
 * the service ends none; its `record` is a `UserMediaInfo` without what the other columns tell.
 */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS conference (
  id TEXT PRIMARY KEY,
  chairman_id TEXT NOT NULL REFERENCES account,
  start_time INTEGER NOT NULL,
  end_time INTEGER NOT NULL,
  settings TEXT NOT NULL,
  participant_code TEXT NOT NULL,
  chairman_code TEXT NOT NULL,
  ended INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS conference_end ON conference (end_time);

CREATE TABLE IF NOT EXISTS conference_invited (
  entry INTEGER PRIMARY KEY,
  conference_id TEXT NOT NULL REFERENCES conference,
  user_id TEXT NOT NULL REFERENCES account,
  UNIQUE (conference_id, user_id)
);
CREATE INDEX IF NOT EXISTS conference_invited_user ON conference_invited (user_id);

CREATE TABLE IF NOT EXISTS conference_place (
  number INTEGER PRIMARY KEY AUTOINCREMENT,
  conference_id TEXT NOT NULL REFERENCES conference,
  user_id TEXT NOT NULL REFERENCES account,
  device_id TEXT NOT NULL,
  record TEXT NOT NULL,
  UNIQUE (conference_id, user_id, device_id)
);
`;

export interface Meeting {
  id: string;
  chairmanId: string;
  startTime: number;
  endTime: number;
  settings: ConferenceSettings;
  participantCode: string;
  chairmanCode: string;
  ended: boolean;
  isRunning: boolean;
}

/** What its host can say of a meeting. */
export interface MeetingPlan extends Pick<Meeting, 'startTime' | 'endTime' | 'settings'> {
  invited: string[];
}

export interface MeetingFilter {
  userId: string;
  endsAfter: number;
  onlyCreated: boolean;
  /** 0 nobody is in it, 1 running. */
  states: unknown[];
}

interface MeetingPage {
  after?: { startTime: number; id: string };
  limit: number;
}

const valuesOf = ({ userId, endsAfter, onlyCreated, states }: MeetingFilter) => ({
  userId,
  endsAfter,
  invited: Number(!onlyCreated),
  empty: Number(states.includes(0)),
  running: Number(states.includes(1)),
});

interface Row {
  id: string;
  chairman_id: string;
  start_time: number;
  end_time: number;
  settings: string;
  participant_code: string;
  chairman_code: string;
  ended: number;
  running: number;
}

const IS_RUNNING = 'EXISTS (SELECT 1 FROM conference_place WHERE conference_id = conference.id)';
const IS_INVITED = 'EXISTS (SELECT 1 FROM conference_invited WHERE conference_id = conference.id AND user_id = @userId)';
/** As long as people are in it, a meeting isn't over. */
const IS_LISTED = `ended = 0 AND (end_time > @endsAfter OR ${IS_RUNNING})
  AND (chairman_id = @userId OR @invited AND ${IS_INVITED})
  AND CASE ${IS_RUNNING} WHEN 1 THEN @running ELSE @empty END`;

/** The meetings and whom they are for. */
export class Meetings {
  readonly #context: ServiceContext;
  readonly #database: Database;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#database = context.record.database;
    applySchema(this.#database, SCHEMA);
  }

  get(id: string): Meeting | undefined {
    const row = this.#database
      .prepare<[string], Row>(`SELECT *, ${IS_RUNNING} AS running FROM conference WHERE id = ?`)
      .get(id);
    return row && toMeeting(row);
  }

  create({ invited, chairmanId, startTime, endTime, settings }: MeetingPlan & Pick<Meeting, 'chairmanId'>): Meeting {
    return this.#database.transaction(() => {
      let id = digits(10);
      while (this.get(id)) id = digits(10);
      this.#database
        .prepare(
          `INSERT INTO conference (id, chairman_id, start_time, end_time, settings, participant_code, chairman_code)
           VALUES (?, ?, ?, ?, ?, ?, ?)`,
        )
        .run(id, chairmanId, startTime, endTime, JSON.stringify(settings), digits(6), digits(9));
      this.invite(id, [chairmanId, ...invited]);
      return this.get(id)!;
    })();
  }

  change(id: string, { invited, startTime, endTime, settings }: MeetingPlan): void {
    this.#database.transaction(() => {
      this.#database
        .prepare('UPDATE conference SET start_time = ?, end_time = ?, settings = ? WHERE id = ?')
        .run(startTime, endTime, JSON.stringify(settings), id);
      this.#database.prepare('DELETE FROM conference_invited WHERE conference_id = ?').run(id);
      this.invite(id, [this.get(id)!.chairmanId, ...invited]);
    })();
  }

  /** Ids of nobody are passed over. */
  invite(id: string, userIds: string[]): void {
    const invite = this.#database.prepare(
      'INSERT OR IGNORE INTO conference_invited (conference_id, user_id) SELECT ?, id FROM account WHERE id = ?',
    );
    this.#database.transaction(() => {
      for (const userId of userIds) invite.run(id, userId);
    })();
  }

  isInvited(id: string, userId: string): boolean {
    return this.#database
      .prepare('SELECT 1 FROM conference_invited WHERE conference_id = ? AND user_id = ?')
      .pluck()
      .get(id, userId) !== undefined;
  }

  /** Everybody, in the order of the invitations. */
  invited(id: string): ConfParticipant[] {
    const { accounts } = this.#context.record;
    return this.#database
      .prepare<[string], string>('SELECT user_id FROM conference_invited WHERE conference_id = ? ORDER BY entry')
      .pluck()
      .all(id)
      .map((userId) => {
        const { site, nickname } = accounts.get(userId)!;
        const extensions = { head_imd: portraitAddress(this.#context, userId), username: nickname };
        return { userId, siteId: String(site), nickname, extensions };
      });
  }

  /** In the order of their start. */
  list(filter: MeetingFilter, { after = { startTime: -1, id: '' }, limit }: MeetingPage): Meeting[] {
    return this.#database
      .prepare<object, Row>(
        `SELECT *, ${IS_RUNNING} AS running FROM conference
         WHERE (start_time, id) > (@startTime, @id) AND ${IS_LISTED}
         ORDER BY start_time, id LIMIT @limit`,
      )
      .all({ ...valuesOf(filter), ...after, limit })
      .map(toMeeting);
  }

  count(filter: MeetingFilter): number {
    return this.#database.prepare<object, number>(`SELECT count(*) FROM conference WHERE ${IS_LISTED}`).pluck().get(valuesOf(filter))!;
  }

  /** Counts from now when it should be over already. Answers the new end. */
  extend(id: string, minutes: number): number {
    const endTime = Math.max(this.get(id)!.endTime, Date.now()) + minutes * 60_000;
    this.#database.prepare('UPDATE conference SET end_time = ? WHERE id = ?').run(endTime, id);
    return endTime;
  }

  end(id: string): void {
    this.#database.prepare('UPDATE conference SET ended = 1 WHERE id = ?').run(id);
  }

  /** As this user may know it. */
  describe(meeting: Meeting, userId: string): ConferenceInfo {
    const { accounts } = this.#context.record;
    const host = accounts.get(meeting.chairmanId)!;
    const siteId = String(host.site);
    return {
      conferenceId: meeting.id,
      siteId: host.site,
      startTime: meeting.startTime,
      endTime: meeting.endTime,
      conferenceState: meeting.isRunning ? 1 : 0,
      chairmanId: host.id,
      chairmanNickname: host.nickname,
      participants: this.invited(meeting.id).map((each) => (each.siteId === siteId ? each : { ...each, nickname: null, extensions: {} })),
      conferenceSettings: {
        ...meeting.settings,
        participantCode: meeting.participantCode,
        ...(userId === host.id && { chairmanCode: meeting.chairmanCode }),
      },
    };
  }
}

/** For meetings that were stored by an earlier service, which knew fewer settings. */
const AT_FIRST: ConferenceSettings = {
  waitingRoomState: 0,
  topic: '',
  timeZone: '',
  joinType: JOIN_TYPE.PRIVATE,
  type: CONF_CREATE_TYPE.SCHEDULE_CONF,
  mediaType: 0,
  micState: 0,
  cameraState: 0,
  joinBeforeChairman: 0,
};

function toMeeting(row: Row): Meeting {
  return {
    id: row.id,
    chairmanId: row.chairman_id,
    startTime: row.start_time,
    endTime: row.end_time,
    settings: { ...AT_FIRST, ...(JSON.parse(row.settings) as Partial<ConferenceSettings>) },
    participantCode: row.participant_code,
    chairmanCode: row.chairman_code,
    ended: row.ended === 1,
    isRunning: row.running === 1,
  };
}
