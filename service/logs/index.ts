import { createHash, createHmac, randomBytes, randomUUID } from 'node:crypto';
import type { FastifyPluginCallback, FastifyRequest } from 'fastify';
import { PREFIX } from '@/common/serviceAddresses';
import type { ServiceContext } from '../context';

const APP_ID = 'appID=1076';
const LARGEST = 160 * 1024 * 1024;

const OK = { resCode: 0, reason: 'OK' };
const REFUSED = { resCode: 401, reason: 'signature invalid' };

interface Announced {
  /** The access token that came with it. */
  token: string;
  sha256: string;
  fields: { fileName: string; deviceId: string };
  content?: Buffer;
}

/** Whether the request is signed with the key. */
function isSigned({ url, headers, body }: FastifyRequest, key: string): boolean {
  const path = url.slice(PREFIX.logservice.length).split('?')[0];
  const signature = createHmac('sha256', key).update(['POST', path, APP_ID, body, APP_ID].join('&')).digest('base64');
  return headers.authorization === `HMAC-SHA256 ${APP_ID}, signature="${signature}"`;
}

/** Takes log archives: a client gets a token, announces its archive, sends it, and says that it has done so. */
export const logServer =
  (context: ServiceContext): FastifyPluginCallback =>
  (app, _options, done) => {
    const tokens = new Set<string>();
    const announced = new Map<string, Announced>();
    app.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, async (_request: unknown, body: string) => body);
    app.addContentTypeParser('*', { parseAs: 'buffer' }, async (_request: unknown, body: Buffer) => body);

    app.post('/v2/getServerDomain', (request, reply) => {
      if (!isSigned(request, context.record.secret('logservice'))) return reply.code(401).send(REFUSED);
      const accessToken = randomBytes(32).toString('base64url');
      tokens.add(accessToken);
      return reply.send({ ...OK, accessToken });
    });

    app.post<{ Body: string }>('/v2/getUploadInfo', (request, reply) => {
      const form = new URLSearchParams(request.body);
      const token = form.get('encryptKey') ?? '';
      if (!tokens.has(token) || !isSigned(request, token)) return reply.code(401).send(REFUSED);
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

    app.put<{ Params: { flag: string }; Body: Buffer }>(
      '/files/:flag',
      {
        bodyLimit: LARGEST,
        onRequest: ({ params: { flag } }, reply, next) => (announced.has(flag) ? next() : void reply.code(404).send()),
      },
      ({ params: { flag }, body }, reply) => {
        const file = announced.get(flag);
        if (createHash('sha256').update(body).digest('hex') !== file?.sha256) return reply.code(400).send();
        file.content = body;
        return reply.code(204).send();
      },
    );

    app.post<{ Body: string }>('/v2/notifyUploadSucc', (request, reply) => {
      const flag = new URLSearchParams(request.body).get('fileUniqueFlag') ?? '';
      const file = announced.get(flag);
      if (!file?.content || !isSigned(request, file.token)) return reply.code(401).send(REFUSED);
      context.received.add('log', file.fields, file.content);
      announced.delete(flag);
      tokens.delete(file.token);
      return reply.send(OK);
    });
    done();
  };
