import { createHash, createHmac } from 'node:crypto';
import { sameSecret } from '@/platform/runtime/main/sameSecret';
import type { SharedRecord } from '../record';

/** Milliseconds: clients use a code for an hour after it arrived. */
const CODE_LIFE = 2 * 60 * 60 * 1000;

/** The key that the members of a conversation encrypt their messages with; Base64 of 32 bytes. */
export function conversationKey(record: SharedRecord, conversation: string): { version: string; key: string } {
  const secret = record.secret('conversations');
  return {
    version: createHash('sha256').update(secret).digest('base64url').slice(0, 8),
    key: createHmac('sha256', secret).update(conversation).digest('base64'),
  };
}

/** The code with which a client of the message server turns to the media transfer service. */
export function issueMCode(record: SharedRecord, userId: string): string {
  const claim = `${userId}.${Date.now() + CODE_LIFE}`;
  return `${claim}.${sign(record, claim)}`;
}

/** Whose code it is, while it is valid. */
export function holderOfMCode(record: SharedRecord, code: string): string | undefined {
  const [userId = '', expires = '', signature = ''] = code.split('.');
  const isValid = sameSecret(signature, sign(record, `${userId}.${expires}`)) && Number(expires) > Date.now();
  return isValid ? userId : undefined;
}

function sign(record: SharedRecord, claim: string): string {
  return createHmac('sha256', record.secret('mcode')).update(claim).digest('base64url');
}
