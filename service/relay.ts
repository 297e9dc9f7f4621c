import { createHmac } from 'node:crypto';
import type { IceServer } from '@/platform/media/common/roomLine';

/** A TURN server, which knows people by a secret that it shares with this service. */
export interface Relay {
  /** Such as "turn:relay.example:3478". */
  urls: string[];
  secret: string;
}

/** Seconds. */
const DAY = 24 * 60 * 60;

/** A name that says until when it is good, and the password that the relay makes of it, too. */
export function iceServersOf(relay: Relay | undefined, userId: string): IceServer[] {
  if (!relay) return [];
  const username = `${Math.floor(Date.now() / 1000) + DAY}:${userId}`;
  return [{ urls: relay.urls, username, credential: createHmac('sha1', relay.secret).update(username).digest('base64') }];
}
