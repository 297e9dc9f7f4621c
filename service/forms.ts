import type { FastifyInstance, FastifyRequest } from 'fastify';

const MOST_FIELDS = 100;
/** Bytes before a field's content. */
const LONGEST_HEAD = 4_000;

/** Reads forms with files, up to so many bytes, as `FormData`. */
export function acceptFileForms(app: FastifyInstance, bodyLimit: number): void {
  app.addContentTypeParser(
    'multipart/form-data',
    { parseAs: 'buffer', bodyLimit },
    async ({ headers }: FastifyRequest, body: Buffer) => {
      const form = new Response(new Uint8Array(body), { headers: { 'content-type': headers['content-type']! } });
      try {
        if (hasFewFields(body)) return await form.formData();
      } catch {
        // Its own text would say nothing to anybody.
      }
      throw Object.assign(new Error('The multipart form is broken'), { statusCode: 400 });
    },
  );
}

/** Whatever its size, a form with few fields is read at once; a million of them would keep everybody waiting for seconds. */
function hasFewFields(body: Buffer): boolean {
  const delimiter = body.subarray(0, body.indexOf('\r\n'));
  if (!delimiter.length) return false;
  let fields = 0;
  for (let at = 0; at !== -1; at = body.indexOf(delimiter, at + delimiter.length)) {
    const head = body.subarray(at, at + LONGEST_HEAD);
    const isEnd = head.length < LONGEST_HEAD;
    if (++fields > MOST_FIELDS || !(isEnd || head.includes('\r\n\r\n'))) return false;
  }
  return true;
}
