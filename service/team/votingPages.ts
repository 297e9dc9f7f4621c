import classIcon from '@phosphor-icons/core/assets/duotone/chalkboard-teacher-duotone.svg?raw';
import voteIcon from '@phosphor-icons/core/assets/duotone/chart-bar-duotone.svg?raw';
import chatIcon from '@phosphor-icons/core/assets/duotone/chats-duotone.svg?raw';
import noticeIcon from '@phosphor-icons/core/assets/duotone/megaphone-duotone.svg?raw';
import teamIcon from '@phosphor-icons/core/assets/duotone/users-three-duotone.svg?raw';
import type { FastifyPluginCallback, FastifyReply } from 'fastify';
import type { ServiceContext } from '../context';
import { groupIn, pageLanguage } from '../langs';
import { escapeHtml, sendPage } from '../pages/page';
import type { TeamSpace } from './teamSpace';

const ACCENT = '#1f6feb';
const ICONS = { class: classIcon, vote: voteIcon, chat: chatIcon, notice: noticeIcon, team: teamIcon };

interface Question {
  /** As the client's bridge gives it to the page. */
  authorization: { serviceToken: string };
  groupId?: string;
  id?: string;
  /** Names a new vote. */
  requestId?: string;
  question?: string;
  answers?: string[];
  answer?: number;
}

const text = { type: 'string', minLength: 1, maxLength: 200 };
const wording = { ...text, pattern: '\\S' };
const QUESTION = {
  type: 'object',
  required: ['authorization'],
  properties: {
    authorization: { type: 'object', required: ['serviceToken'], properties: { serviceToken: text } },
    groupId: text,
    id: text,
    requestId: { type: 'string', pattern: '^[\\w-]{1,64}$' },
    question: wording,
    answers: { type: 'array', minItems: 2, maxItems: 10, items: wording },
    answer: { type: 'integer', minimum: 0, maximum: 9 },
  },
};

/** The page on which a group's members vote, and what it asks for. The client's bridge proves who that is. */
export const votingPages =
  ({ record, turns }: ServiceContext, space: TeamSpace): FastifyPluginCallback =>
  (app, _options, done) => {
    for (const [name, icon] of Object.entries(ICONS)) {
      app.get(`/team/${name}.svg`, (_request, reply) => reply.type('image/svg+xml').send(icon.replaceAll('currentColor', ACCENT)));
    }

    app.get<{ Querystring: { language?: string } }>('/voting', ({ query }, reply) => {
      const language = pageLanguage(query.language);
      const texts = groupIn(language, 'voting');
      const body = `<main class="voting" data-texts="${escapeHtml(JSON.stringify(texts))}"></main><p class="voting-status" role="status"></p>`;
      return sendPage(reply, { language, title: texts.list, body, assets: ['voting.css', 'voting.js'] });
    });

    /** Only members get an answer. */
    const answer = (path: string, groupOf: (body: Question) => string | undefined, work: (body: Question, userId: string) => unknown) =>
      app.post<{ Body: Question }>(path, { schema: { body: QUESTION } }, async ({ body }, reply): Promise<FastifyReply> => {
        const userId = record.sessions.holder(body.authorization.serviceToken)?.userId;
        if (!userId) return reply.code(401).send({ error: 'session invalid' });
        const groupId = groupOf(body);
        if (!groupId || !record.groups.hasMember(groupId, userId)) return reply.code(403).send({ error: 'not a member' });
        return reply.send(await turns.take(userId, () => work(body, userId)));
      });
    const groupOfVote = ({ id, authorization }: Question) =>
      space.vote(id ?? '', record.sessions.holder(authorization.serviceToken)?.userId ?? '')?.groupId;
    const opened = (id: string, userId: string) => {
      space.open(id, userId);
      return space.vote(id, userId);
    };

    answer('/voting/list', ({ groupId }) => groupId, ({ groupId }, userId) => space.votes(groupId!, userId));
    answer('/voting/detail', groupOfVote, ({ id }, userId) => opened(id!, userId));
    answer('/voting/vote', groupOfVote, ({ id, answer: chosen }, userId) => {
      if (space.vote(id!, userId)!.answers[chosen ?? -1] !== undefined) space.answer(id!, userId, chosen!);
      return opened(id!, userId);
    });
    answer('/voting/start', ({ groupId }) => groupId, ({ groupId, question, answers, requestId }, userId) => {
      if (!question || !answers) throw new Error('A question or its answers are missing');
      return { id: space.startVote({ groupId: groupId!, creatorId: userId, question, answers, requestId }) };
    });
    done();
  };
