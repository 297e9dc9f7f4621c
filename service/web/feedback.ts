import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';
import { escapeHtml, pageLanguage, sendPage, type PageLanguage } from '../pages/page';

const TEXTS: Record<PageLanguage, Record<'title' | 'text' | 'logs' | 'send' | 'thanks' | 'failed' | 'withoutLogs', string>> = {
  en: {
    title: 'Feedback',
    text: 'What would you like to tell us?',
    logs: 'Send the log files too: they help to find what went wrong',
    send: 'Send',
    thanks: 'Thank you. Your feedback has arrived.',
    failed: 'Your feedback could not be sent. Please try again.',
    withoutLogs: 'The log files could not be sent. Clear the tick to send your feedback without them.',
  },
  zh: {
    title: '反馈',
    text: '您想告诉我们什么？',
    logs: '同时发送日志文件，以帮助查找问题',
    send: '发送',
    thanks: '谢谢，我们已收到您的反馈。',
    failed: '反馈发送失败，请重试。',
    withoutLogs: '日志文件发送失败。如不需要发送日志，请取消勾选后重试。',
  },
  ar: {
    title: 'الملاحظات',
    text: 'ما الذي تود إخبارنا به؟',
    logs: 'إرسال ملفات السجل أيضًا للمساعدة في معرفة المشكلة',
    send: 'إرسال',
    thanks: 'شكرًا لك. وصلت ملاحظاتك.',
    failed: 'تعذر إرسال ملاحظاتك. يُرجى المحاولة مرة أخرى.',
    withoutLogs: 'تعذر إرسال ملفات السجل. ألغِ التحديد لإرسال ملاحظاتك من دونها.',
  },
};

export const feedbackTitle = (language: string) => TEXTS[pageLanguage(language)].title;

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
      const texts = TEXTS[language];
      const at = (name: keyof typeof texts) => escapeHtml(texts[name]);
      const body = `<main class="feedback" data-thanks="${at('thanks')}" data-failed="${at('failed')}" data-without-logs="${at('withoutLogs')}">
<form>
<label for="text">${at('text')}</label>
<textarea id="text" name="text" rows="8" maxlength="10000" required autofocus></textarea>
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
