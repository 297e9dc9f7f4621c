import { createHash, createHmac, randomBytes, randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { FastifyPluginCallback, FastifyRequest } from 'fastify';
import { PREFIX } from '@/common/serviceAddresses';
import type { ServiceContext } from '../context';
import { acceptForms, Form } from '../forms';

const APP_ID = 'appID=1076';
/** Bytes. */
const LARGEST = 160 * 1024 * 1024;

const OK = { resCode: 0, reason: 'OK' };
const REFUSED = { resCode: 401, reason: 'signature invalid' };

interface Announced {
  /** The access token that came with it. */
  token: string;
  sha256: string;
  fields: { fileName: string; deviceId: string };
  isHere?: true;
}

/** Whether the request is signed with the key. */
function isSigned({ url, headers, body }: FastifyRequest, key: string): boolean {
  if (!(body instanceof Form)) return false;
  const path = url.slice(PREFIX.logservice.length).split('?')[0];
  const signature = createHmac('sha256', key).update(['POST', path, APP_ID, body.text, APP_ID].join('&')).digest('base64');
  return headers.authorization === `HMAC-SHA256 ${APP_ID}, signature="${signature}"`;
}

/** Writes an archive down as it comes. Gives its hash; nothing for one that is too large or breaks off. */
async function write(archive: Readable, path: string): Promise<string | undefined> {
  const digest = createHash('sha256');
  let size = 0;
  const measure = async function* (parts: AsyncIterable<Buffer>) {
    for await (const part of parts) {
      size += part.length;
      if (size > LARGEST) throw new Error('The archive is too large');
      digest.update(part);
      yield part;
    }
  };
  const isWritten = await pipeline(archive, measure, createWriteStream(path)).then(() => true, () => false);
  return isWritten ? digest.digest('hex') : undefined;
}

/** Takes log archives: a client gets a token, announces its archive, sends it, and says that it has done so. */
export const logServer =
  (context: ServiceContext): FastifyPluginCallback =>
  (app, _options, done) => {
    const tokens = new Set<string>();
    const announced = new Map<string, Announced>();
    app.removeAllContentTypeParsers();
    acceptForms(app);
    app.addHook('onClose', async () => context.received.close());

    app.post('/v2/getServerDomain', (request, reply) => {
      if (!isSigned(request, context.record.secret('logservice'))) return reply.code(401).send(REFUSED);
      const accessToken = randomBytes(32).toString('base64url');
      tokens.add(accessToken);
      return reply.send({ ...OK, accessToken });
    });

    app.post<{ Body?: Form }>('/v2/getUploadInfo', (request, reply) => {
      const { body: form } = request;
      const token = form?.get('encryptKey') ?? '';
      if (!form || !tokens.has(token) || !isSigned(request, token)) return reply.code(401).send(REFUSED);
      const [{ fileSha256 }] = JSON.parse(form.get('fileHashList')!) as [{ fileSha256: string }];
      const flag = randomUUID();
      const fields = { fileName: form.get('fileName')!, deviceId: form.get('shaSN')! };
      announced.set(flag, { token, sha256: fileSha256, fields });
      const upload = {
        uploadUrl: `${context.addresses.logserviceRoot}/files/${flag}`,
        method: 'PUT',
        headers: { 'content-type': 'application/zip' },
      };
      return reply.send({ ...OK, uploadInfoList: [upload], fileUniqueFlag: flag, currentTime: String(Date.now()) });
    });

    app.register((files, _none, registered) => {
      // Whatever it is called, an archive is read from the request itself.
      files.removeAllContentTypeParsers();
      files.addContentTypeParser('*', async () => undefined);
      files.put<{ Params: { flag: string } }>(
        '/files/:flag',
        { onRequest: ({ params: { flag } }, reply, next) => (announced.has(flag) ? next() : void reply.code(404).send()) },
        async ({ params: { flag }, raw }, reply) => {
          const file = announced.get(flag)!;
          const name = randomUUID();
          const path = context.received.pathOf(name);
          if ((await write(raw, path)) !== file.sha256) {
            await rm(path, { force: true });
            return reply.code(400).send();
          }
          context.received.add('log', file.fields, name);
          file.isHere = true;
          return reply.code(204).send();
        },
      );
      registered();
    });

    app.post<{ Body?: Form }>('/v2/notifyUploadSucc', (request, reply) => {
      const flag = request.body?.get('fileUniqueFlag') ?? '';
      const file = announced.get(flag);
      if (!file?.isHere || !isSigned(request, file.token)) return reply.code(401).send(REFUSED);
      announced.delete(flag);
      tokens.delete(file.token);
      return reply.send(OK);
    });
    done();
  };
