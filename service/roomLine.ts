import { setTimeout as wait } from 'node:timers/promises';
import type { WebSocket } from 'ws';
import { SIGN_OF_LIFE, type RoomAnswer, type Told } from '@/platform/media/common/roomLine';
import type { NoticeFrame } from '@/platform/socket/common/frames';
import { CLIENT_CLOSE } from '@/platform/socket/common/line';
import { text, WrongRequest } from './checks';
import { Paces } from './pace';
import type { ServiceContext } from './context';
import type { Account } from './record';
import { answerRequests, type Caller } from './sockets';

const UNAUTHORISED = { code: 401, msg: 'The token is not valid' };

const paces = new Paces({ requests: 400, characters: 500_000, ahead: 2 });
/** Requests of which others hear nothing, or one page alone, or that have a bound of their own. */
const QUIET = new Set(['here', 'signal', 'draw', 'erase', 'getUserList', 'sendImMsg', 'sendImCustomMsg', 'sendAppDataReq']);
/** As how many others a request counts that all pages in the room draw. */
const LOUD = 40;

/** Bytes that may wait for somebody who takes none. Whoever comes late to a large drawing gets some ten million. */
const MOST_UNREAD = 50_000_000;

/** The connection of somebody who is in a room. */
export interface Line<Notice> {
  /** The account session whose token opened it. */
  session?: string;
  /** `number`: of a notice that is repeated if it is lost. */
  notify(notice: Notice, number?: number): void;
  close(code?: number): void;
}

interface RoomServer<Place, Notice> {
  /** Without a place the client is refused. `disconnect` is called with the end of the line. */
  join(request: object, line: Line<Notice>, account: Account): { answer: RoomAnswer; place?: Place; disconnect?(): void };
  request(place: Place, name: string, request: object): RoomAnswer;
  /** `isForGood`: the client has closed it. */
  ended(place: Place, line: Line<Notice>, isForGood: boolean): void;
}

/**
 * Serves the connection of somebody who is in a room, or joins it by the first request. What a request causes for the one who
 * asks goes into the answer, as `notices`.
 */
export function serveRoomLine<Place, Notice>(
  socket: WebSocket,
  { known }: Caller,
  { record: { accounts, sessions }, lineTurns }: ServiceContext,
  room: RoomServer<Place, Notice>,
): void {
  let userId = '';
  let place: Place | undefined;
  let disconnect: (() => void) | undefined;
  let caused: Notice[] | undefined;
  let latest = 0;
  const line: Line<Notice> = {
    notify(notice, number = latest) {
      latest = number;
      if (caused) caused.push(notice);
      else if (socket.bufferedAmount > MOST_UNREAD) socket.terminate();
      else socket.send(JSON.stringify([0, [notice, latest] satisfies Told<Notice>] satisfies NoticeFrame));
    },
    close: (code) => socket.close(code),
  };
  const silence = setTimeout(() => socket.terminate(), 2 * SIGN_OF_LIFE);
  socket.on('message', () => silence.refresh());
  socket.on('close', (code) => {
    clearTimeout(silence);
    disconnect?.();
    if (place) room.ended(place, line, code === CLIENT_CLOSE.DONE);
  });

  const withNotices = (work: () => RoomAnswer): RoomAnswer & { notices: Notice[] } => {
    const notices: Notice[] = (caused = []);
    try {
      return { ...work(), notices, latest };
    } finally {
      caused = undefined;
    }
  };
  const pauseOf = (person: string) => Math.max(paces.pauseOf(person), lineTurns.pauseOf(person));
  const callerOf = ({ accessToken }: { accessToken?: unknown }) => sessions.tokenHolder(text(accessToken));
  const join = (request: object, size: number): RoomAnswer => {
    const caller = callerOf(request);
    if (!caller || socket.readyState !== socket.OPEN) return UNAUTHORISED;
    if (place) throw new WrongRequest('Joined already');
    paces.count(caller.userId, size, LOUD);
    line.session = caller.session;
    const joined = withNotices(() => {
      const { answer, ...rest } = room.join(request, line, accounts.get(caller.userId)!);
      ({ place, disconnect } = rest);
      return answer;
    });
    if (place) {
      ({ userId } = caller);
      known();
    }
    return joined;
  };
  /** Who comes and goes again and again waits for their turn, and has often gone by then. */
  const joinInTurn = async (caller: string, request: object, size: number): Promise<RoomAnswer> => {
    for (let pause = 1; pause && socket.readyState === socket.OPEN; pause = pauseOf(caller)) await wait(pause);
    return join(request, size);
  };
  answerRequests(socket, {
    pause: () => pauseOf(userId),
    share: (work) => (userId ? lineTurns.use(userId, work) : work()),
    answer(name, request, size) {
      if (name === 'join') {
        const caller = callerOf(request)?.userId ?? '';
        return pauseOf(caller) ? joinInTurn(caller, request, size) : join(request, size);
      }
      if (!place) throw new WrongRequest('Not joined yet');
      paces.count(userId, size, QUIET.has(name) ? 1 : LOUD);
      return withNotices(() => room.request(place!, name, request));
    },
  });
}

/** The handlers of a room's requests. Each checks its own one. */
type Handlers<Place> = Record<string, (place: Place, request: never) => RoomAnswer | void>;

export function handle<Place>(handlers: Handlers<Place>, place: Place, name: string, request: object): RoomAnswer {
  if (!Object.hasOwn(handlers, name)) throw new WrongRequest(`${name} is not possible`);
  return handlers[name]!(place, request as never) ?? { code: 0 };
}
