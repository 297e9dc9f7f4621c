/*
 * Serves the social-network calls over a single POST route whose path names an area and an
 * operation. A sign-in trades an access token for a session id, kept in a map that later requests
 * are looked up in and that sign-outs and ended sessions clear. Other requests must first show who
 * is asking, then name that same person in the body, and only then reach an operation from the
 * area's table. A refusal on the way becomes a reply with a code.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyPluginCallback, FastifyReply, FastifyRequest } from 'fastify';
import type { ServiceContext } from '../context';
import type { Holder } from '../record';
import { Refusal } from '../refusal';
import { Call, wrongRequest, type Operation } from './call';
import { RESULT } from './codes';
import { FriendRequests } from './friendRequests';
import { friendOperations } from './friends';
import { groupOperations } from './groups';
import { userOperations } from './users';

type SnsRequest = FastifyRequest<{ Params: { area: string; operation: string }; Body: unknown }>;

/** The social-network server: friends, groups, and who may see whom. */
export function snsServer(context: ServiceContext): FastifyPluginCallback {
  const { accounts, changes, database, sessions } = context.record;
  /** Of this run only: after a restart every client signs in anew. */
  const holders = new Map<string, Holder>();
  // One session can stand behind several ids, since each sign-in adds another, so the whole map is
  // searched. Deleting from a Map while iterating over it is allowed.
  changes.on('sessionEnded', ({ session }) => {
    for (const [id, holder] of holders) if (holder.session === session) holders.delete(id);
  });

  const areas = new Map<string, Record<string, Operation>>([
    ['ISNS', userOperations],
    ['IFriend', friendOperations(new FriendRequests(database, changes))],
    ['IGroup', groupOperations],
  ]);

  /** Clients send back whole Set-Cookie texts, several joined by commas; the last one counts. */
  const sessionIdOf = ({ headers }: SnsRequest) =>
    [...(headers.cookie ?? '').matchAll(/SNSSESSION=([\w-]+)/g)].at(-1)?.[1] ?? '';

  /** Requests from other sites bear an access token in place of a session. */
  function holderOf(request: SnsRequest): Holder {
    const token = request.headers['x-accesstoken'];
    const holder =
      holders.get(sessionIdOf(request)) ?? (typeof token === 'string' ? sessions.tokenHolder(token) : undefined);
    if (!holder) throw new Refusal(RESULT.sessionExpired, 'The session has expired');
    return holder;
  }

  function signIn(body: Record<string, unknown>, reply: FastifyReply): object {
    const holder = typeof body.accessToken === 'string' ? sessions.tokenHolder(body.accessToken) : undefined;
    if (!holder) throw new Refusal(RESULT.sessionExpired, 'The access token is invalid');
    const id = randomUUID();
    holders.set(id, holder);
    reply.header('set-cookie', `SNSSESSION=${id}; Path=/; HttpOnly`);
    return { userID: Number(holder.userId) };
  }

  function answer(request: SnsRequest, reply: FastifyReply): object | Promise<object> {
    const { area, operation } = request.params;
    // Object() turns a missing or null body into an empty object, so reading a field gives
    // undefined instead of throwing.
    const body = Object(request.body) as Record<string, unknown>;
    // Messaging and the classroom write it differently.
    if (area === 'ISNS' && /^loginSNS$/i.test(operation)) return signIn(body, reply);
    const { userId } = holderOf(request);
    // String() lets clients send the id as a number or as text; a body without userID becomes
    // "undefined" and is refused.
    if (String(body.userID) !== userId) throw new Refusal(RESULT.notAllowed, 'userID is somebody else');
    if (area === 'ISNS' && operation === 'logoutSNS') {
      holders.delete(sessionIdOf(request));
      return { result: 0 };
    }
    const operations = areas.get(area);
    // Object.hasOwn keeps inherited names such as "constructor" from being taken for operations.
    if (!operations || !Object.hasOwn(operations, operation)) throw wrongRequest('The operation is unknown');
    return context.turns.take(userId, () => operations[operation]!(new Call(context, accounts.get(userId)!, body)));
  }

  return (app, _options, done) => {
    app.post('/SNS/client/:area/:operation', async (request: SnsRequest, reply) => {
      const { operation } = request.params;
      try {
        // For getUserFrdInfoList the reply's key is GetUserFrdInfoListRsp.
        const name = `${operation.charAt(0).toUpperCase()}${operation.slice(1)}Rsp`;
        // The await has to stay inside the try, or a Refusal from an asynchronous operation would
        // miss the catch below.
        return { resultCode: RESULT.ok, [name]: await answer(request, reply) };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return { resultCode: error.code, CException: { errorCode: error.code, errorDesc: error.message } };
      }
    });
    done();
  };
}
