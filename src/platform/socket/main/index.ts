import type { Dispatcher, WebSocket } from 'undici';
import type { HandlerOptions, Messages, Page } from '@/platform/runtime/main/types';
import {
  CLIENT_CLOSE,
  SOCKET_CLOSE,
  SOCKET_ENDED,
  SOCKET_FRAME,
  SOCKET_OPEN,
  SOCKET_SEND,
  type LookupAnswer,
} from '../common/line';

/** Milliseconds for the lookup and the connection together. */
const OPENING_TIME = 15_000;

interface Link {
  page: Page;
  purpose: string;
  socket?: WebSocket;
  /** Ends the link at once, also while it opens: closing a socket whose server is gone can take minutes. */
  end(code?: number, reason?: string, closeCode?: number): void;
}

/**
 * Carries the pages' connections to their servers. `dispatcher` gives the connections that the proxy and TLS rules
 * choose at the time; a proxy must be used as a tunnel. `windows` may use them.
 */
export function serveSockets(
  messages: Pick<Messages, 'on' | 'answer'>,
  dispatcher: () => Promise<Dispatcher>,
  windows: HandlerOptions,
): void {
  const links = new Map<string, Link>();
  const linkOf = (page: Page, connection: string) => {
    const link = links.get(connection);
    return link?.page.id === page.id ? link : undefined;
  };

  const openLink = async (page: Page, connection: string, purpose: string, address: string) => {
    for (const link of links.values())
      if (link.page.id === page.id && link.purpose === purpose) link.end(0, '', CLIENT_CLOSE.LOST);
    const ended = new AbortController();
    const link: Link = {
      page,
      purpose,
      end(code = 0, reason = '', closeCode = CLIENT_CLOSE.DONE) {
        if (ended.signal.aborted) return;
        ended.abort();
        links.delete(connection);
        for (const dispose of subscriptions) dispose();
        link.socket?.close(closeCode);
        page.send(SOCKET_ENDED, connection, code, reason);
      },
    };
    const subscriptions = [page.window.once('closed', () => link.end()), page.window.once('crashed', () => link.end())];
    links.set(connection, link);
    try {
      link.socket = await open(address, await dispatcher(), ended.signal);
    } catch (error) {
      link.end();
      throw error;
    }
    link.socket.addEventListener('message', ({ data }) => page.send(SOCKET_FRAME, connection, String(data)));
    link.socket.addEventListener('close', ({ code, reason }) => link.end(code, reason));
  };

  messages.answer(SOCKET_OPEN, openLink, windows);
  messages.on(SOCKET_SEND, (page, connection, frame) => linkOf(page, connection)?.socket?.send(frame), windows);
  messages.on(SOCKET_CLOSE, (page, connection, code) => linkOf(page, connection)?.end(0, '', code), windows);
}

async function open(address: string, dispatcher: Dispatcher, ended: AbortSignal): Promise<WebSocket> {
  const { WebSocket } = await import('undici');
  const opening = new AbortController();
  const stop = () => opening.abort(new Error('The server did not answer in time'));
  // `AbortSignal.timeout` may never come: nothing holds one that was combined with others.
  const timer = setTimeout(stop, OPENING_TIME);
  ended.addEventListener('abort', stop);
  let socket: WebSocket | undefined;
  try {
    ended.throwIfAborted();
    const server = address.startsWith('http') ? await lookUp(address, dispatcher, opening.signal) : address;
    opening.signal.throwIfAborted();
    const opened = (socket = new WebSocket(server, { dispatcher }));
    await new Promise<void>((resolve, reject) => {
      opened.addEventListener('open', () => resolve());
      opened.addEventListener('close', () => reject(new Error('The server took no connection')));
      opening.signal.addEventListener('abort', () => reject(opening.signal.reason as Error));
    });
    return opened;
  } catch (error) {
    socket?.close();
    throw error;
  } finally {
    clearTimeout(timer);
    ended.removeEventListener('abort', stop);
  }
}

async function lookUp(address: string, dispatcher: Dispatcher, signal: AbortSignal): Promise<string> {
  const { request } = await import('undici');
  const { statusCode, body } = await request(address, { dispatcher, signal });
  if (statusCode !== 200) throw new Error(`The lookup answered with status ${statusCode}`);
  const answer = (await body.json()) as Partial<LookupAnswer> | null;
  if (answer?.resultCode !== 0 || !answer.address) throw new Error('The lookup knows no server');
  return answer.address;
}
