import fastify, { type FastifyInstance } from 'fastify';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { acceptFileForms, acceptForms } from './forms';

let app: FastifyInstance;
let address: string;
beforeAll(async () => {
  app = fastify({ bodyLimit: 2_000 });
  acceptForms(app);
  acceptFileForms(app, 1_000_000);
  app.post<{ Body: URLSearchParams | FormData }>('/', ({ body }) => [...body.keys()].length);
  address = await app.listen({ port: 0, host: '127.0.0.1' });
});
afterAll(() => app.close());

const fields = (count: number, length = 1) => Array.from({ length: count }, (_, at): [string, string] => [`${at}`, 'a'.repeat(length)]);
const plain = (count: number, length?: number) => new URLSearchParams(fields(count, length));
function withFile(count: number, length?: number): FormData {
  const form = new FormData();
  for (const [name, value] of fields(count, length)) form.append(name, value);
  form.append('file', new File([new Uint8Array(500_000)], '"large"; filename.png', { type: 'image/png' }));
  return form;
}
/** Says first that it is a file, and then that it is text. */
const disguised = () => {
  const lines = ['--x', 'content-disposition: form-data; name="a"; filename="a"', 'content-disposition: form-data; name="a"', '', 'a'.repeat(500_000), '--x--', ''];
  return new Blob([lines.join('\r\n')], { type: 'multipart/form-data; boundary=x' });
};

test.each([
  ['a hundred short fields', plain(100), 200],
  ['a field more', plain(101), 400],
  ['a long text', plain(1, 3_000), 413],
  ['a large file beside a few texts', withFile(10), 200],
  ['a large file beside a hundred texts', withFile(100), 400],
  ['a file beside texts that are long together', withFile(3, 900), 400],
  ['a text that calls itself a file', disguised(), 400],
])('%s', async (_title, body, status) => {
  expect((await fetch(address, { method: 'POST', body })).status).toBe(status);
});
