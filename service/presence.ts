import type { FastifyPluginCallback } from 'fastify';
import { PRESENCE_PATH } from '@/common/serviceAddresses';
import { PROOF_HEADER, proofOf } from './proof';

export interface Patience {
  /** Milliseconds to wait for the first client. */
  first: number;
  /** Milliseconds to wait for the next one after the last has gone. */
  last: number;
}

/**
 * Clients keep one request open while they need the service, and hear at its beginning that it has the key. `onAlone` is
 * called once nobody does any more, or nobody came; a client that was killed counts as gone, because its connection ends
 * with it. Without patience it is never called.
 */
export function presence(key: string, onAlone: () => void, patience?: Patience): FastifyPluginCallback {
  return (app, _options, done) => {
    let present = 0;
    let timer: NodeJS.Timeout | undefined;
    const wait = (milliseconds: number | undefined) => {
      if (milliseconds !== undefined) timer = setTimeout(onAlone, milliseconds).unref();
    };
    wait(patience?.first);
    app.get<{ Querystring: { question?: string } }>(PRESENCE_PATH, ({ query, socket }, reply) => {
      reply.hijack();
      present += 1;
      clearTimeout(timer);
      reply.raw.on('close', () => {
        present -= 1;
        if (!present) wait(patience?.last);
      });
      const proof = proofOf(key, String(query.question), socket.localPort!);
      reply.raw.writeHead(200, { 'content-type': 'text/plain', [PROOF_HEADER]: proof }).write('Welcome\n');
    });
    done();
  };
}
