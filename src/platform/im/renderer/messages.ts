/*
 * Turns the records that callers fill in into message objects with fixed fields. `SNSMessage`
 * takes over the address under other names (`id` becomes `msgId`, `to` becomes `receiver`, `type`
 * becomes `chatType`), and the subclasses add their content. Text, custom and media messages carry
 * a `msgType`, by which the module handler later chooses the fields to send. The constructors
 * validate nothing; they only fill in defaults for missing optional content.
 */
import type { ChatType } from '../common/types';

/** Every message that goes out has these; `IMSDK` adds the four places. */
interface Outgoing {
  id: string;
  from?: string;
  to: string;
  type: ChatType;
}

export interface TextRecord extends Outgoing {
  body: string;
  refer?: string;
}

export interface CustomRecord extends Outgoing {
  content: string;
  groupversion?: string;
}

/** With `url` or `fileUrl` the address that receivers load from. Also names the keys of a file for `decryptFile`. */
export interface MediaRecord extends Omit<Outgoing, 'id'> {
  /**
   * Optional here, unlike in the other records, since opening a file takes only its keys. Without
   * it `msgId` is an empty string.
   */
  id?: string;
  infoType?: string;
  url?: string;
  fileUrl?: string;
  forwardUrl?: string;
  filekey?: string;
  iv?: string;
  cryptoVersion?: string;
  size?: string | number;
  mimeType?: string;
  appName?: string;
  lengthWidth?: string;
  extraInfo?: string;
}

export interface CipherRecord extends Outgoing {
  from: string;
  channel: string;
  serviceid: string;
  chatKeyVersion: string;
  iv: string;
  ivEncode: string;
  content: string;
  contentEncode: string;
}

export interface RetractRecord extends Outgoing {
  /** The recalled message's number. */
  seq?: number | string;
}

/** What all messages carry once they are built. */
export class SNSMessage {
  readonly msgId: string;
  readonly sender: string;
  readonly receiver: string;
  readonly chatType: ChatType;
  /**
   * The constructor leaves these four unset and they stay writable, so they can be added to a
   * finished message. `fieldsOf` doesn't put them into the body that is sent.
   */
  fromCountryCode?: string;
  fromSiteId?: string;
  toCountryCode?: string;
  toSiteId?: string;

  constructor({ id = '', from = '', to, type }: Omit<Outgoing, 'id'> & { id?: string }) {
    this.msgId = id;
    this.sender = from;
    this.receiver = to;
    this.chatType = type;
  }
}

export class SNSTextMessage extends SNSMessage {
  readonly msgType = 'text';
  readonly body: string;
  readonly refer: string;

  constructor(record: TextRecord) {
    super(record);
    this.body = record.body;
    this.refer = record.refer ?? '';
  }
}

export class SNSCustomMessage extends SNSMessage {
  readonly msgType = 'custom';
  readonly content: string;

  constructor(record: CustomRecord) {
    super(record);
    this.content = record.content;
  }
}

/** What a message says of its file, beside its kind. */
export const MEDIA_FIELDS = [
  'fileUrl',
  'forwardUrl',
  'filekey',
  'iv',
  'cryptoVersion',
  'size',
  'mimeType',
  'appName',
  'lengthWidth',
  'extraInfo',
] as const;

/** Files of every kind. The record may hold paths of this machine; only what is named here leaves it. */
export class SNSMediaMessage extends SNSMessage {
  /**
   * The same for images, files, audio and video; `infoType` is what tells them apart.
   */
  readonly msgType = 'socialim-mutimedia';
  readonly infoType: string;
  readonly fileUrl: string;
  readonly forwardUrl: string;
  readonly filekey: string;
  readonly iv: string;
  readonly cryptoVersion: string;
  readonly size: string;
  readonly mimeType: string;
  readonly appName: string;
  readonly lengthWidth: string;
  readonly extraInfo: string;

  constructor(record: MediaRecord, infoType: string) {
    super(record);
    // With `||` an empty string also falls back to the subclass's kind. A kind named in the record
    // wins: an `SNSFileMessage` whose record says 'image' goes out as 'image'.
    this.infoType = record.infoType || infoType;
    // `fileUrl` goes before `url`, and an empty `fileUrl` still lets `url` through.
    this.fileUrl = record.fileUrl || record.url || '';
    this.forwardUrl = record.forwardUrl ?? '';
    this.filekey = record.filekey ?? '';
    this.iv = record.iv ?? '';
    this.cryptoVersion = record.cryptoVersion ?? '';
    // With `??` a size of 0 is kept and becomes '0', while a missing one becomes an empty string;
    // 3000 and '3000' end up the same.
    this.size = String(record.size ?? '');
    this.mimeType = record.mimeType ?? '';
    this.appName = record.appName ?? '';
    this.lengthWidth = record.lengthWidth ?? '';
    this.extraInfo = record.extraInfo ?? '';
  }
}

export class SNSImageMessage extends SNSMediaMessage {
  constructor(record: MediaRecord) {
    super(record, 'image');
  }
}

export class SNSFileMessage extends SNSMediaMessage {
  constructor(record: MediaRecord) {
    super(record, 'file');
  }
}

export class SNSAudioMessage extends SNSMediaMessage {
  constructor(record: MediaRecord) {
    super(record, 'audio');
  }
}

export class SNSVideoMessage extends SNSMediaMessage {
  constructor(record: MediaRecord) {
    super(record, 'video');
  }
}

/** A message that was received before it could be read. */
export class SNSCipherMessage extends SNSMessage {
  /**
   * These are copied as they are, without defaults, because the record requires each of them. The
   * class has no `msgType` and isn't part of `SendableMessage`, so `sendMsg` doesn't accept it.
   */
  readonly channel: string;
  readonly serviceid: string;
  readonly chatKeyVersion: string;
  readonly iv: string;
  readonly ivEncode: string;
  readonly content: string;
  readonly contentEncode: string;

  constructor(record: CipherRecord) {
    super(record);
    this.channel = record.channel;
    this.serviceid = record.serviceid;
    this.chatKeyVersion = record.chatKeyVersion;
    this.iv = record.iv;
    this.ivEncode = record.ivEncode;
    this.content = record.content;
    this.contentEncode = record.contentEncode;
  }
}

export class SNSRetractMessage extends SNSMessage {
  readonly seq: number;

  constructor(record: RetractRecord) {
    super(record);
    // Callers may hold the number as text: '42' becomes 42, and a missing one becomes 0.
    this.seq = Number(record.seq ?? 0);
  }
}

/**
 * `msgType` is a literal in each member, so checking it narrows the union. The four media classes
 * are covered by their base class.
 */
export type SendableMessage = SNSTextMessage | SNSCustomMessage | SNSMediaMessage;
