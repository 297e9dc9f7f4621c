import type { FastifyPluginCallback } from 'fastify';
import { hasRefusedWords, isNickname } from '../clientApi/nickname';
import { readSign } from '../clientApi/sign';
import { signInState } from '../clientApi/signIn';
import type { ServiceContext } from '../context';
import { groupIn, pageLanguage } from '../langs';
import { escapeHtml, sendPage } from '../pages/page';
import type { Account } from '../record';
import { documentPage } from '../web/documents';
import { portrait } from './portrait';
import { signInPage } from './signInPage';

interface Credentials {
  account: string;
  password: string;
}
type SignInBody = Credentials & { sign: string; language: string };

const texts = (...names: string[]) => ({
  body: {
    type: 'object',
    required: names,
    properties: Object.fromEntries(names.map((name) => [name, { type: 'string', maxLength: 1000 }])),
  },
});

/** The account provider: the page where people sign in, and their accounts' own addresses. */
export function accountServer(context: ServiceContext): FastifyPluginCallback {
  const { accounts, sessions } = context.record;

  /** What the page hands to the client. The client judges `loginState`, so a banned person gets a session too. */
  function result(account: Account, sign: string, isNew: boolean) {
    const country = readSign(sign)?.country;
    if (!country) return undefined;
    const state = signInState(context, account, country, isNew);
    return {
      sessionId: sessions.open(account.id),
      statusCode: '',
      simpleLogin: { rtnCode: 0, rtnDesc: 'success', ...state },
    };
  }

  return (app, _options, done) => {
    app.get<{ Querystring: Record<string, string | undefined> }>('/oauth2/v2/authorize', ({ query }, reply) => {
      const language = pageLanguage(query.lang);
      const { opening, wrongAddress, signIn } = groupIn(language, 'account');
      if (query.response_type !== 'code' || !query.client_id || !query.redirect_uri) {
        reply.code(400);
        const body = `<main class="text">${escapeHtml(wrongAddress)}</main>`;
        return sendPage(reply, { language, title: signIn, body });
      }
      const next = `${app.prefix}/sign-in?lang=${language}`;
      const body = `<main class="text"><a href="${next}">${escapeHtml(opening)}</a></main>`;
      return sendPage(reply, { language, title: opening, body, assets: ['moveOn.js'] });
    });

    app.get<{ Querystring: { lang?: string } }>('/sign-in', ({ query }, reply) => {
      const language = pageLanguage(query.lang);
      return sendPage(reply, {
        language,
        title: groupIn(language, 'account').signInTitle,
        body: signInPage(language, accounts.readyMade()),
        assets: ['signIn.css', 'signIn.js'],
      });
    });

    app.post<{ Body: SignInBody }>(
      '/sign-in',
      { schema: texts('account', 'password', 'sign', 'language') },
      async ({ body: { account: name, password, sign, language } }) => {
        const { accountMissing, passwordMissing, wrongPassword, wrongAddress, failed } = groupIn(pageLanguage(language), 'account');
        if (!name.trim()) return { error: accountMissing, field: 'account' };
        if (!password) return { error: passwordMissing, field: 'password' };
        const account = await accounts.check(name.trim(), password);
        if (account === 'busy') return { error: failed };
        if (!account) return { error: wrongPassword, field: 'password' };
        return result(account, sign, false) ?? { error: wrongAddress };
      },
    );

    app.post<{ Body: SignInBody & { nickname: string } }>(
      '/create',
      { schema: texts('nickname', 'account', 'password', 'sign', 'language') },
      async ({ body: { nickname, account, password, sign, language } }) => {
        const answers = groupIn(pageLanguage(language), 'account');
        const name = account.trim();
        const country = readSign(sign)?.country;
        if (!country) return { error: answers.wrongAddress };
        if (!isNickname(nickname) || hasRefusedWords(nickname)) return { error: answers.nicknameRefused, field: 'nickname' };
        if (!/^[\p{L}\p{M}\p{N}._@+-]{2,40}$/u.test(name)) return { error: answers.accountRefused, field: 'account' };
        if (password.length < 8) return { error: answers.passwordRefused, field: 'password' };
        const person = await context.record.createAccount({ name, nickname: nickname.trim(), password, country });
        return person ? result(person, sign, true) : { error: answers.accountTaken, field: 'account' };
      },
    );

    /** For clients that sign in without the page: a code that `client.login` takes once. */
    app.post<{ Body: Credentials }>(
      '/code',
      { schema: texts('account', 'password') },
      async ({ body: { account: name, password } }, reply) => {
        const account = await accounts.check(name, password);
        if (account === 'busy') return reply.code(503).send({ error: 'temporarily_unavailable' });
        if (!account) return reply.code(403).send({ error: 'access_denied' });
        return { authCode: sessions.issueCode(account.id) };
      },
    );

    app.get<{ Params: { id: string } }>('/portraits/:id.svg', ({ params: { id } }, reply) => {
      const account = accounts.get(id);
      if (!account) return reply.callNotFound();
      return reply
        .headers({
          'cache-control': 'no-cache',
          'content-security-policy': "default-src 'none'",
          // Clients draw it into their notices.
          'access-control-allow-origin': '*',
        })
        .type('image/svg+xml')
        .send(portrait(account));
    });

    app.get<{ Querystring: { lang?: string } }>('/centre', ({ query }, reply) =>
      sendPage(reply, documentPage('centre', query.lang)),
    );
    done();
  };
}
