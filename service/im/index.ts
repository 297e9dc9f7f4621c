import type { FastifyPluginCallback } from 'fastify';
import { WebSocketServer } from 'ws';
import { LARGEST_BODY, type RouteAnswer } from '@/platform/im/common/protocol';
import type { ServiceContext } from '../context';
import { announceChanges } from './changes';
import { MessageServer } from './server';

export { holderOfMCode } from './secrets';

const PATH = '/messages';

/** The message server and the lookup that leads to it. */
export function imServer(context: ServiceContext): FastifyPluginCallback {
  return (app, _options, done) => {
    const server = new MessageServer(context);
    announceChanges(context, server);

    // A character takes up to four bytes, and those that JSON escapes up to six.
    const sockets = new WebSocketServer({ noServer: true, maxPayload: 8 * LARGEST_BODY });
    sockets.on('connection', (socket) => server.serve(socket));
    app.server.on('upgrade', (request, socket, head) => {
      if (request.url === app.prefix + PATH)
        sockets.handleUpgrade(request, socket, head, (ws) => sockets.emit('connection', ws));
      else socket.destroy();
    });
    app.addHook('preClose', (next) => {
      for (const socket of sockets.clients) socket.terminate();
      next();
    });

    for (const path of ['/TRSServer/GetRoute', '/TRSServer/v2/GetRoute']) {
      app.get(path, (): RouteAnswer => {
        const address = new URL(app.prefix + PATH, context.addresses.STORE);
        address.protocol = 'ws:';
        return { resultCode: 0, address: address.href };
      });
    }
    done();
  };
}
