/*
 * Joins session, outbox, inbox and cipher into one client that reports through the callbacks in
 * its options. `setAccountInfo` has to come before `login`, which creates a `Login` and lets its
 * session connect. Each connection brings a new cipher and is passed to the outbox; the inbox
 * begins either by itself or with `getConversationList`. Sent messages are queued in the outbox,
 * and received ones are read by the inbox and end in `#deliver`. Results are told through `#tell`,
 * so that a throwing callback doesn't break the work in progress.
 */
import type { PageLine } from '@/platform/socket/renderer/connection';
import { LARGEST_BODY, PUSH_MODULE, SEND_RESULT, type AnswerOf, type Body } from '../common/protocol';
import {
  CONNECTION_CODE,
  MODULE_VERSION,
  type AccountInfo,
  type ChatType,
  type ConnectionFailure,
  type ConversationRequest,
  type ConversationState,
  type EncryptedFile,
  type LoginOptions,
  type ReceivedMessage,
} from '../common/types';
import { decryptFile, encryptFile, MessageCipher, type Bytes } from './cipher';
import type { Connection } from './connection';
import { Inbox } from './inbox';
import { MEDIA_FIELDS, type SendableMessage, type SNSMediaMessage, type SNSRetractMessage } from './messages';
import type { HandlerOptions } from './options';
import { Outbox, type Errand } from './outbox';
import { readEnvelope, readStored } from './received';
import { Session } from './session';

const TAG = 'ModuleHandler';
/** Files are not encrypted in its groups, nor between two people who both live there. */
const PLAIN_COUNTRY = 'CN';
/**
 * Stands in wherever there is no answer from the server: `acknowledge` in `sendMsg` uses it when
 * called without one.
 */
const NOT_SENT: AnswerOf<'send'> = { result: SEND_RESULT.REFUSED, seq: 0 };

/**
 * Shared by the handlers of a page. Until `connectIm` has set it, `login` reports NOT_REACHED.
 */
let pageLine: PageLine | undefined;

/** Once at a page's start: the controller carries the connections. */
export function connectIm(line: PageLine): void {
  pageLine = line;
}

/** Everything that belongs to one signing in. */
interface Login {
  session: Session;
  inbox: Inbox;
  outbox: Outbox;
  /**
   * Missing until the first connection, then replaced with each further one, because the keys it
   * holds were asked for over its own connection.
   */
  cipher?: MessageCipher;
}

/** The client of the message server: one for messages, another one for the push channel. */
export class ModuleHandler {
  readonly #options: HandlerOptions;
  #account?: AccountInfo;
  #login?: Login;
  #cipherStatus = false;

  constructor(options: HandlerOptions) {
    this.#options = options;
  }

  /** Whether the conversation set up last is encrypted. */
  get cipherStatus(): boolean {
    return this.#cipherStatus;
  }

  getSdkVersion(): string {
    return MODULE_VERSION;
  }

  /** Must come before `login`, and again with every new token. */
  setAccountInfo(account: AccountInfo): void {
    this.#account = account;
    const login = this.#login;
    // Another uid ends the login, and `login` must be called again for the new user. With the same
    // uid the running session is handed the new account data.
    if (login && login.session.uid !== account.uid) this.#end();
    else login?.session.renew(account);
  }

