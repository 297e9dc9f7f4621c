import type { Database } from 'better-sqlite3-multiple-ciphers';
import type { Medium } from '@/platform/media/common/hosting';
import type { UserMediaInfo } from '@/platform/media/common/meetings';
import { PLACE_KEPT, type LineNotice } from '@/platform/media/common/meetingLine';
import type { Line as RoomLine } from '../roomLine';
import { RoomPlace } from '../roomPlace';

export type Line = RoomLine<LineNotice>;

/** One device's place in a meeting. Who comes back gets the lists anew, so that it `hear`s what is meant for it alone. */
export class Place extends RoomPlace<LineNotice> {
  /** What the host has asked this person to switch on, or to share. */
  readonly invited = new Set<Medium | 'share'>();

  constructor(
    readonly conferenceId: string,
    readonly record: UserMediaInfo,
  ) {
    super();
  }

  get uid(): string {
    return this.record.mediaUid;
  }
}

type NewPlace = Omit<UserMediaInfo, 'mediaUid' | 'shareMediaUid' | 'userCombinedId'>;

/** Who is in which meeting. Changes are told to all that are in it. */
export class Places {
  readonly #database: Database;
  readonly #left: (conferenceId: string) => void;
  readonly #places = new Map<string, Map<string, Place>>();
  /** Whom hosts have removed, until the service ends. */
  readonly #expelled = new Set<string>();

  /** `left` is told whenever somebody has left a meeting. */
  constructor(database: Database, left: (conferenceId: string) => void) {
    this.#database = database;
    this.#left = left;
    const rows = database
      .prepare<[], { id: string; record: string }>('SELECT conference_id AS id, record FROM conference_place ORDER BY number')
      .all();
    // They come back by themselves after a restart of the service.
    for (const { id, record } of rows) this.#wait(this.#put(new Place(id, JSON.parse(record) as UserMediaInfo)));
  }

  /** In the order of joining. */
  in(conferenceId: string): Place[] {
    return [...(this.#places.get(conferenceId)?.values() ?? [])];
  }

  all(): Place[] {
    return [...this.#places.values()].flatMap((places) => [...places.values()]);
  }

  get(conferenceId: string, uid: string): Place | undefined {
    return this.#places.get(conferenceId)?.get(uid);
  }

  ofDevice(conferenceId: string, userId: string, deviceId: string): Place | undefined {
    return this.in(conferenceId).find(({ record }) => record.userId === userId && record.deviceId === deviceId);
  }

  /** `earlier` is the place of the same device, which this one takes over. */
  add(conferenceId: string, person: NewPlace, line: Line, earlier?: Place): Place {
    const { userId, deviceId } = person;
    const place = this.#database.transaction(() => {
      if (earlier) this.#drop(earlier);
      const number = this.#database
        .prepare<[string, string, string], number>(
          "INSERT INTO conference_place (conference_id, user_id, device_id, record) VALUES (?, ?, ?, '') RETURNING number",
        )
        .pluck()
        .get(conferenceId, userId, deviceId)!;
      const added = new Place(conferenceId, {
        ...person,
        userCombinedId: `${userId}#${deviceId}`,
        mediaUid: String(2 * number),
        shareMediaUid: String(2 * number + 1),
      });
      this.#write(added);
      return this.#put(added);
    })();
    place.line = line;
    this.tell(conferenceId, { ...(earlier && { left: [earlier.uid] }), users: [place.record] }, place);
    return place;
  }

  /** The line is lost; the place stays for a while, in milliseconds. */
  lose(place: Place, kept = PLACE_KEPT): void {
    place.line = undefined;
    this.#wait(place, kept);
  }

  change(place: Place, change: Partial<UserMediaInfo>): void {
    this.changeAll([[place, change]]);
  }

  /** At once, so that nobody sees a state between. */
  changeAll(changes: [Place, Partial<UserMediaInfo>][], isTransfer?: true): void {
    const isNews = ([{ record }, change]: (typeof changes)[number]) =>
      Object.entries(change).some(([name, value]) => record[name as keyof UserMediaInfo] !== value);
    const news = changes.filter(isNews);
    for (const [place, change] of news) {
      Object.assign(place.record, change);
      this.#write(place);
    }
    const users = news.map(([{ record }]) => record);
    if (users.length) this.tell(news[0]![0].conferenceId, { users, isTransfer });
  }

  remove(place: Place): void {
    if (this.get(place.conferenceId, place.uid) !== place) return;
    this.#drop(place);
    this.tell(place.conferenceId, { left: [place.uid] });
    this.#left(place.conferenceId);
  }

  /** The host has removed them. They hear of it, too, and who doesn't finds it when coming back. */
  expel(conferenceId: string, places: Place[]): void {
    this.tell(conferenceId, { left: places.map(({ uid }) => uid), areRemoved: true });
    for (const place of places) {
      const { line } = place;
      this.#expelled.add(place.uid);
      this.#drop(place);
      line?.close();
    }
    this.#left(conferenceId);
  }

  wasExpelled(uid: string): boolean {
    return this.#expelled.has(uid);
  }

  /** Everybody leaves at once. */
  clear(conferenceId: string, reason: number, but: Place): void {
    for (const place of this.in(conferenceId)) {
      const { line } = place;
      this.#drop(place);
      if (place !== but) line?.notify({ ended: reason });
    }
  }

  tell(conferenceId: string, notice: LineNotice, but?: Place): void {
    for (const place of this.in(conferenceId)) if (place !== but) place.line?.notify(notice);
  }

  /** The service ends; the places stay in its record. */
  stop(): void {
    for (const place of this.all()) {
      clearTimeout(place.timer);
      place.line = undefined;
    }
    this.#places.clear();
  }

  #put(place: Place): Place {
    const places = this.#places.get(place.conferenceId) ?? new Map<string, Place>();
    this.#places.set(place.conferenceId, places.set(place.uid, place));
    return place;
  }

  #wait(place: Place, kept = PLACE_KEPT): void {
    place.timer = setTimeout(() => this.remove(place), kept);
  }

  #drop(place: Place): void {
    const { conferenceId, uid, record } = place;
    clearTimeout(place.timer);
    place.line = undefined;
    const places = this.#places.get(conferenceId)!;
    places.delete(uid);
    if (!places.size) this.#places.delete(conferenceId);
    this.#database
      .prepare('DELETE FROM conference_place WHERE conference_id = ? AND user_id = ? AND device_id = ?')
      .run(conferenceId, record.userId, record.deviceId);
  }

  #write({ conferenceId, record }: Place): void {
    this.#database
      .prepare('UPDATE conference_place SET record = ? WHERE conference_id = ? AND user_id = ? AND device_id = ?')
      .run(JSON.stringify(record), conferenceId, record.userId, record.deviceId);
  }
}
