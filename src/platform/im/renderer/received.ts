import { Refusal } from '@/platform/socket/renderer/connection';
import type { Body, Conversation, Envelope } from '../common/protocol';
import type { ReceivedBase, ReceivedMessage } from '../common/types';
import { Unreadable, type MessageCipher } from './cipher';
import { MEDIA_FIELDS, type SNSCipherMessage } from './messages';

const INFO_TYPES = ['image', 'file', 'audio', 'video'] as const;

/** What the user's own account data say about encrypted messages. */
type Place = { uid: string; channel: string; serviceid: string };

/** The message as callers know it; nothing for a kind that users don't send. */
export async function readEnvelope(
  envelope: Envelope,
  cipher: MessageCipher,
  place: Place,
): Promise<ReceivedMessage | undefined> {
  const { id, chatType, from, to, seq, preseq, time, retracts = '', isEcho } = envelope;
  const base: ReceivedBase = {
    msgId: id,
    chatType: chatType === 'push' ? 'normal' : chatType,
    sender: chatType === 'groupchat' ? `${to}/${from}` : from,
    receiver: to,
    seq,
    preseq,
    version: seq,
    ts: String(time),
    action: retracts ? 'retract' : '',
    retractMsgId: retracts,
  };
  if (isEcho) return { ...base, msgType: 'echo' };
  if (retracts) return { ...base, msgType: 'text', body: '', refer: '' };
  const body = parse(envelope.body) as Partial<Extract<Body, { iv: string }> & Extract<Body, { fields: unknown }>>;
  // Only the service writes into these, with all the fields that their types name.
  if (chatType === 'normal' || chatType === 'push') return { ...body.fields, ...base } as ReceivedMessage;
  const { keyVersion, iv, content } = body;
  if (!keyVersion || !iv || !content) return withFields(base, body.fields);

  const conversation: Conversation = { chatType, id: chatType === 'chat' && from !== place.uid ? from : to };
  try {
    return withFields(base, parse(await cipher.unseal(conversation, id, { keyVersion, iv, content })));
  } catch (error) {
    // Everything else means that the connection has ended: the message comes again.
    if (!(error instanceof Unreadable || error instanceof Refusal)) throw error;
    return {
      ...base,
      msgType: 'cipherText',
      channel: place.channel,
      serviceid: place.serviceid,
      chatKeyVersion: keyVersion,
      iv,
      ivEncode: 'base64',
      content,
      contentEncode: 'base64',
    };
  }
}

/** Another try at a message that was stored undecrypted; it has lost its number. */
export function readStored(
  message: SNSCipherMessage,
  cipher: MessageCipher,
  uid: string,
): Promise<ReceivedMessage | undefined> {
  const [from = '', member] = message.sender.split('/');
  const { chatKeyVersion: keyVersion, iv, content } = message;
  const envelope: Envelope = {
    id: message.msgId,
    chatType: message.chatType,
    from: member ?? from,
    to: message.receiver,
    seq: 0,
    preseq: 0,
    time: Date.now(),
    body: JSON.stringify({ keyVersion, iv, content } satisfies Body),
  };
  return readEnvelope(envelope, cipher, { uid, channel: message.channel, serviceid: message.serviceid });
}

/** The record that a peer wrote; an empty one if it wrote something else. */
function parse(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text)) as Record<string, unknown>;
  } catch {
    return {};
  }
}

/** Takes only what belongs to a kind that users send: a peer must not pass for the service. */
function withFields(base: ReceivedBase, fields: Record<string, unknown> = {}): ReceivedMessage | undefined {
  const text = (name: string) => {
    const value = fields[name];
    return typeof value === 'string' ? value : '';
  };
  const msgType = text('msgType');
  if (msgType === 'text') return { ...base, msgType, body: text('body'), refer: text('refer') };
  if (msgType === 'custom') return { ...base, msgType, content: text('content') };
  const infoType = INFO_TYPES.find((type) => type === fields.infoType);
  if (msgType !== 'socialim-mutimedia' || !infoType) return undefined;
  const media = Object.fromEntries(MEDIA_FIELDS.map((name) => [name, text(name)]));
  return { ...base, msgType, infoType, ...(media as Record<(typeof MEDIA_FIELDS)[number], string>) };
}
