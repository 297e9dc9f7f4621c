import type { Server } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { WebSocketServer, type WebSocket } from 'ws';
import type { AnswerFrame, ClientFrame } from '@/platform/socket/common/frames';
import { isOurHost, WrongRequest } from './checks';

/** With this code a server closes a connection on which no request could be read. */
const WRONG_REQUEST = 4004;
/** Bytes that a connection may bring before its server knows who it is. */
const MOST_OF_STRANGERS = 10_000;
/** Bytes of answers that may wait for somebody who doesn't read them. */
const MOST_UNREAD = 1_000_000;
/** Milliseconds after which it is looked again whether they have. */
const LOOK_AGAIN = 50;

const paths = new WeakMap<Server, Map<string, WebSocketServer>>();

export interface Caller {
  /** Path and query, below the server's prefix. */
  url: string;
  /** Under which the client has reached the service. */
  host: string;
  /** To be called once the server knows who it is. Strangers may bring little. */
  known(): void;
}

/** Takes WebSockets at a path below the server's prefix. They end with the service. */
export function serveSockets(
  app: FastifyInstance,
  path: string,
  maxPayload: number,
  connected: (socket: WebSocket, caller: Caller) => void,
): void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload });
  sockets.on('connection', (socket, { url = '', headers: { host = '' }, socket: connection }) => {
    socket.on('error', () => socket.terminate());
    const emit = socket.emit.bind(socket);
    socket.emit = (...event) => alone(socket, () => emit(...event)) ?? true;
    const most = connection.bytesRead + MOST_OF_STRANGERS;
    const listen = () => {
      if (connection.bytesRead > most) socket.terminate();
    };
    connection.on('data', listen);
    const caller: Caller = { url: url.slice(app.prefix.length), host, known: () => void connection.off('data', listen) };
    alone(socket, () => connected(socket, caller));
  });
  app.addHook('preClose', (next) => {
    for (const socket of sockets.clients) socket.terminate();
    next();
  });
  pathsOf(app.server).set(app.prefix + path, sockets);
}

/** What throws while a connection is dealt with ends that one, and not the service. */
function alone<Result>(socket: WebSocket, work: () => Result): Result | undefined {
  try {
    return work();
  } catch (error) {
    console.error('A connection has failed:', error);
    socket.terminate();
    return undefined;
  }
}

function pathsOf(server: Server): Map<string, WebSocketServer> {
  let known = paths.get(server);
  if (!known) {
    const served = new Map<string, WebSocketServer>();
    server.on('upgrade', (request, socket, head) => {
      const sockets = isOurHost(request.headers.host) && served.get(request.url?.split('?')[0] ?? '');
      if (sockets) sockets.handleUpgrade(request, socket, head, (ws) => sockets.emit('connection', ws, request));
      else socket.destroy();
    });
    paths.set(server, (known = served));
  }
  return known;
}

interface RequestOptions {
  /** `size`: characters of the request. */
  answer(name: string, request: object, size: number): unknown;
  /** Milliseconds until the next request may be dealt with. Nothing is refused: who sends too much is read more slowly. */
  pause(): number;
  /** Does the work in the share of whoever asks. */
  share<Result>(work: () => Result): Result;
}

/** Answers every request of a connection, in their order as far as the answers are there at once. */
export function answerRequests(socket: WebSocket, { answer, pause, share }: RequestOptions): void {
  const deal = async (text: string) => {
    let id = 0;
    const send = (...frame: AnswerFrame) => share(() => socket.send(JSON.stringify(frame)));
    try {
      const [requestId, name, request] = readFrame(text);
      id = requestId;
      const result = share(() => answer(name, Object(request), text.length));
      send(id, result instanceof Promise ? await result : result);
    } catch (error) {
      if (!(error instanceof WrongRequest)) console.error('A request failed:', error);
      if (id) send(id, null, error instanceof WrongRequest ? error.message : 'The server failed');
      else socket.close(WRONG_REQUEST);
    }
  };

  // A socket that is paused still hands over what it has read.
  const waiting: string[] = [];
  function next(): void {
    // A client needn't heed that its connection is being closed.
    if (socket.readyState !== socket.OPEN) waiting.length = 0;
    for (let hasHadTurn = false; waiting.length; hasHadTurn = true) {
      const rest = socket.bufferedAmount > MOST_UNREAD ? LOOK_AGAIN : pause();
      if (rest > 0) {
        socket.pause();
        const wait = () => void setTimeout(next, rest).unref();
        // Behind the person's other connections, which wait for the same turn.
        if (hasHadTurn) setImmediate(wait);
        else wait();
        return;
      }
      void deal(waiting.shift()!);
    }
    socket.resume();
  }
  socket.on('message', (data) => {
    if (waiting.push(String(data)) === 1) next();
  });
}

function readFrame(data: string): ClientFrame {
  let frame: unknown;
  try {
    frame = JSON.parse(data);
  } catch {
    throw new WrongRequest('No JSON');
  }
  const [id, name, request] = Array.isArray(frame) ? (frame as Partial<ClientFrame>) : [];
  if (!Number.isSafeInteger(id) || typeof name !== 'string') throw new WrongRequest('No request');
  return [id!, name, request];
}
