import type { WebSocket } from 'ws';
import type { DrawingRequests } from '@/platform/media/common/drawing';
import type { HostRequests } from '@/platform/media/common/hosting';
import type { Joined, JoinRequest, LineNotice, LineRequests, Outcome } from '@/platform/media/common/meetingLine';
import { CONF_CREATE_TYPE, MEETING_CODE, type EntranceRequests, type MeetingCode } from '@/platform/media/common/meetings';
import { REPLACED, SESSION_ENDED } from '@/platform/media/common/roomLine';
import { isNewer } from '@/common/isNewer';
import { portraitAddress } from '../account/portrait';
import { flag, list, number, text, WrongRequest } from '../checks';
import { hasRefusedWords } from '../clientApi/nickname';
import type { ServiceContext } from '../context';
import { iceServersOf } from '../relay';
import { handle, serveRoomLine } from '../roomLine';
import type { Account } from '../record';
import type { Signalling } from '../signalling';
import type { Caller } from '../sockets';
import { mayJoin } from './admission';
import type { ConferenceOptions } from './control';
import { MeetingDrawings } from './drawing';
import { hasRoomToSpeak, hostHandlers, isHost } from './hosting';
import type { Meetings } from './meetings';
import { Places, type Line, type Place } from './places';
import { permitted, Rules, type Switches } from './rules';
import { shareHandler } from './sharing';
import { WaitingRooms } from './waitingRooms';

/** The reason that people read as the meeting's end. */
const ENDED_BY_HOST = 0;
const { OK, FORBIDDEN, ENDED, PLACE_LOST, WRONG_CODE, FULL, CLIENT_TOO_OLD, LOCKED, DENIED, REFUSED_WORDS, WAITING_ROOM } =
  MEETING_CODE;

/** Milliseconds. */
const SIGNED_OUT_KEPT = 10_000;

const LONGEST_NAME = 128;
const LONGEST_DATA = 4_000;
/** Of one person in one meeting. */
const MOST_DEVICES = 5;
export const LONGEST_SIGNAL = 64_000;

/** What everybody in a meeting may ask. */
type Handlers = {
  [Name in Exclude<keyof LineRequests, 'join' | keyof HostRequests>]: (
    place: Place,
    request: Partial<LineRequests[Name][0]>,
  ) => LineRequests[Name][1];
};

type OwnHandlers = Omit<Handlers, keyof DrawingRequests | 'share'>;

const refused = (code: number): Outcome => ({ code });
const DONE: Outcome = { code: OK };

/** Serves those who are in a meeting. */
export class MeetingRooms {
  readonly #context: ServiceContext;
  readonly #meetings: Meetings;
  readonly #signalling: Signalling;
  readonly #options: ConferenceOptions;
  readonly #places: Places;
  readonly #waitingRooms: WaitingRooms;
  readonly #rules: Rules;
  readonly #drawings: MeetingDrawings;
  readonly #handlers: Handlers;
  readonly #hostHandlers: ReturnType<typeof hostHandlers>;

