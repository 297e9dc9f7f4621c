/*
 * Opens WebSockets to the message server for the pages and relays their frames. An open request
 * fetches the server's address over HTTP, connects to it, and only then starts passing on what the
 * server sends. Links are kept in one map by connection id, and closing, replacing, a failed
 * opening and a lost page all go through the link's `end`, which tells the page about it.
 */
import type { Dispatcher, WebSocket } from 'undici';
import type { HandlerOptions, Messages, Page } from '@/platform/runtime/main/types';
import { IM_CLOSE, IM_ENDED, IM_FRAME, IM_OPEN, IM_SEND } from '../common/line';
import type { RouteAnswer } from '../common/protocol';

/** Milliseconds for the route lookup and the connection together. */
const OPENING_TIME = 15_000;

interface Link {
  page: Page;
  module: string;
  socket?: WebSocket;
  /** Ends the link at once, also while it opens: closing a socket whose server is gone can take minutes. */
  end(code?: number, reason?: string): void;
}

/**
 * Carries the pages' connections to the message server. `dispatcher` gives the connections that the proxy and TLS rules
 * choose at the time; a proxy must be used as a tunnel. `windows` may use them.
 */
export function serveIm(
  messages: Pick<Messages, 'on' | 'answer'>,
  dispatcher: () => Promise<Dispatcher>,
  windows: HandlerOptions,
): void {
  const links = new Map<string, Link>();
  const linkOf = (page: Page, connection: string) => {
    // The id comes from the page, so the link's owner is compared too: a page that names another
    // page's connection finds nothing, and its frame or close is ignored.
    const link = links.get(connection);
    return link?.page.id === page.id ? link : undefined;
  };

  messages.answer(
    IM_OPEN,
    async (page, connection, module, route) => {
      // A page has one link for each module, so the earlier one ends before the new one is
      // registered. A Map allows deleting entries while it is iterated.
      for (const link of links.values()) if (link.page.id === page.id && link.module === module) link.end();
      const ended = new AbortController();
      const link: Link = {
        page,
        module,
        end(code = 0, reason = '') {
          // Closing the socket below leads to its `close` event, which calls `end` again. Only the
          // first call gets past here, so IM_ENDED is sent once, with the first code and reason.
          if (ended.signal.aborted) return;
          ended.abort();
          links.delete(connection);
          for (const dispose of subscriptions) dispose();
          link.socket?.close();
          page.send(IM_ENDED, connection, code, reason);
        },
      };
      const subscriptions = [page.window.once('closed', () => link.end()), page.window.once('crashed', () => link.end())];
      links.set(connection, link);
      try {
        link.socket = await open(route, await dispatcher(), ended.signal);
      } catch (error) {
        link.end();
        throw error;
      }
      link.socket.addEventListener('message', ({ data }) => page.send(IM_FRAME, connection, String(data)));
      link.socket.addEventListener('close', ({ code, reason }) => link.end(code, reason));
    },
    windows,
  );

  messages.on(IM_SEND, (page, connection, frame) => linkOf(page, connection)?.socket?.send(frame), windows);
  messages.on(IM_CLOSE, (page, connection) => linkOf(page, connection)?.end(), windows);
}

async function open(route: string, dispatcher: Dispatcher, ended: AbortSignal): Promise<WebSocket> {
  const { request, WebSocket } = await import('undici');
  const signal = AbortSignal.any([ended, AbortSignal.timeout(OPENING_TIME)]);
  const { statusCode, body } = await request(route, { dispatcher, signal });
  if (statusCode !== 200) throw new Error(`The route lookup answered with status ${statusCode}`);
  const answer = (await body.json()) as Partial<RouteAnswer> | null;
  if (answer?.resultCode !== 0 || !answer.address) throw new Error('The route lookup knows no message server');
  // An `abort` listener added to a signal that has already fired is not called, so an end or
  // timeout during the lookup has to be noticed before waiting for the socket.
  signal.throwIfAborted();

  const socket = new WebSocket(answer.address, { dispatcher });
  try {
    await new Promise<void>((resolve, reject) => {
      socket.addEventListener('open', () => resolve());
      socket.addEventListener('close', () => reject(new Error('The message server took no connection')));
      // The timeout also fires after a successful opening; the promise is settled by then, so the
      // late rejection changes nothing.
      signal.addEventListener('abort', () => reject(new Error('The message server did not answer in time')));
    });
  } catch (error) {
    socket.close();
    throw error;
  }
  return socket;
}