  /** The outcome comes through `connectionCallback`. */
  login({ rzp }: LoginOptions): void {
    const account = this.#account;
    if (!account || !pageLine) {
      this.#later(() => this.#fail({ code: CONNECTION_CODE.NOT_REACHED }));
      return;
    }
    // A repeated `login` keeps the existing object, and with it the inbox's highest delivered
    // number and what waits in the outbox.
    const login = (this.#login ??= this.#begin(pageLine, account));
    const { session } = login;
    // Already connected, so only the success is told again. The connection is checked once more
    // inside the microtask, since it may be gone by then.
    if (!session.connection) session.connect(() => this.#findRoute(rzp));
    else this.#later(() => session.connection && this.#options.connectionCallback?.onSuccess?.());
  }

  /** What waits to be sent is given up. */
  logout(): void {
    // Ended before the callback is queued, so that a `login` called from within `onFail` begins
    // anew.
    this.#end();
    this.#later(() => this.#options.connectionCallback?.onFail?.({ code: CONNECTION_CODE.LOGGED_OUT }));
  }

  sendMsg(message: SendableMessage): void {
    const { msgId, chatType, receiver: id } = message;
    const acknowledge = (answer = NOT_SENT) =>
      this.#tell(() => this.#callbacksOf(chatType)?.onAck?.({ msgId, ...answer }));
    const login = this.#login;
    if (!login) {
      this.#later(() => acknowledge());
      return;
    }
    login.outbox.add({
      name: 'send',
      messageId: msgId,
      // Sealing needs the cipher of a connection, which may not exist yet when the message is
      // queued; so the body is built when the outbox asks for it. `msgId` is bound into the
      // encryption and must equal the `messageId` sent along, or `unseal` fails.
      prepare: async (cipher) => {
        const fields = fieldsOf(message);
        const body: Body = this.#options.needEncrypt
          ? await cipher.seal({ chatType, id }, msgId, JSON.stringify(fields))
          : { fields };
        const text = JSON.stringify(body);
        // Measured after sealing, which makes the text longer: 3000 bytes of JSON grow to 3016
        // with the tag and to 4024 characters in base64, before the other fields are added.
        if (text.length > LARGEST_BODY) throw new Error('The message is too large');
        return { chatType, id, messageId: msgId, body: text };
      },
      settle: acknowledge,
    });
  }

  retractMsg({ msgId, chatType, receiver: id, seq }: SNSRetractMessage): void {
    const settle = ({ result } = { result: 1 }) =>
      this.#tell(() => this.#options.onRetractCallback?.({ msgId, resultCode: result }));
    // A recall has no content to seal, so its request is complete before there is a connection.
    const request = { chatType, id, messageId: msgId, seq };
    if (this.#login) this.#login.outbox.add({ name: 'retract', messageId: msgId, prepare: () => request, settle });
    else this.#later(() => settle());
  }

  /** A message or recall that waits for a connection is given up without an answer. One that is on its way isn't. */
  drop(name: Errand, messageId: string): void {
    this.#login?.outbox.drop({ name, messageId });
  }

  /** Answers with `encryptStatusCallback`, then reads what came of the conversation before its key was there. */
  initConversation(chatType: ChatType, id: string, country?: string): void {
    // A group depends on its country alone, a single chat on both sides. For a user in DE, a group
    // in CN is plain but a chat with someone in CN is encrypted. A missing country is never plain.
    const isPlain = country === PLAIN_COUNTRY && (chatType === 'groupchat' || this.#account?.serCountry === PLAIN_COUNTRY);
    const encryptStatus = Boolean(this.#options.needEncrypt) && !isPlain;
    this.#cipherStatus = encryptStatus;
    this.#later(() => this.#options.encryptStatusCallback?.({ id, encryptStatus }));
    const { cipher, session } = this.#login ?? {};
    if (!cipher || !session) return;
    // Queued after the status, so that callback is called first. Without a login or a first
    // connection there is no cipher, and only the status is told.
    this.#later(() =>
      this.#options.getCipherMsgCallback?.(chatType, id, (messages) => {
        for (const stored of messages) {
          // Each message is read on its own: one that fails is logged and doesn't hold up the
          // others, and one that still comes out as 'cipherText' isn't delivered.
          readStored(stored, cipher, session.uid).then(
            (message) => (message && message.msgType !== 'cipherText' ? this.#deliver(message) : undefined),
            (error: unknown) => this.#log('w', `${stored.msgId} stays encrypted: ${String(error)}`),
          );
        }
      }),
    );
  }

  /** The message names the file's receiver; what the result says about the key goes into the message that is sent. */
  encryptFile(bytes: Bytes, message: SNSMediaMessage): Promise<EncryptedFile>;
  encryptFile(bytes: Bytes): Promise<EncryptedFile> {
    return encryptFile(bytes);
  }

  decryptFile(bytes: Bytes, message: SNSMediaMessage): Promise<Uint8Array<ArrayBuffer>> {
    return decryptFile(bytes, message);
  }

  getMCode(): void {
    const request = this.#login?.session.connection?.request('mCode', {});
    const answer = (code: string) => this.#tell(() => this.#options.onMCodeCallback?.(code));
    // Without a connection `request` is undefined, which resolves like a reply without a code. So
    // no connection, a failed request and a missing code all give an empty string, and still after
    // the call has returned.
    Promise.resolve(request).then(
      (reply) => answer(reply?.code ?? ''),
      () => answer(''),
    );
  }

  /** `version` is the number of the last message that was dealt with; without one, the account's clients know it. */
  getConversationList(version?: number | string | null): void {
    const { getCovMsgCallback: callback } = this.#options;
    const { inbox, session } = this.#login ?? {};
    if (!inbox || !session?.connection) {
      this.#later(() => callback?.onError?.(new Error('There is no connection')));
      return;
    }
    // 0 is a valid number and is kept. An empty string has to be caught first, because
    // `Number('')` is 0 and would pass for one; '42' becomes 42.
    const since = version === undefined || version === null || version === '' ? undefined : Number(version);
    // Wrapped in `#tell`, because an error that reached `catchUp` would make it close the
    // connection.
    const show = (conversations: ConversationState[]) => this.#tell(() => callback?.onReceiveCovList(conversations));
    inbox.catchUp(session.connection, since, show).then(
      (upTo) => this.#tell(() => callback?.onFinished?.({ result: 1, version: upTo })),
      (error: unknown) => this.#tell(() => callback?.onError?.(error)),
    );
  }

  getCoversationMsg(request: ConversationRequest): void {
    const { inbox, session } = this.#login ?? {};
    // Does nothing without a connection. A request made while `onReceiveCovList` runs is collected
    // by the inbox and fetched once that callback has finished.
    if (!inbox || !session?.connection) return;
    inbox
      .fetch(session.connection, [request])
      .catch((error: unknown) => this.#tell(() => this.#options.getCovMsgCallback?.onError?.(error)));
  }

  /** Its messages that no client has fetched yet are dropped. */
  deleteConversation(id: string): void {
    this.#login?.session.connection?.request('forget', { id }).catch((error: unknown) => this.#log('w', String(error)));
  }

  #begin(line: PageLine, account: AccountInfo): Login {
    const login: Login = {
      session: new Session(line, account, {
        connected: (connection, times) => this.#connected(login, connection, times),
        failed: (failure) => this.#fail(failure),
      }),
      outbox: new Outbox((...asked) => this.#tell(() => this.#options.onAsked?.(...asked))),
      inbox: new Inbox({
        // Takes the cipher from `login` for each envelope, as a new connection replaces it.
        read: (envelope) => readEnvelope(envelope, login.cipher!, account),
        deliver: async (message) => {
          // Reading takes time, and the user may have signed out or changed meanwhile; messages of
          // an ended login must not reach the callbacks.
          if (this.#login === login) await this.#deliver(message);
        },
      }),
    };
    return login;
  }

  #connected(login: Login, connection: Connection, times: { retractTime: number; editTime: number }): void {
    const { connectionCallback, getCovMsgCallback, onRetractConfig } = this.#options;
    this.#log('i', 'connected');
    login.cipher = new MessageCipher(connection);
    login.outbox.connect(connection, login.cipher);
    // With `getCovMsgCallback` the caller starts the inbox through `getConversationList`; without
    // it nobody would, so it follows the connection at once.
    if (!getCovMsgCallback) login.inbox.follow(connection);
    this.#tell(() => onRetractConfig?.({ retractTime: times.retractTime, editTime: times.editTime }));
    this.#tell(() => connectionCallback?.onSuccess?.());
  }

  #fail(failure: ConnectionFailure): void {
    this.#log('w', `no connection, code ${failure.code}`);
    // Other failures keep the login, with its inbox and outbox. This one ends it before `onFail`
    // is told, so a `login` from there starts a new one.
    if (failure.code === CONNECTION_CODE.SIGNED_IN_ELSEWHERE) this.#end();
    this.#tell(() => this.#options.connectionCallback?.onFail?.(failure));
  }

  #end(): void {
    const login = this.#login;
    // Cleared first, so that whatever the two calls below set off already finds no login.
    this.#login = undefined;
    login?.session.end();
    login?.outbox.end();
  }

  async #findRoute(rzp?: LoginOptions['rzp']): Promise<string> {
    // The caller's route goes before the one looked up by country, and in both the V2 address is
    // preferred. Empty strings count as missing.
    const own = rzp?.trsV2ServerUrl || rzp?.trsServerUrl;
    if (own) return own;
    const found = await this.#options.getRzpByCountry?.(this.#account?.serCountry ?? '');
    const route = found?.trsV2ServerUrl || found?.trsServerUrl;
    if (!route) throw new Error('The country has no message server');
    return route;
  }

  async #deliver(message: ReceivedMessage): Promise<void> {
    // Awaited up to the caller's `onMessage`, so the inbox holds back the next message until a
    // returned promise has settled.
    await this.#tell(() => this.#callbacksOf(message.chatType)?.onMessage?.(message));
  }

