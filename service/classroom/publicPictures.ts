import { randomUUID } from 'node:crypto';
import { Readable } from 'node:stream';
import { setImmediate as letOthersGo } from 'node:timers/promises';
import type { FastifyPluginCallback } from 'fastify';
import { pictureType } from '@/common/pictureType';
import { wrongRequest, type Method } from '../clientApi/call';
import type { ServiceContext } from '../context';
import { applySchema } from '../record/schema';

const SCHEMA = `CREATE TABLE IF NOT EXISTS public_picture (
  name TEXT PRIMARY KEY,
  type TEXT NOT NULL,
  content BLOB NOT NULL
) WITHOUT ROWID`;

/** Bytes. */
const LARGEST = 10 * 1024 * 1024;
/** Milliseconds after which somebody who takes nothing of a picture isn't sent the rest. */
const PATIENCE = 60_000;
/** Bytes that are written at once. */
const PIECE = 64 * 1024;

const PATH = '/pictures';

async function* piecesOf(content: Buffer) {
  for (let at = 0; at < content.length; at += PIECE) {
    yield content.subarray(at, at + PIECE);
    await letOthersGo();
  }
}

/** Pictures that everybody can get who knows their address. It can't be guessed. */
export function publicPictures({ record: { database } }: ServiceContext): { methods: Record<string, Method>; server: FastifyPluginCallback } {
  applySchema(database, SCHEMA);
  const find = database.prepare<[string], { type: string; content: Buffer; readers: number }>(
    'SELECT type, content, 0 AS readers FROM public_picture WHERE name = ?',
  );
  /** Only those that are on their way: all who fetch one get the same bytes. What a name stands for never changes. */
  const sent = new Map<string, NonNullable<ReturnType<typeof find.get>>>();
  return {
    methods: {
      async 'client.publicFileUpload'(call) {
        call.account();
        const file = call.file('file');
        if (!file?.size || file.size > LARGEST) throw wrongRequest('file is missing or too large');
        const content = Buffer.from(await file.arrayBuffer());
        const type = pictureType(content);
        if (!type) throw wrongRequest('file is no picture');
        const name = randomUUID();
        database.prepare('INSERT INTO public_picture (name, type, content) VALUES (?, ?, ?)').run(name, type, content);
        return { downloadUrl: `${call.context.addresses.DES}${PATH}/${name}` };
      },
    },
    server(app, _options, done) {
      app.get<{ Params: { name: string } }>(`${PATH}/:name`, ({ params: { name } }, reply) => {
        const picture = sent.get(name) ?? find.get(name);
        if (!picture) return reply.code(404).send();
        sent.set(name, picture);
        picture.readers++;
        reply.raw.setTimeout(PATIENCE, () => reply.raw.destroy()).once('close', () => {
          if (!--picture.readers) sent.delete(name);
        });
        const headers = { 'x-content-type-options': 'nosniff', 'content-length': picture.content.length };
        return reply.type(picture.type).headers(headers).send(Readable.from(piecesOf(picture.content)));
      });
      done();
    },
  };
}
