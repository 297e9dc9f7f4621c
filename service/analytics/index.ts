import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';

/** Bytes. Anybody may send them. */
const LARGEST = 100_000;

/** Takes usage records, by whatever means a page has sent them. */
export const analyticsServer =
  ({ received }: ServiceContext): FastifyPluginCallback =>
  (app, _options, done) => {
    app.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, async (_request: unknown, body: string) => body);
    for (const path of ['/webv2', '/webv4']) {
      const keep = (form: string) => received.add('usage', { path, ...JSON.parse(new URLSearchParams(form).get('data') ?? '{}') });
      app.post<{ Body: string }>(path, { bodyLimit: LARGEST }, ({ body }, reply) => {
        keep(body);
        return reply.code(204).send();
      });
      app.get(path, ({ url }, reply) => {
        keep(url.slice(url.indexOf('?') + 1));
        return reply.code(204).send();
      });
    }
    done();
  };
