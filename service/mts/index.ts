import { createHash, randomUUID } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';
import type { FastifyPluginCallback, FastifyReply, FastifyRequest } from 'fastify';
import { MTS_CODE } from '@/im/common/transfers';
import type { ServiceContext } from '../context';
import { acceptFileForms } from '../forms';
import { holderOfMCode } from '../im';
import type { Holder } from '../record';
import { Refusal } from '../refusal';
import type { FileControl } from './control';
import type { StoredFile, StoredFiles } from './storedFiles';

/** Clients send files below 10 MB; an encrypted one and its form are a little larger. */
const LARGEST_UPLOAD = 11 * 1024 * 1024;

const COOKIE = 'MTSSESSION';

type Query = Partial<Record<string, string>>;
type Asked = FastifyRequest<{ Querystring: Query }>;

/** The media transfer server: keeps the files of chats for those who are in them. */
export function mtsServer(context: ServiceContext, files: StoredFiles, control: FileControl): FastifyPluginCallback {
  const { accounts, changes, groups, sessions } = context.record;
  /** Of this run only: clients sign in before each transfer. */
  const holders = new Map<string, Holder>();
  changes.on('sessionEnded', ({ session }) => {
    for (const [id, holder] of holders) if (holder.session === session) holders.delete(id);
  });

  const signedIn = ({ cookie = '' }: IncomingHttpHeaders) => holders.get(new RegExp(`${COOKIE}=([\\w-]+)`).exec(cookie)?.[1] ?? '');

  /** Who asks: the holder of the M-code, and of the cookie where one is needed. */
  function userOf({ headers, query }: Asked, mcode = '', needsCookie = true): string {
    const userId = holderOfMCode(context.record, mcode);
    const isSignedIn = !needsCookie || signedIn(headers)?.userId === userId;
    if (!userId || userId !== query.userid || !isSignedIn) throw new Refusal(MTS_CODE.NOT_SIGNED_IN);
    return userId;
  }

  function mayRead(userId: string, { senderId, receiverId, isGroup }: StoredFile): boolean {
    return userId === senderId || (isGroup ? groups.hadMember(receiverId, userId) : userId === receiverId);
  }

  /** A file that isn't there and one of other people look the same. */
  function fileFor(userId: string, id = ''): StoredFile {
    const file = files.get(id);
    if (!file || !mayRead(userId, file)) throw new Refusal(MTS_CODE.NOT_THERE);
    if (file.expired) throw new Refusal(MTS_CODE.EXPIRED);
    return file;
  }

  async function store(request: Asked, form: FormData): Promise<object> {
    const text = (name: string) => {
      const value = form.get(name);
      return typeof value === 'string' ? value : '';
    };
    const senderId = userOf(request, text('mcode'));
    const groupId = text('groupID');
    const to = receiver(senderId, groupId || text('uID'), Boolean(groupId));
    const file = form.get('file');
    if (!to || !file || typeof file === 'string') throw new Refusal(MTS_CODE.WRONG_PARAMETER);
    const content = new Uint8Array(await file.arrayBuffer());
    if (!content.length || createHash('sha256').update(content).digest('hex') !== text('signature')) {
      throw new Refusal(MTS_CODE.INVALID_FILE);
    }
    const isEncrypted = text('encryptFlag') === 'true';
    return addressOf(await files.add({ senderId, ...to, isEncrypted }, content));
  }

  /** Whom a file is for; nothing for a group that the sender isn't in, and for nobody. */
  function receiver(senderId: string, id: string, isGroup: boolean): Pick<StoredFile, 'receiverId' | 'isGroup'> | undefined {
    const isKnown = isGroup ? groups.hasMember(id, senderId) : accounts.get(id);
    return isKnown ? { receiverId: id, isGroup } : undefined;
  }

  const addressOf = (mid: string) => {
    const url = `${context.addresses.mtsServerUrl}/files/${mid}`;
    return { res: MTS_CODE.OK, mid, url, forwardUrl: url };
  };

  /** Gives a stored file to others. What comes out of a group is for `toGroupID`, also where that is a person. */
  async function passOn(request: Asked): Promise<object> {
    const { url, toUID, toGroupID, mcode } = Object(request.body) as Record<string, unknown>;
    const senderId = userOf(request, String(mcode), false);
    const { id, isEncrypted, size } = fileFor(senderId, String(url).split('/').at(-1));
    const to = receiver(senderId, String(toGroupID), true) ?? receiver(senderId, String(toUID ?? toGroupID), false);
    if (!to) throw new Refusal(MTS_CODE.WRONG_PARAMETER);
    return addressOf(await files.share(id, { senderId, ...to, isEncrypted, size }));
  }

  function review({ id, isGroup, isEncrypted }: StoredFile): number {
    if (!isGroup || isEncrypted) return MTS_CODE.OK;
    if (control.reviewed === 'refused') return MTS_CODE.REVIEW_REFUSED;
    const isPending = files.askedBefore(id) === 0 || control.reviewed === 'held';
    return isPending ? MTS_CODE.REVIEW_PENDING : MTS_CODE.OK;
  }

  /** Answers with what the work gives, or with the code that ended it. */
  async function answer(work: () => object | Promise<object>): Promise<object> {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { res: error.code };
    }
  }

  return (app, _options, done) => {
    acceptFileForms(app, LARGEST_UPLOAD);
    app.addHook('onClose', async () => files.close());

    app.post('/login', (request: Asked, reply: FastifyReply) => {
      const { access_token: token } = Object(request.body) as Record<string, unknown>;
      const holder = typeof token === 'string' ? sessions.tokenHolder(token) : undefined;
      if (!holder || holder.userId !== request.query.userid) return reply.send({ errcode: MTS_CODE.NOT_SIGNED_IN });
      const id = randomUUID();
      holders.set(id, holder);
      return reply.header('set-cookie', `${COOKIE}=${id}; Path=/; HttpOnly`).send({ errcode: MTS_CODE.OK });
    });

    /** Before the file is read. */
    const refuseStrangers = async ({ headers }: FastifyRequest, reply: FastifyReply) =>
      signedIn(headers) ? undefined : reply.send({ res: MTS_CODE.NOT_SIGNED_IN });
    app.post<{ Querystring: Query }>('/v2/upload', { onRequest: refuseStrangers }, (request: Asked) =>
      answer(() => {
        if (!(request.body instanceof FormData)) throw new Refusal(MTS_CODE.WRONG_PARAMETER);
        return store(request, request.body);
      }),
    );

    app.post('/transfer', (request: Asked) => answer(() => passOn(request)));

    // `op` "ps" asks for a smaller picture; this server has none.
    app.get<{ Params: { id: string }; Querystring: Query }>('/files/:id', async (request, reply) => {
      try {
        const { id, size } = fileFor(userOf(request, request.query.mcode), request.params.id);
        return await reply.type('application/octet-stream').header('content-length', size).send(files.read(id));
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return reply.header('x-him-errno', error.code).send();
      }
    });

    app.get('/queryFileStatus', (request: Asked) =>
      answer(() => {
        const { mcode, mid } = request.query;
        return { res: review(fileFor(userOf(request, mcode, false), mid)) };
      }),
    );
    done();
  };
}
