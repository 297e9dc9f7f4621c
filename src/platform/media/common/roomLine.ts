/** What the lines of all rooms have in common, those of meetings and of live lessons. */

/** Below the server's address: the line of those who are in a room. */
export const LINE_PATH = '/line';

/** Over it pages reach each other that have no direct way. */
export interface IceServer {
  urls: string[];
  /** Good for a day. */
  username: string;
  credential: string;
}

/**
 * What the server says on its own. Some notices are numbered: `latest` is the number of the last one up to here. A device that
 * comes back names it, and gets those that were lost with the line.
 */
export type Told<Notice> = [notice: Notice, latest: number];

export interface RoomAnswer {
  code: number;
  /** As in `Told`. */
  latest?: number;
}

export interface RoomRequests {
  /** Comes first. A `mediaUid` takes the place back that a lost connection has left, and `heard` names the last notice there. */
  join: [request: object, answer: RoomAnswer & { result?: { mediaUid: string | number; iceServers: IceServer[] } }];
  /** Says that the client is there. */
  here: [request: Record<string, never>, answer: RoomAnswer];
}

export type RoomTable<Names extends PropertyKey> = Record<Names, [request: unknown, answer: RoomAnswer]>;

/** Milliseconds between two signs of life. A server that has heard nothing for two of them gives the connection up. */
export const SIGN_OF_LIFE = 10_000;

/** The server closes a connection with this code when the same person and device have joined anew. */
export const REPLACED = 4002;
/** The server closes a connection with this code when the account session whose token opened it has ended. */
export const SESSION_ENDED = 4003;
