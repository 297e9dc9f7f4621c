import type { FastifyInstance, FastifyRequest } from 'fastify';

/** Reads forms with files, up to so many bytes, as `FormData`. */
export function acceptFileForms(app: FastifyInstance, bodyLimit: number): void {
  app.addContentTypeParser(
    'multipart/form-data',
    { parseAs: 'buffer', bodyLimit },
    async ({ headers }: FastifyRequest, body: Buffer) =>
      new Response(new Uint8Array(body), { headers: { 'content-type': headers['content-type']! } })
        .formData()
        .catch(() => {
          throw Object.assign(new Error('The multipart form is broken'), { statusCode: 400 });
        }),
  );
}
