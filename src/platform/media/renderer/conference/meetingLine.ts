import { CLIENT_CLOSE } from '@/platform/socket/common/line';
import { Connection, type PageLine } from '@/platform/socket/renderer/connection';
import {
  LINE_PATH,
  REPLACED,
  SIGN_OF_LIFE,
  type Joined,
  type JoinRequest,
  type LineNotice,
  type LineRequests,
  type Outcome,
} from '../../common/meetingLine';

/** Milliseconds that joining may take, and each try to come back. */
const JOINING_TIME = 15_000;
const TRY_TIME = 5_000;
/** When the tries begin, in milliseconds after the loss: soon at first, and the sixth ends with the server's patience. */
const TRIES = [0, 1_000, 4_000, 10_000, 18_000, 25_000];
/** Between the tries that nobody counts on any more. */
const PAUSE = 5_000;

const UNAUTHORISED = 401;

type MeetingConnection = Connection<LineRequests, LineNotice>;

interface LineEvents {
  notice(notice: LineNotice): void;
  lost(): void;
  /** This try to come back has failed. */
  failed(attempt: number): void;
  /** It goes on; what has changed meanwhile shows in `joined`. */
  resumed(joined: Joined): void;
  /** The server has refused to go on, with a code, or the device has joined anew (`REPLACED`). */
  refused(code: number): void;
  tokenExpired(): void;
}

interface Target {
  line: PageLine;
  /** The meeting server's address: `http` or `https`. */
  server: string;
  /** What the server is told with each connection, as it is then. */
  introduce(): Omit<JoinRequest, 'code' | 'mediaUid'>;
}

/** The line to the meeting server during one stay in a meeting, over however many connections. */
export class MeetingLine {
  readonly #target: Target;
  readonly #events: LineEvents;
  #connection?: MeetingConnection;
  #mediaUid?: string;
  #lostAt = 0;
  #attempt = 0;
  #timer?: ReturnType<typeof setTimeout>;
  #signs?: ReturnType<typeof setInterval>;
  #isOver = false;

  constructor(target: Target, events: LineEvents) {
    this.#target = target;
    this.#events = events;
  }

  /** Fails when the server isn't reached. After a refusal the line is of no use any more. */
  async join(code: string): Promise<LineRequests['join'][1]> {
    return this.#enter({ code }, JOINING_TIME);
  }

  /** Fails when the server isn't reached, at once while the line is lost. */
  async request<Name extends Exclude<keyof LineRequests, 'join'>>(
    name: Name,
    request: LineRequests[Name][0],
  ): Promise<Outcome> {
    if (!this.#connection?.isOpen) throw new Error('The line is lost');
    return this.#connection.request(name, request);
  }

  /** There is a new token: a refused line tries it at once. */
  renew(): void {
    if (this.#timer) void this.#comeBack();
  }

  end(): void {
    this.#isOver = true;
    clearTimeout(this.#timer);
    clearInterval(this.#signs);
    this.#connection?.close();
  }

  async #enter(place: Pick<JoinRequest, 'code' | 'mediaUid'>, patience: number): Promise<LineRequests['join'][1]> {
    const { line, server, introduce } = this.#target;
    const address = server.replace(/^http/, 'ws') + LINE_PATH;
    let connection: MeetingConnection | undefined;
    let isLate = false;
    const enter = async () => {
      connection = await Connection.open<LineRequests, LineNotice>(line, { purpose: 'meeting', address }, (notice) => {
        if (!this.#isOver) this.#events.notice(notice);
      });
      if (isLate || this.#isOver) connection.close();
      return connection.request('join', { ...introduce(), ...place });
    };
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      const silence = new Promise<never>((_, reject) => {
        timer = setTimeout(() => reject(new Error('The meeting server is silent')), patience);
      });
      const answer = await Promise.race([enter(), silence]);
      if (answer.result) this.#follow(connection!, answer.result);
      else connection!.close();
      return answer;
    } catch (error) {
      isLate = true;
      // The server may have taken it back already: another try will follow.
      connection?.close(place.mediaUid ? CLIENT_CLOSE.LOST : CLIENT_CLOSE.DONE);
      throw error;
    } finally {
      clearTimeout(timer);
    }
  }

  #follow(connection: MeetingConnection, { mediaUid }: Joined): void {
    this.#connection = connection;
    this.#mediaUid = mediaUid;
    this.#signs = setInterval(() => void connection.request('here', {}).catch(() => undefined), SIGN_OF_LIFE);
    void connection.ended.then(({ code }) => {
      clearInterval(this.#signs);
      if (this.#isOver) return;
      if (code === REPLACED) {
        this.#refuse(code);
        return;
      }
      this.#lostAt = Date.now();
      this.#attempt = 0;
      this.#events.lost();
      this.#wait();
    });
  }

  #wait(): void {
    const start = TRIES[this.#attempt];
    const delay = start === undefined ? PAUSE : Math.max(0, this.#lostAt + start - Date.now());
    this.#timer = setTimeout(() => void this.#comeBack(), delay);
  }

  async #comeBack(): Promise<void> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const answer = await this.#enter({ mediaUid: this.#mediaUid }, TRY_TIME).catch(() => undefined);
    if (this.#isOver) return;
    if (answer?.result) {
      this.#events.resumed(answer.result);
      return;
    }
    if (answer && answer.code !== UNAUTHORISED) {
      this.#refuse(answer.code);
      return;
    }
    if (answer) this.#events.tokenExpired();
    this.#events.failed(++this.#attempt);
    // Whoever hears of it may have given up.
    if (!this.#isOver) this.#wait();
  }

  #refuse(code: number): void {
    this.end();
    this.#events.refused(code);
  }
}
