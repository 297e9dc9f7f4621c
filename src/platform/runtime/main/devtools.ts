import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Params<M extends keyof Commands> = Commands[M]['paramsType'];
type Reply<M extends keyof Commands> = Commands[M]['returnType'];

interface Answer {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { code: number; message: string; data?: string };
  sessionId?: string;
}

interface Pending {
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** One partner in the browser: the browser itself or a page. */
export class Session {
  readonly #pending = new Map<number, Pending>();
  readonly #listeners = new Map<string, ((...params: never) => void)[]>();
  #gone: string | undefined;

  constructor(
    private readonly connection: DevTools,
    readonly id?: string,
  ) {}

  /** Fails when the browser refuses it and when its partner goes away meanwhile. */
  send<M extends keyof Commands>(method: M, ...params: Params<M>): Promise<Reply<M>> {
    if (this.#gone) return Promise.reject(new Error(`${method}: ${this.#gone}`));
    return new Promise<Reply<M>>((resolve, reject) => {
      const id = this.connection.post(method, params[0], this.id);
      this.#pending.set(id, { method, resolve, reject });
    });
  }

  /** Like `send`, for commands whose failure changes nothing. */
  post<M extends keyof Commands>(method: M, ...params: Params<M>): void {
    if (!this.#gone) this.connection.post(method, params[0], this.id);
  }

  /** Calls a function of the page's, which is given as text. Values reach it as arguments, so that none is ever run. */
  async call(functionDeclaration: string, ...values: unknown[]): Promise<unknown> {
    return (await this.#run(functionDeclaration, values, true)).value;
  }

  /** Like `call`, for the id of the object that the function gives, which is to be released. */
  async find(functionDeclaration: string, ...values: unknown[]): Promise<string | undefined> {
    return (await this.#run(functionDeclaration, values, false)).objectId;
  }

  async #run(functionDeclaration: string, values: unknown[], returnByValue: boolean) {
    const { result: page } = await this.send('Runtime.evaluate', { expression: 'this' });
    const { result } = await this.send('Runtime.callFunctionOn', {
      functionDeclaration,
      objectId: page.objectId,
      arguments: values.map((value) => ({ value })),
      awaitPromise: true,
      returnByValue,
      // Without a person's action pages open no windows.
      userGesture: true,
    });
    return result;
  }

  on<E extends keyof Events>(event: E, listener: (...params: Events[E]) => void): void {
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener]);
  }

  /** The session of something inside this partner, such as a page's frame. */
  child(id: string): Session {
    return this.connection.session(id);
  }

  endChild(id: string): void {
    this.connection.endSession(id, 'the frame has gone');
  }

  /** Ends the commands under way: a page that has crashed never answers them. */
  abandon(reason: string): void {
    const pending = [...this.#pending.values()];
    this.#pending.clear();
    for (const { method, reject } of pending) reject(new Error(`${method}: ${reason}`));
  }

  /** Abandons, and refuses all further commands. */
  end(reason: string): void {
    this.#gone = reason;
    this.abandon(reason);
  }

  receive(message: Answer): void {
    if (message.id === undefined) {
      for (const listener of this.#listeners.get(message.method ?? '') ?? []) listener(...([message.params] as never));
      return;
    }
    const pending = this.#pending.get(message.id);
    if (!pending) return;
    this.#pending.delete(message.id);
    if (message.error) pending.reject(new Error(`${pending.method}: ${message.error.message}`));
    else pending.resolve(message.result);
  }
}

/** The browser's DevTools over a pipe: JSON messages, each ended by a zero byte, many sessions on one line. */
export class DevTools {
  readonly browser = new Session(this);
  readonly #sessions = new Map<string, Session>();
  #id = 0;
  #rest: Buffer[] = [];

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.#read(chunk));
    // A browser that ends breaks both; its process tells so.
    input.on('error', () => {});
    output.on('error', () => {});
  }

  /** The session of a page; made when it is first asked for. */
  session(id: string): Session {
    let session = this.#sessions.get(id);
    if (!session) this.#sessions.set(id, (session = new Session(this, id)));
    return session;
  }

  endSession(id: string, reason: string): void {
    this.#sessions.get(id)?.end(reason);
    this.#sessions.delete(id);
  }

  end(reason: string): void {
    for (const session of [this.browser, ...this.#sessions.values()]) session.end(reason);
    this.#sessions.clear();
  }

  post(method: string, params: unknown, sessionId?: string): number {
    const id = ++this.#id;
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return id;
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...this.#rest, chunk.subarray(start, end)]).toString();
      this.#rest = [];
      start = end + 1;
      const message = JSON.parse(text) as Answer;
      const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser;
      session?.receive(message);
    }
    if (start < chunk.length) this.#rest.push(chunk.subarray(start));
  }
}
