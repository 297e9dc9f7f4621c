import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';
import { groupIn, pageLanguage } from '../langs';
import { escapeHtml, sendPage } from '../pages/page';

export const feedbackTitle = (language: string) => groupIn(pageLanguage(language), 'feedback').title;

interface Feedback {
  text: string;
  /** Name of the log archive that belongs to it. */
  logs?: string;
  /** As the client's bridge gives it to the page. */
  authorization: { serviceToken: string };
}

const FEEDBACK = {
  type: 'object',
  required: ['text', 'authorization'],
  properties: {
    text: { type: 'string', minLength: 1, maxLength: 10_000 },
    logs: { type: 'string' },
    authorization: { type: 'object', required: ['serviceToken'], properties: { serviceToken: { type: 'string' } } },
  },
};

/** The page on which people complain, and where their words are kept. */
export const feedbackPage =
  ({ record, received }: ServiceContext): FastifyPluginCallback =>
  (app, _options, done) => {
    app.get<{ Querystring: { language?: string } }>('/feedback', ({ query }, reply) => {
      const language = pageLanguage(query.language);
      const texts = groupIn(language, 'feedback');
      const at = (name: keyof typeof texts) => escapeHtml(texts[name]);
      const body = `<main class="feedback" data-thanks="${at('thanks')}" data-failed="${at('failed')}" data-without-logs="${at('withoutLogs')}">
<form>
<label for="text">${at('text')}</label>
<textarea id="text" name="text" rows="8" maxlength="10000" required></textarea>
<label class="choice"><input type="checkbox" name="logs"> ${at('logs')}</label>
<button type="submit">${at('send')}</button>
</form>
<p role="status"></p>
</main>`;
      return sendPage(reply, { language, title: texts.title, body, assets: ['feedback.css', 'feedback.js'] });
    });

    app.post<{ Body: Feedback }>('/feedback', { schema: { body: FEEDBACK } }, ({ body: { text, logs, authorization } }, reply) => {
      const holder = record.sessions.holder(authorization.serviceToken);
      if (!holder) return reply.code(401).send({ error: 'session invalid' });
      received.add('feedback', { from: record.accounts.get(holder.userId)?.name, text, logs });
      return reply.code(204).send();
    });
    done();
  };
