import { Connection as SocketConnection, type PageLine } from '@/platform/socket/renderer/connection';
import { CLOSE_CODE, type Requests } from '../common/protocol';
import { CONNECTION_CODE, type AccountInfo, type ConnectionFailure } from '../common/types';
import type { Connection } from './connection';

/** Milliseconds before the session tries by itself: each pause is twice the one before. */
const FIRST_PAUSE = 500;
const LONGEST_PAUSE = 30_000;
/** An expired token normally ends this pause sooner, by being replaced. */
const TOKEN_PAUSE = 5 * 60_000;

interface SessionEvents {
  connected(connection: Connection, times: { retractTime: number; editTime: number }): void;
  failed(failure: ConnectionFailure): void;
}

class LoginRefused extends Error {
  constructor(readonly failure: ConnectionFailure) {
    super(`The login was refused with code ${failure.code}`);
  }
}

/**
 * One signing in, from `login` to `logout`, over however many connections. It has one at a time and makes the next by
 * itself. Lost connections, refused logins and failed tries that somebody asked for are told; its own failed tries not.
 */
export class Session {
  readonly #line: PageLine;
  readonly #events: SessionEvents;
  readonly #id = crypto.randomUUID();
  #account: AccountInfo;
  #route: () => Promise<string>;
  #connection?: Connection;
  #accepted = false;
  /** The try that is under way. */
  #attempt?: symbol;
  #asked = false;
  #over = false;
  #pause = FIRST_PAUSE;
  #timer?: ReturnType<typeof setTimeout>;
  #refusedToken?: string;

  constructor(line: PageLine, account: AccountInfo, events: SessionEvents) {
    this.#line = line;
    this.#account = account;
    this.#events = events;
    this.#route = () => Promise.reject(new Error('No route is known'));
  }

  get uid(): string {
    return this.#account.uid;
  }

  get connection(): Connection | undefined {
    return this.#connection?.isOpen ? this.#connection : undefined;
  }

  /** Tries now, also in place of a try that hangs; `route` gives the address of the route lookup. */
  connect(route: () => Promise<string>): void {
    this.#route = route;
    this.#asked = true;
    this.#attempt = undefined;
    void this.#try();
  }

  renew(account: AccountInfo): void {
    this.#account = account;
    if (this.#refusedToken && this.#refusedToken !== account.accesstoken) void this.#try();
  }

  end(): void {
    this.#over = true;
    clearTimeout(this.#timer);
    this.#connection?.close();
  }

  async #try(): Promise<void> {
    if (this.#attempt || this.#over || this.connection) return;
    const attempt = (this.#attempt = Symbol('try'));
    clearTimeout(this.#timer);
    const { accesstoken } = this.#account;
    this.#refusedToken = undefined;
    try {
      const [connection, times] = await this.#open(attempt);
      if (this.#over || this.#attempt !== attempt) {
        connection.close();
        return;
      }
      this.#attempt = undefined;
      this.#connection = connection;
      this.#accepted = true;
      this.#asked = false;
      this.#pause = FIRST_PAUSE;
      void connection.ended.then((end) => this.#lost(end));
      this.#events.connected(connection, times);
    } catch (error) {
      if (this.#over || this.#attempt !== attempt) return;
      this.#attempt = undefined;
      const failure = error instanceof LoginRefused ? error.failure : { code: CONNECTION_CODE.NOT_REACHED };
      if (failure.code === CONNECTION_CODE.TOKEN_EXPIRED && this.#account.accesstoken !== accesstoken) {
        void this.#try();
        return;
      }
      const isTold = this.#asked || error instanceof LoginRefused;
      this.#asked = false;
      this.#goOn(failure, accesstoken);
      if (isTold) this.#events.failed(failure);
    }
  }

  async #open(attempt: symbol): Promise<[Connection, { retractTime: number; editTime: number }]> {
    const {
      uid,
      accesstoken: token,
      module,
      deviceId,
      deviceCategory: category,
      subDeviceCategory: subCategory,
    } = this.#account;
    const address = await this.#route();
    // Opening would end the next try's connection.
    if (this.#attempt !== attempt) throw new Error('Another try has begun');
    const connection = await SocketConnection.open<Requests>(this.#line, { purpose: module, address });
    try {
      const login = { uid, token, module, login: this.#id, again: this.#accepted, deviceId, category, subCategory };
      const answer = await connection.request('login', login);
      if (answer.refused === 0) return [connection, answer as Extract<typeof answer, { retractTime: number }>];
      throw new LoginRefused({ code: answer.refused, peerSubDeviceCategory: (answer as { peer?: string }).peer });
    } catch (error) {
      connection.close();
      throw error;
    }
  }

  #lost({ code, reason }: { code: number; reason: string }): void {
    if (this.#over) return;
    const isElsewhere = code === CLOSE_CODE.SIGNED_IN_ELSEWHERE;
    const failure: ConnectionFailure = isElsewhere
      ? { code: CONNECTION_CODE.SIGNED_IN_ELSEWHERE, peerSubDeviceCategory: reason }
      : { code: CONNECTION_CODE.LOST };
    this.#goOn(failure);
    this.#events.failed(failure);
  }

  /** Decides what follows before anybody hears of the failure: who hears may ask for the next try. */
  #goOn({ code }: ConnectionFailure, token?: string): void {
    if (code === CONNECTION_CODE.SIGNED_IN_ELSEWHERE) {
      this.#over = true;
      return;
    }
    const isExpired = code === CONNECTION_CODE.TOKEN_EXPIRED;
    if (isExpired) this.#refusedToken = token;
    // Clients that lost the same server come back one after the other.
    const pause = isExpired ? TOKEN_PAUSE : this.#pause * (1 + Math.random() / 2);
    this.#timer = setTimeout(() => {
      this.#pause = Math.min(this.#pause * 2, LONGEST_PAUSE);
      void this.#try();
    }, pause);
  }
}
