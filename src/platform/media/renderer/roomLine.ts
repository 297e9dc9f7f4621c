import { CLIENT_CLOSE } from '@/platform/socket/common/line';
import { Connection, type PageLine } from '@/platform/socket/renderer/connection';
import {
  LINE_PATH,
  REPLACED,
  SIGN_OF_LIFE,
  type IceServer,
  type RoomAnswer,
  type RoomRequests,
  type RoomTable,
  type Told,
} from '../common/roomLine';

/** Milliseconds that joining may take, and each try to come back. */
const JOINING_TIME = 15_000;
const TRY_TIME = 5_000;
/** When the tries begin, in milliseconds after the loss: soon at first. */
const TRIES = [0, 1_000, 4_000, 10_000, 18_000, 25_000];
/** Between the tries that follow. */
const PAUSE = 5_000;

const UNAUTHORISED = 401;

type Joining<Requests extends RoomRequests> = Partial<Requests['join'][0]>;
type JoinAnswer<Requests extends RoomRequests> = Requests['join'][1];

interface LineEvents<Requests extends RoomRequests, Notice> {
  notice(notice: Notice): void;
  lost(): void;
  /** This try to come back has failed. */
  failed(attempt: number): void;
  /** It goes on; what has changed meanwhile shows in the answer. */
  resumed(joined: NonNullable<JoinAnswer<Requests>['result']>, answer: JoinAnswer<Requests>): void;
  /** The server has refused to go on, with a code, or the device has joined anew (`REPLACED`). */
  refused(code: number, answer?: JoinAnswer<Requests>): void;
  tokenExpired(): void;
}

interface Target<Requests extends RoomRequests> {
  line: PageLine;
  /** The page has one line for each purpose. */
  purpose: string;
  /** The room server's address: `http` or `https`. */
  server: string;
  /** What the server is told with each connection, as it is then. */
  introduce(): Joining<Requests>;
}

/** The line to a room's server during one stay in the room, over however many connections. */
export class RoomLine<Requests extends RoomRequests & RoomTable<keyof Requests>, Notice> {
  readonly #target: Target<Requests>;
  readonly #events: LineEvents<Requests, Notice>;
  #connection?: Connection<Requests, Told<Notice>>;
  #mediaUid?: string | number;
  #iceServers: IceServer[] = [];
  /** The number of the last notice that has come, over whichever connection. */
  #heard = 0;
  #lostAt = 0;
  #attempt = 0;
  #timer?: ReturnType<typeof setTimeout>;
  #signs?: ReturnType<typeof setInterval>;
  #isOver = false;

  constructor(target: Target<Requests>, events: LineEvents<Requests, Notice>) {
    this.#target = target;
    this.#events = events;
  }

  /** `first` goes with the first connection only. Fails when the server isn't reached. After a refusal the line is of no use. */
  async join(first: Joining<Requests>): Promise<JoinAnswer<Requests>> {
    return this.#enter(first, JOINING_TIME);
  }

  /** Fails when the server isn't reached, at once while the line is lost. */
  async request<Name extends Exclude<keyof Requests, 'join'> & string>(
    name: Name,
    request: Requests[Name][0],
  ): Promise<Requests[Name][1]> {
    if (!this.#connection?.isOpen) throw new Error('The line is lost');
    return this.#note(await this.#connection.request(name, request));
  }

  /** As the server has named them with the latest connection. */
  readonly iceServers = (): IceServer[] => this.#iceServers;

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

  async #enter(place: object, patience: number): Promise<JoinAnswer<Requests>> {
    const { line, purpose, server, introduce } = this.#target;
    const address = server.replace(/^http/, 'ws') + LINE_PATH;
    const isReturn = 'mediaUid' in place;
    let connection: Connection<Requests, Told<Notice>> | undefined;
    let isLate = false;
    const enter = async () => {
      connection = await Connection.open<Requests, Told<Notice>>(line, { purpose, address }, ([notice, latest]) => {
        this.#note({ latest });
        if (!this.#isOver) this.#events.notice(notice);
      });
      if (isLate || this.#isOver) connection.close();
      return connection.request('join', { ...introduce(), ...place });
    };
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      const silence = new Promise<never>((_, reject) => {
        timer = setTimeout(() => reject(new Error('The server is silent')), patience);
      });
      const answer = this.#note(await Promise.race([enter(), silence]));
      if (answer.result) this.#follow(connection!, answer.result);
      else connection!.close();
      return answer;
    } catch (error) {
      isLate = true;
      // The server may have taken it back already: another try will follow.
      connection?.close(isReturn ? CLIENT_CLOSE.LOST : CLIENT_CLOSE.DONE);
      throw error;
    } finally {
      clearTimeout(timer);
    }
  }

  #note<Answer extends Pick<RoomAnswer, 'latest'>>(answer: Answer): Answer {
    this.#heard = answer.latest || this.#heard;
    return answer;
  }

  #follow(connection: Connection<Requests, Told<Notice>>, { mediaUid, iceServers }: NonNullable<JoinAnswer<Requests>['result']>): void {
    this.#connection = connection;
    this.#mediaUid = mediaUid;
    this.#iceServers = iceServers;
    this.#signs = setInterval(() => void connection.request('here', {}).catch(() => undefined), SIGN_OF_LIFE);
    void connection.ended.then(({ code }) => {
      clearInterval(this.#signs);
      if (this.#isOver) return;
      if (code === REPLACED) {
        this.#refuse(code);
        return;
      }
      this.#lostAt = performance.now();
      this.#attempt = 0;
      this.#events.lost();
      this.#wait();
    });
  }

  #wait(): void {
    const start = TRIES[this.#attempt];
    const delay = start === undefined ? PAUSE : Math.max(0, this.#lostAt + start - performance.now());
    this.#timer = setTimeout(() => void this.#comeBack(), delay);
  }

  async #comeBack(): Promise<void> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const answer = await this.#enter({ mediaUid: this.#mediaUid, heard: this.#heard }, TRY_TIME).catch(() => undefined);
    if (this.#isOver) return;
    if (answer?.result) {
      this.#events.resumed(answer.result, answer);
      return;
    }
    if (answer && answer.code !== UNAUTHORISED) {
      this.#refuse(answer.code, answer);
      return;
    }
    if (answer) this.#events.tokenExpired();
    this.#events.failed(++this.#attempt);
    // Whoever hears of it may have given up.
    if (!this.#isOver) this.#wait();
  }

  #refuse(code: number, answer?: JoinAnswer<Requests>): void {
    this.end();
    this.#events.refused(code, answer);
  }
}
