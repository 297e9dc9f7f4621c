import { randomUUID } from 'node:crypto';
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

const PATH = '/pictures';

/** Pictures that everybody can get who knows their address. It can't be guessed. */
export function publicPictures({ record: { database } }: ServiceContext): { methods: Record<string, Method>; server: FastifyPluginCallback } {
  applySchema(database, SCHEMA);
  const find = database.prepare<[string], { type: string; content: Buffer }>(
    'SELECT type, content FROM public_picture WHERE name = ?',
  );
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
        const picture = find.get(name);
        if (!picture) return reply.code(404).send();
        return reply.type(picture.type).header('x-content-type-options', 'nosniff').send(picture.content);
      });
      done();
    },
  };
}