  /** Push messages and single chats share their callbacks. */
  #callbacksOf(chatType: ReceivedMessage['chatType']): HandlerOptions['singleChatCallback'] {
    const isSingle = chatType === 'chat' || this.#options.moduleName === PUSH_MODULE;
    return isSingle ? this.#options.singleChatCallback : this.#options.groupChatCallback;
  }

  /** A caller's fault is told and ends nothing here. */
  async #tell(call: () => unknown): Promise<void> {
    try {
      // The `await` catches rejected promises as well as direct throws.
      await call();
    } catch (error) {
      this.#log('e', String(error));
      this.#options.onError?.(error);
    }
  }

  /** Callers never hear back before their call has returned. */
  #later(call: () => unknown): void {
    queueMicrotask(() => void this.#tell(call));
  }

  #log(level: 'd' | 'i' | 'w' | 'e', text: string): void {
    this.#options.IMLog?.[level]?.(TAG, text);
  }
}

/** What of a message leaves this machine, beside its address. */
function fieldsOf(message: SendableMessage): Record<string, unknown> {
  const { msgType } = message;
  if (msgType === 'text') return { msgType, body: message.body, refer: message.refer };
  if (msgType === 'custom') return { msgType, content: message.content };
  // Picked by name rather than copied whole, so that properties added to a message later aren't
  // sent unless they are listed in `MEDIA_FIELDS`.
  const media = MEDIA_FIELDS.map((name) => [name, message[name]]);
  return { msgType, infoType: message.infoType, ...Object.fromEntries(media) };
}
