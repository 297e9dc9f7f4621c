import type { FastifyPluginCallback } from 'fastify';
import { LARGEST_BODY } from '@/platform/im/common/protocol';
import type { LookupAnswer } from '@/platform/socket/common/line';
import type { ServiceContext } from '../context';
import { serveSockets } from '../sockets';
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
    serveSockets(app, PATH, 8 * LARGEST_BODY, (socket, caller) => server.serve(socket, caller));

    for (const path of ['/TRSServer/GetRoute', '/TRSServer/v2/GetRoute']) {
      app.get(path, ({ host }): LookupAnswer => ({ resultCode: 0, address: `ws://${host}${app.prefix}${PATH}` }));
    }
    done();
  };
}
