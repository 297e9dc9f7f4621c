import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { BusinessStates, LiveParticipant, OtherDevice } from '@/platform/media/common/lives';
import { digits } from '../digits';
import { applySchema } from '../record/schema';
import type { Live } from './room';
import type { Callers } from './stage';

const SCHEMA = `
CREATE TABLE IF NOT EXISTS live_room (
  id TEXT PRIMARY KEY,
  live TEXT,
  states TEXT NOT NULL
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS live_place (
  uid INTEGER PRIMARY KEY AUTOINCREMENT,
  room_id TEXT NOT NULL,
  participant TEXT NOT NULL,
  device TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS live_stage (
  room_id TEXT PRIMARY KEY,
  callers TEXT NOT NULL
) WITHOUT ROWID;
`;

interface KnownRoom {
  live?: Live;
  states: BusinessStates;
}

/** What of the live rooms outlives the service. */
export class LiveRecord {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
    applySchema(database, SCHEMA);
  }

  newLiveId(): string {
    return digits(12);
  }

  roomIds(): string[] {
    return this.#database.prepare<[], string>('SELECT id FROM live_room').pluck().all();
  }

  room(id: string): KnownRoom | undefined {
    const row = this.#database
      .prepare<[string], { live: string | null; states: string }>('SELECT live, states FROM live_room WHERE id = ?')
      .get(id);
    return row && { live: row.live ? JSON.parse(row.live) : undefined, states: JSON.parse(row.states) };
  }

  saveRoom({ id, live, states }: KnownRoom & { id: string }): void {
    this.#database
      .prepare('REPLACE INTO live_room (id, live, states) VALUES (?, ?, ?)')
      .run(id, live ? JSON.stringify(live) : null, JSON.stringify(states));
  }

  callers(roomId: string): Callers | undefined {
    const callers = this.#database
      .prepare<[string], string>('SELECT callers FROM live_stage WHERE room_id = ?')
      .pluck()
      .get(roomId);
    return callers ? (JSON.parse(callers) as Callers) : undefined;
  }

  saveCallers(roomId: string, callers: Callers): void {
    this.#database.prepare('REPLACE INTO live_stage (room_id, callers) VALUES (?, ?)').run(roomId, JSON.stringify(callers));
  }

  /** In the order of joining. */
  places(roomId: string): { participant: LiveParticipant; device: OtherDevice }[] {
    return this.#database
      .prepare<[string], { participant: string; device: string }>(
        'SELECT participant, device FROM live_place WHERE room_id = ? ORDER BY uid',
      )
      .all(roomId)
      .map(({ participant, device }) => ({ participant: JSON.parse(participant), device: JSON.parse(device) }));
  }

  addPlace(roomId: string, person: Omit<LiveParticipant, 'mediaUid'>, device: OtherDevice): LiveParticipant {
    const { lastInsertRowid } = this.#database
      .prepare("INSERT INTO live_place (room_id, participant, device) VALUES (?, '', ?)")
      .run(roomId, JSON.stringify(device));
    const participant = { ...person, mediaUid: Number(lastInsertRowid) };
    this.changePlace(participant);
    return participant;
  }

  changePlace(participant: LiveParticipant): void {
    this.#database
      .prepare('UPDATE live_place SET participant = ? WHERE uid = ?')
      .run(JSON.stringify(participant), participant.mediaUid);
  }

  removePlace(uid: number): void {
    this.#database.prepare('DELETE FROM live_place WHERE uid = ?').run(uid);
  }
}
