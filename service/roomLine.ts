import type { WebSocket } from 'ws';
import { SIGN_OF_LIFE, type RoomAnswer, type Told } from '@/platform/media/common/roomLine';
import type { NoticeFrame } from '@/platform/socket/common/frames';
import { CLIENT_CLOSE } from '@/platform/socket/common/line';
import { WrongRequest } from './checks';
import { Paces } from './pace';
import { answerRequests } from './sockets';

/** By account session. */
const paces = new Paces({ requests: 400, characters: 500_000, ahead: 2 });
/** Requests of which others hear nothing, or one page alone, or that have a bound of their own. */
const QUIET = new Set(['here', 'signal', 'draw', 'erase', 'getUserList', 'sendImMsg', 'sendImCustomMsg', 'sendAppDataReq']);
/** As how many others a request counts that all pages in the room draw. */
const LOUD = 40;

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
  join(request: object, line: Line<Notice>): { answer: RoomAnswer; place?: Place; disconnect?(): void };
  request(place: Place, name: string, request: object): RoomAnswer;
  /** `isForGood`: the client has closed it. */
  ended(place: Place, line: Line<Notice>, isForGood: boolean): void;
}

/**
 * Serves the connection of somebody who is in a room, or joins it by the first request. What a request causes for the one who
 * asks goes into the answer, as `notices`.
 */
export function serveRoomLine<Place, Notice>(socket: WebSocket, room: RoomServer<Place, Notice>): void {
  let place: Place | undefined;
  let disconnect: (() => void) | undefined;
  let caused: Notice[] | undefined;
  let latest = 0;
  const line: Line<Notice> = {
    notify(notice, number = latest) {
      latest = number;
      if (caused) caused.push(notice);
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

  const answer = (name: string, request: object): RoomAnswer => {
    if (name !== 'join') {
      if (!place) throw new WrongRequest('Not joined yet');
      return room.request(place, name, request);
    }
    if (place) throw new WrongRequest('Joined already');
    const joined = room.join(request, line);
    ({ place, disconnect } = joined);
    return joined.answer;
  };
  answerRequests(socket, {
    pause: () => paces.pauseOf(line.session ?? ''),
    answer(name, request, size) {
      const notices: Notice[] = (caused = []);
      try {
        return { ...answer(name, request), notices, latest };
      } finally {
        caused = undefined;
        if (line.session) paces.count(line.session, size, QUIET.has(name) ? 1 : LOUD);
      }
    },
  });
}

/** The handlers of a room's requests. Each checks its own one. */
type Handlers<Place> = Record<string, (place: Place, request: never) => RoomAnswer>;

export function handle<Place>(handlers: Handlers<Place>, place: Place, name: string, request: object): RoomAnswer {
  if (!Object.hasOwn(handlers, name)) throw new WrongRequest(`${name} is not possible`);
  return handlers[name]!(place, request as never);
}
