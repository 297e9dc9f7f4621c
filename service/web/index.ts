import type { FastifyPluginCallback } from 'fastify';
import { sendPage } from '../pages/page';
import { documentPage } from './documents';

const PAGES = {
  '/agreement/user': 'userAgreement',
  '/agreement/privacy': 'privacyStatement',
  '/feedback': 'feedback',
  '/introduction': 'introduction',
} as const;

/** The product's web site: the texts that the client links to. */
export const webServer: FastifyPluginCallback = (app, _options, done) => {
  for (const [path, name] of Object.entries(PAGES)) {
    app.get<{ Querystring: { language?: string } }>(path, ({ query }, reply) =>
      sendPage(reply, documentPage(name, query.language)),
    );
  }
  done();
};
