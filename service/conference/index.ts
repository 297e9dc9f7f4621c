import type { FastifyPluginCallback, FastifyReply, FastifyRequest } from 'fastify';
import { LINE_PATH } from '@/platform/media/common/roomLine';
import { WrongRequest } from '../checks';
import type { ServiceContext } from '../context';
import { Refusal } from '../refusal';
import { Signalling } from '../signalling';
import { serveSockets } from '../sockets';
import type { ConferenceOptions } from './control';
import { Meetings } from './meetings';
import { requestHandlers, type Handlers } from './requests';
import { LONGEST_SIGNAL, MeetingRooms } from './rooms';

/** Bytes: a meeting may have many guests. */
const LARGEST_REQUEST = 1_000_000;

const HTTP_CODES = { wrongRequest: 400, unauthorised: 401, unknown: 404 };

/** The meeting server: plain requests about meetings, and a line for those who are in one. */
export function conferenceServer(context: ServiceContext, options: ConferenceOptions): FastifyPluginCallback {
  return (app, _options, done) => {
    const meetings = new Meetings(context);
    const rooms = new MeetingRooms(context, meetings, new Signalling(), options);
    const handlers = requestHandlers(context, meetings, rooms);
    serveSockets(app, LINE_PATH, 8 * LONGEST_SIGNAL, (socket, caller) => rooms.serve(socket, caller));
    context.record.changes.on('sessionEnded', ({ session }) => rooms.endSession(session));
    app.addHook('preClose', (next) => {
      rooms.stop();
      next();
    });

    const holderOf = ({ headers }: FastifyRequest) =>
      context.record.sessions.tokenHolder(/^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? '');
    const refuse = (reply: FastifyReply, code: number, msg: string) => reply.code(code).send({ code, msg });
    /** Before anything else that they have sent is read. */
    const refuseStrangers = async (request: FastifyRequest, reply: FastifyReply) =>
      holderOf(request) ? undefined : refuse(reply, HTTP_CODES.unauthorised, 'The token is not valid');

    const rules = { bodyLimit: LARGEST_REQUEST, onRequest: refuseStrangers };
    app.post<{ Params: { name: string }; Body: unknown }>('/:name', rules, async (request, reply) => {
      const { name } = request.params;
      if (!Object.hasOwn(handlers, name)) return refuse(reply, HTTP_CODES.unknown, 'There is no such request');
      const holder = holderOf(request);
      if (!holder) return refuseStrangers(request, reply);
      try {
        // Each handler checks its own request.
        const handler = handlers[name as keyof Handlers] as (userId: string, request: object) => unknown;
        const result = await context.turns.take(holder.userId, () => handler(holder.userId, Object(request.body)));
        return reply.send({ code: 0, msg: 'success', result });
      } catch (error) {
        if (error instanceof Refusal) return reply.send({ code: error.code, msg: error.message });
        if (error instanceof WrongRequest) return refuse(reply, HTTP_CODES.wrongRequest, error.message);
        throw error;
      }
    });
    done();
  };
}
