import type { Server } from 'node:http';
import type { FastifyInstance } from 'fastify';
import { WebSocketServer, type WebSocket } from 'ws';
import type { AnswerFrame, ClientFrame } from '@/platform/socket/common/frames';
import { WrongRequest } from './checks';

/** With this code a server closes a connection on which no request could be read. */
const WRONG_REQUEST = 4004;

const paths = new WeakMap<Server, Map<string, WebSocketServer>>();

/**
 * Takes WebSockets at a path below the server's prefix. They end with the service. `url`: path and query, below the prefix;
 * `host`: under which the client has reached the service.
 */
export function serveSockets(
  app: FastifyInstance,
  path: string,
  maxPayload: number,
  connected: (socket: WebSocket, url: string, host: string) => void,
): void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload });
  sockets.on('connection', (socket, { url = '', headers: { host = '' } }) => {
    socket.on('error', () => socket.terminate());
    connected(socket, url.slice(app.prefix.length), host);
  });
  app.addHook('preClose', (next) => {
    for (const socket of sockets.clients) socket.terminate();
    next();
  });
  pathsOf(app.server).set(app.prefix + path, sockets);
}

function pathsOf(server: Server): Map<string, WebSocketServer> {
  let known = paths.get(server);
  if (!known) {
    const served = new Map<string, WebSocketServer>();
    server.on('upgrade', (request, socket, head) => {
      const sockets = served.get(request.url?.split('?')[0] ?? '');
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
}

/** Answers every request of a connection, in their order as far as the answers are there at once. */
export function answerRequests(socket: WebSocket, { answer, pause }: RequestOptions): void {
  const deal = async (text: string) => {
    let id = 0;
    const send = (...frame: AnswerFrame) => socket.send(JSON.stringify(frame));
    try {
      const [requestId, name, request] = readFrame(text);
      id = requestId;
      const result = answer(name, Object(request), text.length);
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
    while (waiting.length) {
      const rest = pause();
      if (rest > 0) {
        socket.pause();
        setTimeout(next, rest).unref();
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
