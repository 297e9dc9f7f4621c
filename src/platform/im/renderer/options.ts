import type {
  Acknowledgement,
  ChatType,
  ConnectionFailure,
  ConversationState,
  ImRoutes,
  ReceivedMessage,
} from '../common/types';
import type { SNSCipherMessage } from './messages';
import type { Errand } from './outbox';

/**
 * `onMessage` is called for one message after the other, in the order of their numbers. What it returns is awaited
 * before the next one comes: a promise that ends once the message is stored lets nothing be lost.
 */
export interface ChatCallbacks {
  onAck?(acknowledgement: Acknowledgement): void;
  onMessage?(message: ReceivedMessage): unknown;
}

export interface HandlerOptions {
  /** "Push" is the channel of the notices; every other name is one for messages. */
  moduleName: string;
  env?: string;
  /** Encrypts what is sent. Encrypted messages are read in any case. */
  needEncrypt?: boolean;
  connectionCallback?: {
    onSuccess?(): void;
    onFail?(failure: ConnectionFailure): void;
  };
  singleChatCallback?: ChatCallbacks;
  groupChatCallback?: ChatCallbacks;
  /** A message or recall goes to the server now, over a connection that stands. Called again when it has to go once more. */
  onAsked?(errand: Errand, messageId: string): void;
  /** 0: recalled. */
  onRetractCallback?(answer: { msgId: string; resultCode: number }): void;
  /** Asks for the messages of a conversation that are stored undecrypted. */
  getCipherMsgCallback?(chatType: ChatType, id: string, reply: (messages: SNSCipherMessage[]) => void): void;
  /**
   * With it, no message arrives after `onSuccess` until `getConversationList` was called. Those that `onReceiveCovList`
   * asks for (before it returns, or before its promise ends) come first, in order over all conversations.
   */
  getCovMsgCallback?: {
    onReceiveCovList(conversations: ConversationState[]): unknown;
    /** All that was asked for has been handed over; nothing up to `version` is missing. */
    onFinished?(end: { result: number; version?: number }): void;
    onError?(error: unknown): void;
  };
  /** Empty when there was none to be had. */
  onMCodeCallback?(code: string): void;
  /** Seconds. */
  onRetractConfig?(config: { retractTime?: number; editTime?: number }): void;
  encryptStatusCallback?(status: { id: string; encryptStatus: boolean }): void;
  getRzpByCountry?(country: string): ImRoutes | undefined | Promise<ImRoutes | undefined>;
  reporterInstance?: { report(eventId: string, label: string, body: unknown, flag?: boolean): void };
  IMLog?: Partial<Record<'d' | 'i' | 'w' | 'e', (tag: string, text: string) => void>>;
  onError?(error: unknown): void;
}
