import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';
import { sendPage } from '../pages/page';
import { backgrounds } from './backgrounds';
import { documentPage } from './documents';
import { feedbackPage } from './feedback';
import cameraOff from './pictures/muteVideo_132.png?inline';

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
    const picture = Buffer.from(cameraOff.split(',')[1]!, 'base64');
    // Tutors' pages put it into their streams.
    app.get('/static/img/muteVideo_132.png', (_request, reply) =>
      reply.header('access-control-allow-origin', '*').type('image/png').send(picture),
    );
    app.register(backgrounds(context));
    app.register(feedbackPage(context));
    done();
  };
