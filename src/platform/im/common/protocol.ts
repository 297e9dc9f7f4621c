import type { ChatType } from './types';

/** A message's own fields, `msgType` among them, open or encrypted. The server passes the text on unread. */
export type Body =
  | { fields: Record<string, unknown> }
  /** `content` is Base64 of the fields' JSON, encrypted with the conversation's key of that version. */
  | { keyVersion: string; iv: string; content: string };

export interface Envelope {
  seq: number;
  preseq: number;
  id: string;
  /** Milliseconds since 1970. */
  time: number;
  /** "normal" and "push" come from the service itself, which users can't send. */
  chatType: ChatType | 'normal' | 'push';
  from: string;
  to: string;
  /** JSON of a `Body`. */
  body: string;
  /** The id of the message that this one takes back. */
  retracts?: string;
  /** The device that reads it has sent it; `body` is empty then. */
  isEcho?: true;
}

/** `chatType` and the peer's or the group's id. */
export interface Conversation {
  chatType: ChatType;
  id: string;
}

export interface Login {
  uid: string;
  token: string;
  module: string;
  /** Names one signing in for as long as it lasts, over all its connections. */
  login: string;
  /** The login was accepted before: it must not push out one that came later. */
  again: boolean;
  deviceId: string;
  category: string;
  subCategory: string;
}

/**
 * Everything that the module asks of the message server: the request and its answer. Requests of a connection are
 * handled in their order; each is answered once.
 */
export interface Requests {
  login: [
    request: Login,
    /** Refused with a code of `onFail`. The times are seconds. */
    answer: { refused: number; peer?: string } | { refused: 0; retractTime: number; editTime: number },
  ];
  /** A message id that comes again is answered with its first number. */
  send: [request: Conversation & { messageId: string; body: string }, answer: { result: number; seq: number }];
  retract: [request: Conversation & { messageId: string; seq: number }, answer: { result: number }];
  key: [request: Conversation, answer: { version: string; key: string }];
  /** The conversations with messages above `readSeq`. */
  list: [
    request: { version?: number },
    answer: { readSeq: number; upTo: number; conversations: { id: string; seq: number }[] },
  ];
  /** Of those conversations, the messages above their `after` up to their `upTo`, a page of those above `from`. */
  missed: [
    request: { conversations: { id: string; after: number; upTo: number }[]; from: number },
    answer: { messages: Envelope[] },
  ];
  /**
   * The messages above `after`, which the client thereby says it has done with. Waits up to `NEXT_WAIT` for one.
   * Without `after` it begins where the account, or the device on the push channel, left off.
   */
  next: [request: { after?: number }, answer: { messages: Envelope[]; after: number }];
  forget: [request: { id: string }, answer: Record<string, never>];
  mCode: [request: Record<string, never>, answer: { code: string }];
}

export type RequestName = keyof Requests;
export type RequestOf<Name extends RequestName> = Requests[Name][0];
export type AnswerOf<Name extends RequestName> = Requests[Name][1];

/** The `moduleName` whose connections carry notices in place of messages. */
export const PUSH_MODULE = 'Push';

/** Milliseconds. */
export const NEXT_WAIT = 25_000;

/** Characters of a message's body. */
export const LARGEST_BODY = 1_000_000;

export const SEND_RESULT = { SENT: 1, REFUSED: 2 } as const;

/** Codes with which the server closes a connection. */
export const CLOSE_CODE = {
  /** Another device of the category signed in; the reason names its kind. */
  SIGNED_IN_ELSEWHERE: 4001,
  /** The same login has a newer connection. */
  REPLACED: 4002,
  SESSION_ENDED: 4003,
} as const;
