import { channel } from '@/platform/runtime/common/channel';

/**
 * A page's connection to a server runs through the controller. `connection` is a random name that the page chooses.
 * `address` is the server's own (`ws`, `wss`), or that of a lookup that names it (`http`, `https`). Opening ends an
 * earlier connection of the same page and purpose; it fails when the server can't be reached.
 */
export const SOCKET_OPEN = channel<[connection: string, purpose: string, address: string]>('socket-open');
export const SOCKET_SEND = channel<[connection: string, frame: string]>('socket-send');
export const SOCKET_CLOSE = channel<[connection: string, code: number]>('socket-close');

export const SOCKET_FRAME = channel<[connection: string, frame: string]>('socket-frame');
export const SOCKET_ENDED = channel<[connection: string, code: number, reason: string]>('socket-ended');

/** What a lookup answers. */
export interface LookupAnswer {
  resultCode: number;
  address: string;
}

/** Codes with which the client's side closes a connection. */
export const CLIENT_CLOSE = {
  /** It isn't needed any more; so it is, too, when its page goes. */
  DONE: 1000,
  /** Another connection follows: the server was silent for too long, or the page has begun anew. */
  LOST: 4000,
} as const;