  constructor(context: ServiceContext, meetings: Meetings, signalling: Signalling, options: ConferenceOptions) {
    this.#context = context;
    this.#meetings = meetings;
    this.#signalling = signalling;
    this.#options = options;
    this.#rules = new Rules(context.record.database, (conferenceId, rules) => this.#places.tell(conferenceId, { rules }));
    this.#places = new Places(context.record.database, (conferenceId) => {
      const people = this.#places.in(conferenceId);
      const next = people.find(({ record }) => !record.mediaState);
      if (next && hasRoomToSpeak(people, options)) this.#places.change(next, { mediaState: 1 });
      if (people.length) return;
      this.#rules.forget(conferenceId);
      if (meetings.get(conferenceId)?.settings.type === CONF_CREATE_TYPE.INSTANT_CONF) meetings.end(conferenceId);
    });
    this.#waitingRooms = new WaitingRooms(context.record.database, (conferenceId) => {
      this.#hostOf(conferenceId)?.line?.notify({ waiting: this.#waitingRooms.list(conferenceId) });
    });
    this.#drawings = new MeetingDrawings(this.#places);
    const share = shareHandler(this.#places, this.#rules);
    this.#handlers = {
      ...this.#drawings.handlers,
      ...this.#ownHandlers,
      share: (place, request) => {
        const wasSharing = place.record.shareState;
        const outcome = share(place, request);
        if (outcome.code === OK && (wasSharing || place.record.shareState)) this.#drawings.end(place.conferenceId);
        return outcome;
      },
    };
    this.#hostHandlers = hostHandlers({
      meetings,
      places: this.#places,
      rules: this.#rules,
      waitingRooms: this.#waitingRooms,
      options,
      hostChanged: (conferenceId) => this.#hostChanged(conferenceId),
    });
  }

  /** Ends the lines that were opened in an account session. Who has another token comes back at once, or has signed out. */
  endSession(session: string): void {
    for (const place of this.#places.all()) {
      if (place.line?.session !== session) continue;
      place.line.close(SESSION_ENDED);
      this.#places.lose(place, SIGNED_OUT_KEPT);
    }
  }

  /** Serves a new connection, whose first request must be to join. */
  serve(socket: WebSocket, caller: Caller): void {
    serveRoomLine<Place, LineNotice>(socket, caller, this.#context, {
      join: (request, line, account) => {
        const place = this.#join(request, line, account);
        if (typeof place === 'number') return { answer: refused(place) };
        const receive = (from: string, signal: string) => line.notify({ from, signal });
        return {
          place,
          disconnect: this.#signalling.connect(place.conferenceId, place.uid, receive),
          answer: { code: OK, result: this.#describe(place) } satisfies LineRequests['join'][1],
        };
      },
      request: (place, name, request) => {
        if (this.#places.get(place.conferenceId, place.uid) !== place) return refused(PLACE_LOST);
        if (!Object.hasOwn(this.#hostHandlers, name)) return handle(this.#handlers, place, name, request);
        return isHost(place) ? handle(this.#hostHandlers, place, name, request) : refused(FORBIDDEN);
      },
      ended: (place, line, isForGood) => {
        if (place.line !== line) return;
        if (isForGood) this.#places.remove(place);
        else this.#places.lose(place);
      },
    });
  }

  /** The service ends; those who are in a meeting come back to the next one. */
  stop(): void {
    this.#places.stop();
    this.#waitingRooms.stop();
  }

  /** Somebody who may not enter yet asks again. */
  waitForEntrance(
    userId: string,
    request: Partial<EntranceRequests['waitForEntrance'][0]>,
  ): EntranceRequests['waitForEntrance'][1] {
    const conferenceId = text(request.conferenceId);
    const deviceId = text(request.deviceId);
    const outcome = this.#mayJoin(conferenceId, userId, deviceId, request.code);
    if (outcome === WAITING_ROOM) {
      const { nickname } = this.#context.record.accounts.get(userId)!;
      const headImg = portraitAddress(this.#context, userId);
      this.#waitingRooms.keep(conferenceId, { userId, deviceId, userCombinedId: `${userId}#${deviceId}`, nickname, headImg });
    }
    const host = this.#hostOf(conferenceId)?.record;
    return { outcome, chairmanId: host?.userId ?? '', chairmanDeviceId: host?.deviceId ?? '' };
  }

  #hostOf(conferenceId: string): Place | undefined {
    return this.#places.in(conferenceId).find(isHost);
  }

  /** There is another host than before. */
  #hostChanged(conferenceId: string): void {
    const waiting = this.#waitingRooms.list(conferenceId);
    for (const place of this.#places.in(conferenceId)) place.line?.notify({ waiting: isHost(place) ? waiting : [] });
  }

  #mayJoin(conferenceId: string, userId: string, deviceId: string, code: unknown): MeetingCode {
    const verdict = this.#waitingRooms.verdict(conferenceId, userId);
    const outcome = mayJoin(this.#meetings, conferenceId, userId, typeof code === 'string' ? code : '', verdict);
    if (!this.#rules.of(conferenceId).lock || (outcome !== OK && outcome !== WAITING_ROOM)) return outcome;
    // Who has fallen out comes back, and where the host is missing somebody has to become it.
    const isNextHost = !this.#hostOf(conferenceId) && code === this.#meetings.get(conferenceId)!.chairmanCode;
    return isNextHost || this.#places.ofDevice(conferenceId, userId, deviceId) ? outcome : LOCKED;
  }

  /** The place, or the code with which it is refused. */
  #join(request: Partial<JoinRequest>, line: Line, account: Account): Place | MeetingCode {
    const conferenceId = text(request.conferenceId);
    const deviceId = text(request.deviceId);
    const earlier = this.#places.ofDevice(conferenceId, account.id, deviceId);
    if (request.mediaUid) {
      if (this.#meetings.get(conferenceId)?.ended) return ENDED;
      if (earlier?.uid !== request.mediaUid) return this.#places.wasExpelled(text(request.mediaUid)) ? DENIED : PLACE_LOST;
      earlier.resume(line, number(request.heard ?? 0));
      this.#switch(earlier, request);
      return earlier;
    }

    if (isNewer(this.#options.lowestVersion, text(request.version))) return CLIENT_TOO_OLD;
    const outcome = this.#mayJoin(conferenceId, account.id, deviceId, request.code);
    if (outcome !== OK) return outcome;
    const others = this.#places.in(conferenceId).filter((other) => other !== earlier);
    const isTooMany = others.filter((other) => other.record.userId === account.id).length >= MOST_DEVICES;
    if (others.length >= this.#options.places || isTooMany) return FULL;
    const hasHost = others.some((other) => other.record.role === 1);
    const isHost = earlier?.record.role === 1 || request.code === this.#meetings.get(conferenceId)!.chairmanCode;
    const role = flag(!hasHost && isHost);
    const mediaState = flag(role || hasRoomToSpeak(others, this.#options));
    const rights = { role, mediaState, mic: 0, camera: 0 } as const;
    const person = {
      ...rights,
      ...permitted(rights, request, this.#rules.of(conferenceId)),
      userId: account.id,
      deviceId,
      nickname: account.nickname,
      nicknameChanged: 0 as const,
      headImg: portraitAddress(this.#context, account.id),
      shareState: 0 as const,
      raiseHands: 0 as const,
      terminalType: Number(request.terminalType) || 0,
    };
    earlier?.line?.close(REPLACED);
    return this.#places.add(conferenceId, person, line, earlier);
  }

  /** Notes what the person has on, as far as they may. False when that isn't all. */
  #switch(place: Place, media: Switches): boolean {
    const change = permitted(place.record, media, this.#rules.of(place.conferenceId), place.invited);
    this.#places.change(place, change);
    return change.mic === media.mic && change.camera === media.camera;
  }

  #describe({ conferenceId, uid, record: { userId, role } }: Place): Joined {
    return {
      ...(role === 1 && { waiting: this.#waitingRooms.list(conferenceId) }),
      mediaUid: uid,
      iceServers: iceServersOf(this.#context.relay, userId),
      mediaProvider: this.#options.mediaProvider,
      rules: this.#rules.of(conferenceId),
      drawing: this.#drawings.of(conferenceId),
      users: this.#places.in(conferenceId).map(({ record }) => record),
      conferenceInfo: this.#meetings.describe(this.#meetings.get(conferenceId)!, userId),
    };
  }

  readonly #ownHandlers: OwnHandlers = {
    leave: (place, { endsForAll }) => {
      const mayEnd = place.record.role === 1;
      if (endsForAll && mayEnd) {
        this.#meetings.end(place.conferenceId);
        this.#places.clear(place.conferenceId, ENDED_BY_HOST, place);
        return DONE;
      }
      this.#places.remove(place);
      return endsForAll ? refused(FORBIDDEN) : DONE;
    },

    media: (place, request) => {
      if (this.#switch(place, request)) return DONE;
      place.line?.notify({ users: [place.record] });
      return refused(FORBIDDEN);
    },

    rename: (place, request) => {
      const nickname = text(request.nickname, LONGEST_NAME).trim();
      if (!nickname) throw new WrongRequest('The name is empty');
      if (hasRefusedWords(nickname)) return refused(REFUSED_WORDS);
      this.#places.change(place, { nickname, nicknameChanged: 1 });
      return DONE;
    },

    applyChairman: (place, { code }) => {
      if (this.#hostOf(place.conferenceId)) return refused(FORBIDDEN);
      if (text(code) !== this.#meetings.get(place.conferenceId)!.chairmanCode) return refused(WRONG_CODE);
      this.#places.change(place, { role: 1, mediaState: 1, raiseHands: 0 });
      this.#hostChanged(place.conferenceId);
      return DONE;
    },

    raiseHand: (place, { raiseHands }) => {
      this.#places.change(place, { raiseHands: flag(raiseHands) });
      return DONE;
    },

    notifyAppData: ({ conferenceId, record: { userId, deviceId } }, request) => {
      const data = text(request.data, LONGEST_DATA);
      const targets = list(request.targets).map((target) => {
        const { userId: to, deviceId: device } = Object(target);
        return this.#places.ofDevice(conferenceId, text(to), text(device));
      });
      for (const target of new Set(targets)) target?.hear({ personal: ['onNotifyAppData', { userId, deviceId, data }] });
      return DONE;
    },

    signal: ({ conferenceId, uid }, { to, signal }) => {
      this.#signalling.pass(conferenceId, uid, text(to), text(signal, LONGEST_SIGNAL));
      return DONE;
    },

    here: () => DONE,
  };
}
