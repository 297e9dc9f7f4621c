import type { FastifyPluginCallback, FastifyReply } from 'fastify';
import type { LanguageCode } from '@/langs/languageList';
import { writingOf } from '../langs';
import feedbackScript from './feedback.js?raw';
import feedbackStyle from './feedback.css?raw';
import pageStyle from './page.css?raw';
import signInScript from './signIn.js?raw';
import signInStyle from './signIn.css?raw';
import moveOnScript from './moveOn.js?raw';
import votingScript from './voting.js?raw';
import votingStyle from './voting.css?raw';

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => ESCAPES[character]!);

const ASSETS = {
  'page.css': { type: 'text/css', text: pageStyle },
  'feedback.css': { type: 'text/css', text: feedbackStyle },
  'feedback.js': { type: 'text/javascript', text: feedbackScript },
  'signIn.css': { type: 'text/css', text: signInStyle },
  'signIn.js': { type: 'text/javascript', text: signInScript },
  'moveOn.js': { type: 'text/javascript', text: moveOnScript },
  'voting.css': { type: 'text/css', text: votingStyle },
  'voting.js': { type: 'text/javascript', text: votingScript },
};
type Asset = keyof typeof ASSETS;

/** Nothing from elsewhere, no scripts or styles in the markup, and frames only in pages of this machine. */
const POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "img-src 'self'",
  "connect-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  'frame-ancestors http://localhost:* http://*.localhost:* http://127.0.0.1:*',
].join('; ');

interface PageContent {
  language: LanguageCode;
  title: string;
  /** Markup. */
  body: string;
  assets?: Asset[];
}

export function sendPage(reply: FastifyReply, { language, title, body, assets = [] }: PageContent): FastifyReply {
  const { lang, dir } = writingOf(language);
  const links = (['page.css', ...assets] as Asset[]).map((name) =>
    name.endsWith('.css')
      ? `<link rel="stylesheet" href="/assets/${name}">`
      : `<script src="/assets/${name}" defer></script>`,
  );
  return reply
    .headers({ 'content-security-policy': POLICY, 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' })
    .type('text/html; charset=utf-8')
    .send(`<!doctype html>
<html lang="${lang}" dir="${dir}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
${links.join('\n')}
</head>
<body>
${body}
</body>
</html>`);
}

/** The pages' styles and scripts. */
export const pageAssets: FastifyPluginCallback = (app, _options, done) => {
  for (const [name, { type, text }] of Object.entries(ASSETS)) {
    app.get(`/assets/${name}`, (_request, reply) =>
      reply
        .headers({ 'cache-control': 'no-cache', 'x-content-type-options': 'nosniff' })
        .type(`${type}; charset=utf-8`)
        .send(text),
    );
  }
  done();
};
