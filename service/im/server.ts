import { setImmediate as letOthersGo } from 'node:timers/promises';
import type { WebSocket } from 'ws';
import { CLOSE_CODE, PUSH_MODULE, type AnswerOf, type Login } from '@/platform/im/common/protocol';
import { CONNECTION_CODE } from '@/platform/im/common/types';
import { text, WrongRequest } from '../checks';
import type { ServiceContext } from '../context';
import { Paces } from '../pace';
import { answerRequests, type Caller } from '../sockets';
import { Client } from './client';
import { Messages, type NewMessage } from './messages';
import { Notices } from './notices';
import { RECALL_TIMES, requestHandlers, type Handlers } from './requests';
import { prepareTables } from './schema';

/** Everybody in a chat has to read and store it. */
const MOST = { requests: 200, characters: 300_000, ahead: 10 };

/** Characters. What people write is shorter. */
const LONG_TEXT = 10_000;

/** Who is connected, and what passes between them. */
export class MessageServer {
  readonly messages: Messages;
  readonly notices: Notices;
  readonly #context: ServiceContext;
  readonly #handlers: Handlers;
  readonly #clients = new Set<Client>();
  readonly #paces = new Paces(MOST);
  /** After which the next reader gets a long text. */
  #last = Promise.resolve();

  constructor(context: ServiceContext) {
    const { database } = context.record;
    prepareTables(database);
    this.#context = context;
    this.messages = new Messages(database);
    this.notices = new Notices(database);
    this.#handlers = requestHandlers(context, this);
  }

  /** Serves a new connection, whose first request must be a login. */
  serve(socket: WebSocket, { known }: Caller): void {
    const { lineTurns } = this.#context;
    let client: Client | undefined;
    socket.on('close', () => {
      client?.end();
      if (client) this.#clients.delete(client);
    });
    answerRequests(socket, {
      pause: () => (client ? Math.max(this.#paces.pauseOf(client.userId), lineTurns.pauseOf(client.userId)) : 0),
      share: (work) => (client ? lineTurns.use(client.userId, work) : work()),
      answer: (name, request, size) => {
        if (name === 'login') {
          if (client) throw new WrongRequest('Signed in already');
          const result = this.#login(socket, request as Partial<Login>);
          if (!(result instanceof Client)) return result;
          client = result;
          known();
          return { refused: 0, ...RECALL_TIMES };
        }
        if (!client || !Object.hasOwn(this.#handlers, name)) throw new WrongRequest(`${name} is not possible`);
        this.#paces.count(client.userId, size);
        // Each handler checks its own request.
        const handler = this.#handlers[name as keyof Handlers] as (client: Client, request: unknown) => unknown;
        return handler(client, request);
      },
    });
  }

  /** Stores a message and tells its readers. */
  deliver(message: NewMessage): number {
    const { seq, isNew } = this.messages.add(message);
    if (isNew) this.#wake(message.userIds);
    return seq;
  }

  recall(seq: number, notice: NewMessage): void {
    this.messages.recall(seq, notice);
    this.#wake(notice.userIds);
  }

  push(userId: string, notice: object | string): void {
    this.notices.add(userId, notice);
    this.#context.turns.tell();
    this.#wake([userId]);
  }

  /** Ends the connections that were opened in an account session. */
  endSession(session: string): void {
    for (const client of this.#clients) if (client.session === session) client.socket.close(CLOSE_CODE.SESSION_ENDED);
  }

  /** Whoever waits gets what is new. A long text is written anew for each reader, and others are answered in between. */
  #wake(userIds: string[]): void {
    const readers = new Set(userIds);
    const handOver = async () => {
      for (const client of this.#clients) {
        if (readers.has(client.userId) && client.wake() > LONG_TEXT) await (this.#last = this.#last.then(() => letOthersGo()));
      }
    };
    handOver().catch(console.error);
  }

  #login(socket: WebSocket, request: Partial<Login>): Client | Exclude<AnswerOf<'login'>, { refused: 0 }> {
    const login: Login = {
      uid: text(request.uid),
      token: text(request.token),
      module: text(request.module),
      login: text(request.login),
      again: request.again === true,
      deviceId: text(request.deviceId),
      category: text(request.category),
      subCategory: text(request.subCategory, 40),
    };
    const { record } = this.#context;
    const holder = record.sessions.tokenHolder(login.token);
    if (holder?.userId !== login.uid) return { refused: CONNECTION_CODE.TOKEN_EXPIRED };
    const newer = this.#newerLogin(login);
    if (newer) return { refused: CONNECTION_CODE.SIGNED_IN_ELSEWHERE, peer: newer };

    for (const { login: other, socket: otherSocket } of this.#clients) {
      if (other.uid !== login.uid || other.module !== login.module || other.category !== login.category) continue;
      if (other.login === login.login) otherSocket.close(CLOSE_CODE.REPLACED);
      else otherSocket.close(CLOSE_CODE.SIGNED_IN_ELSEWHERE, login.subCategory);
    }
    const source = login.module === PUSH_MODULE ? this.notices : this.messages;
    const client = new Client(socket, holder.session, login, source);
    this.#clients.add(client);
    return client;
  }

  /** Of each category of device the latest login counts; the kind of the one that came after this, if there is one. */
  #newerLogin({ uid, module, category, login, again, subCategory }: Login): string | undefined {
    const { database } = this.#context.record;
    const latest = database
      .prepare<[string, string, string], { login: string; kind: string }>(
        'SELECT login, sub_category AS kind FROM im_login WHERE user_id = ? AND module = ? AND category = ?',
      )
      .get(uid, module, category);
    if (again && latest && latest.login !== login) return latest.kind;
    database
      .prepare(
        'INSERT OR REPLACE INTO im_login (user_id, module, category, login, sub_category) VALUES (?, ?, ?, ?, ?)',
      )
      .run(uid, module, category, login, subCategory);
    return undefined;
  }
}
