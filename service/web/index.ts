import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';
import { sendPage } from '../pages/page';
import { documentPage } from './documents';
import { feedbackPage } from './feedback';

const PAGES = {
  '/agreement/user': 'userAgreement',
  '/agreement/privacy': 'privacyStatement',
  '/agreement/tutor': 'tutorAgreement',
  '/introduction': 'introduction',
} as const;

/** The product's web site: the texts that the client links to. */
export const webServer =
  (context: ServiceContext): FastifyPluginCallback =>
  (app, _options, done) => {
    for (const [path, name] of Object.entries(PAGES)) {
      app.get<{ Querystring: { language?: string } }>(path, ({ query }, reply) =>
        sendPage(reply, documentPage(name, query.language)),
      );
    }
    app.register(feedbackPage(context));
    done();
  };
