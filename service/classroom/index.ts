import { createHmac } from 'node:crypto';
import type { FastifyPluginCallback, FastifyReply, FastifyRequest } from 'fastify';
import { RESULT_CODE, type Answer } from '@/classroom/common/records';
import type { ServiceContext } from '../context';
import { acceptFileForms } from '../forms';
import { Refusal } from '../refusal';
import { Call, type Operation, type Operations } from './call';
import { APP_ICONS } from './desk';
import { operations } from './operations';
import type { School } from './school';
import { holdNextLesson, openSchool } from './school/readyMade';

const CSRF_TOKEN = '/live/csrfToken/getCsrfToken';
/** Bytes. */
const LARGEST_FORM = 64 * 1024 * 1024;
/** Has the id of who asks. */
const USER = 'userId';
/** Milliseconds. */
const LOOK_FOR_NEXT_LESSON = 30_000;

const answerOf = (resultCode: number, resultDesc: string): Answer => ({ result: { resultCode, resultDesc } });

/** The classroom's server: tutors, classes, courses and lessons; `liveOperations` need the live rooms, too. */
export function classroomServer(context: ServiceContext, school: School, liveOperations: Operations): FastifyPluginCallback {
  const { changes, sessions } = context.record;
  changes.on('settled', () => openSchool(context.record, school));
  holdNextLesson(school);

  function userOf({ headers }: FastifyRequest): string | undefined {
    // Clients put it behind their other cookies.
    const token = [...(headers.cookie ?? '').matchAll(/\baccessToken=([\w-]+)/g)].at(-1)?.[1];
    return token && sessions.tokenHolder(token)?.userId;
  }

  const csrfTokenOf = (userId: string) =>
    createHmac('sha256', context.record.secret('classroom')).update(userId).digest('base64url');

  /** Whoever only looks needs no token; a wrong one is refused in any case. */
  function hasCsrfToken({ headers, method }: FastifyRequest, userId: string): boolean {
    const given = headers['x-qx-csrftoken'];
    if (!given) return method === 'GET';
    return csrfIn(String(given)) === csrfTokenOf(userId);
  }

  /** Before anything else that they have sent is read. */
  async function refuseStrangers(request: FastifyRequest, reply: FastifyReply): Promise<FastifyReply | undefined> {
    const userId = userOf(request);
    request.setDecorator(USER, userId);
    if (!userId) return reply.send(answerOf(RESULT_CODE.TOKEN_EXPIRED, 'The access token is missing or too old'));
    const isForm = request.headers['content-type']?.toLowerCase().startsWith('multipart/form-data');
    if (isForm) await context.turns.admit(userId, Number(request.headers['content-length'] ?? LARGEST_FORM));
    return undefined;
  }

  const answer = (operation: Operation, needsCsrfToken = true) => async (request: FastifyRequest, reply: FastifyReply) => {
    const userId = request.getDecorator<string>(USER);
    if (needsCsrfToken && !hasCsrfToken(request, userId)) {
      return reply.code(403).send(answerOf(RESULT_CODE.NOT_ALLOWED, 'The anti-forgery token is missing or wrong'));
    }
    try {
      const answered = await context.turns.take(userId, () => operation(new Call(context, school, userId, request)));
      if (answered instanceof Uint8Array) return reply.send(answered);
      return reply.send({ ...answerOf(RESULT_CODE.OK, 'success'), ...answered });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return reply.send(answerOf(error.code, error.message));
    }
  };

  return (app, _options, done) => {
    const timer = setInterval(() => holdNextLesson(school), LOOK_FOR_NEXT_LESSON);
    app.addHook('onClose', (_app, next) => {
      clearInterval(timer);
      next();
    });
    // Clients name the type also where they send nothing.
    const parseJson = app.getDefaultJsonParser('error', 'error');
    app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, next) => {
      if (body) void parseJson(request, body as string, next);
      else next(null);
    });

    acceptFileForms(app, LARGEST_FORM);
    app.decorateRequest(USER);

    for (const [name, icon] of Object.entries(APP_ICONS)) {
      app.get(`/icons/${name}.svg`, (_request, reply) => reply.type('image/svg+xml').send(icon));
    }
    app.post(CSRF_TOKEN, { onRequest: refuseStrangers }, answer(({ userId }) => ({ csrfToken: csrfTokenOf(userId) }), false));
    for (const [name, operation] of Object.entries({ ...operations, ...liveOperations })) {
      const [method, url] = name.split(' ') as [string, string];
      app.route({ method, url, onRequest: refuseStrangers, handler: answer(operation) });
    }
    done();
  };
}

/** The team pages send back the whole answer, as JSON. */
function csrfIn(header: string): unknown {
  if (!header.startsWith('{')) return header;
  try {
    return (JSON.parse(header) as { csrfToken?: unknown }).csrfToken;
  } catch {
    return undefined;
  }
}
