import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';
import { acceptForms } from '../forms';

/** Bytes. Anybody may send them. */
const LARGEST = 100_000;

/** Takes usage records, by whatever means a page has sent them. */
export const analyticsServer =
  ({ received }: ServiceContext): FastifyPluginCallback =>
  (app, _options, done) => {
    acceptForms(app);
    for (const path of ['/webv2', '/webv4']) {
      const keep = (form: URLSearchParams) => received.add('usage', { path, ...JSON.parse(form.get('data') ?? '{}') });
      app.post<{ Body: URLSearchParams }>(path, { bodyLimit: LARGEST }, ({ body }, reply) => {
        keep(body);
        return reply.code(204).send();
      });
      app.get(path, ({ url }, reply) => {
        keep(new URLSearchParams(url.slice(url.indexOf('?') + 1)));
        return reply.code(204).send();
      });
    }
    done();
  };
