import { setImmediate as letOthersGo } from 'node:timers/promises';
import type { FastifyInstance, FastifyRequest } from 'fastify';

const MOST_FIELDS = 100;
/** Bytes before a field's content. */
const LONGEST_HEAD = 4_000;
/** What follows "content-disposition" in the head of a file. */
const FILE = /^: *form-data; name="[^"\r\n]*"; filename/i;

const refusal = () => Object.assign(new Error('The form is broken or too long'), { statusCode: 400 });

/** A form without files. */
export class Form extends URLSearchParams {
  /** `text`: the form as it has come, for signatures. */
  constructor(readonly text: string) {
    super(text);
  }
}

/** Reads forms without files as `Form`. */
export function acceptForms(app: FastifyInstance): void {
  app.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, async (_request: unknown, body: string) => {
    if (body.split('&', MOST_FIELDS + 1).length > MOST_FIELDS) throw refusal();
    return new Form(body);
  });
}

/** Reads forms with files, up to so many bytes, as `FormData`. Their texts have no more room than any other request. */
export function acceptFileForms(app: FastifyInstance, bodyLimit: number): void {
  const { bodyLimit: mostText = 0 } = app.initialConfig;
  /** After which the next one is read: a class may send its pictures at the same moment, and others have their turn in between. */
  let last = Promise.resolve();
  app.addContentTypeParser(
    'multipart/form-data',
    { parseAs: 'buffer', bodyLimit },
    async ({ headers }: FastifyRequest, body: Buffer<ArrayBuffer>) => {
      await (last = last.then(() => letOthersGo()));
      if (!isShort(body, mostText)) throw refusal();
      const form = new Response(body, { headers: { 'content-type': headers['content-type']! } });
      return form.formData().catch(() => Promise.reject(refusal()));
    },
  );
}

/** Of several such lines the last one would count, so that a text could pass for a file. */
function isFile(head: string): boolean {
  const [, disposition = '', another] = head.split(/content-disposition/i, 3);
  return another === undefined && FILE.test(disposition);
}

/** Whatever its size, a form with few fields and little text is read at once; any other would keep everybody waiting for seconds. */
function isShort(body: Buffer, mostText: number): boolean {
  const delimiter = body.subarray(0, body.indexOf('\r\n'));
  if (!delimiter.length) return false;
  let [fields, text] = [0, 0];
  for (let at = delimiter.length, next; (next = body.indexOf(delimiter, at)) !== -1; at = next + delimiter.length) {
    const head = body.toString('latin1', at, Math.min(next, at + LONGEST_HEAD)).split('\r\n\r\n', 2);
    if (!isFile(head[0]!)) text += next - at;
    if (head.length < 2 || ++fields > MOST_FIELDS || text > mostText) return false;
  }
  return true;
}
