import { mkdtemp, rm } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import fastify from 'fastify';
import { createPinia, setActivePinia } from 'pinia';
import { createMemoryHistory, createRouter } from 'vue-router';
import { clientApiWorld } from '@/common/login/testing';
import { PREFIX, serviceAddresses } from '@/common/serviceAddresses';
import { readDeviceWith } from '@/framework/common/device';
import { eventBus } from '@/framework/common/events';
import { connectHttp } from '@/framework/common/http';
import { asList, type Remote } from '@/framework/common/service';
import { send } from '@/framework/main/http/send';
import { i18n } from '@/langs';
import type { TextTable } from '@/langs/catalogue';
import { KeyStore } from '@/platform/keystore/main/keyStore';
import { useRootStore } from '@/renderer/store/root';
import { imServer } from '../../service/im';
import { Received } from '../../service/received';
import { SharedRecord, type Account } from '../../service/record';
import { snsServer } from '../../service/sns';
import { Turns } from '../../service/turns';
import type { MessageDatabase } from './common/database';
import { registerMessageDatabase } from './main/database';
import { sourceThread } from './main/database/sourceThread';
import { messageDatabase } from './renderer/database';
import type { Session } from './renderer/session';
import { createSocialNetwork } from './renderer/people';
import { useImsnsStore } from './renderer/store';

type Body = Record<string, unknown>;

const ORDINARY = { passwordHash: '', country: 'DE' };

let startThread: ReturnType<typeof sourceThread> | undefined;
let hasTexts = false;

/** The social-network side of a window with its store and message database, before the local service's own server for it. */
export async function socialWorld() {
  setActivePinia(createPinia());
  eventBus.removeAllListeners();
  readDeviceWith(async () => ({ uuid: 'device', model: '' }));
  const { account } = clientApiWorld();
  connectHttp({ send });
  if (!hasTexts)
    await i18n.addCatalogue('IM_MODULE.', import.meta.glob<TextTable>('./langs/*.json', { import: 'default' }));
  hasTexts = true;
  await i18n.setLocale('en_US');

  const record = await SharedRecord.open();
  const server = fastify({ forceCloseConnections: true });
  const requests: { operation: string; body: Body }[] = [];
  /** Runs before the server answers; an error or a record takes the answer's place. */
  const hooks: {
    before?: (operation: string, body: Body) => unknown;
    /** Runs before a call to the message database. */
    beforeCall?: (name: keyof MessageDatabase) => unknown;
  } = {};
  server.addHook('preHandler', async (request, reply) => {
    const operation = /client\/([^?]*)/.exec(request.url)?.[1] ?? request.url;
    const body = request.body as Body;
    requests.push({ operation, body });
    const answer = await hooks.before?.(operation, body);
    if (answer instanceof Object) return reply.send(answer);
  });
  server.get('/sns/picture', () => Buffer.from('picture'));
  const context = { record, received: new Received(record.database), turns: new Turns(), lineTurns: new Turns(), addresses: serviceAddresses() };
  await server.register(snsServer(context), { prefix: PREFIX.sns });
  await server.register(imServer(context), { prefix: PREFIX.im });
  await server.listen({ port: 0, host: '127.0.0.1' });
  const address = `http://127.0.0.1:${(server.server.address() as AddressInfo).port}`;
  context.addresses = serviceAddresses(address);

  const folder = await mkdtemp(join(tmpdir(), 'social-'));
  let service!: MessageDatabase;
  const thread = await (startThread ??= sourceThread());
  const endDatabase = registerMessageDatabase(
    { registerService: (_, given) => void (service = given as unknown as MessageDatabase) },
    {
      folder,
      keyStore: new KeyStore(),
      keyServiceAccess: () => ({
        appId: '',
        accessToken: '',
        serCountry: 'DE',
        baseUrl: '',
        reporterInstance: { report: () => undefined },
      }),
      ownSite: () => ({}),
      startThread: thread,
    },
  );
  const remote = new Proxy({} as Remote<MessageDatabase>, {
    get:
      (_, name: keyof MessageDatabase) =>
      async (...args: unknown[]) => {
        await hooks.beforeCall?.(name);
        return asList(await (service[name] as (...given: unknown[]) => unknown)(...args));
      },
  });

  const root = useRootStore();
  const store = useImsnsStore();
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', name: 'imsNoMessage', component: {} },
      { path: '/chat/:chatType/:id', name: 'imChatView', component: {} },
    ],
  });
  const database = messageDatabase(remote, () => root.userInfo.userId);
  const told: string[] = [];
  const access = { accessToken: () => account.getAT().accessToken, baseOf: () => context.addresses.snsGroupUrl };
  const social = createSocialNetwork({ store, root, database, router, mesBox: (text) => void told.push(text) }, access);

  /** Ends the person's sessions, and with them those of the social network, and opens a new one. */
  function renewSession({ id }: Account): void {
    record.sessions.endAll(id);
    const accessToken = record.sessions.issueToken(record.sessions.holder(record.sessions.open(id))!);
    account.setAccountInfo({ accessToken, userInfo: { userId: id } });
  }

  /** `parts`: what the session sends messages and files with, where something does. */
  async function signIn(person: Account, parts: Partial<Session> = {}): Promise<void> {
    renewSession(person);
    root.updateUserInfo({
      userId: person.id,
      nickName: person.nickname,
      countryCode: person.country,
      siteId: person.site,
    });
    await database.init(person.id);
    await store.begin({
      userId: person.id,
      database,
      im: {} as Session['im'],
      social,
      over: new AbortController().signal,
      files: {} as Session['files'],
      transfers: {} as Session['transfers'],
      getMCode: async () => '',
      ...parts,
    });
  }

  /** Somebody else asks the server. */
  async function askAs({ id }: Account, operation: string, body: object): Promise<void> {
    const accessToken = record.sessions.issueToken(record.sessions.holder(record.sessions.open(id))!);
    const headers = { 'content-type': 'application/json', 'x-accesstoken': accessToken };
    const content = JSON.stringify({ userID: id, ...body });
    await fetch(context.addresses.snsGroupUrl + operation, { method: 'POST', headers, body: content });
  }

  const add = (name: string, country = 'DE') => record.accounts.add({ ...ORDINARY, name, nickname: name, country })!;
  const me = add('me');
  await signIn(me);

  return {
    social,
    store,
    root,
    router,
    database,
    /** The database as a page reaches it. */
    remote,
    record,
    hooks,
    me,
    add,
    signIn,
    renewSession,
    askAs,
    /** What the person was told in passing. */
    told,
    account,
    addresses: context.addresses,
    /** The bodies of an operation's requests since the last `forget`. */
    asked: (operation: string) => requests.filter((request) => request.operation === operation).map(({ body }) => body),
    forget: () => void (requests.length = 0),
    async close() {
      social.logout();
      await server.close();
      record.close();
      await endDatabase();
      // What was under way may still write.
      await rm(folder, { recursive: true, maxRetries: 10, retryDelay: 100 });
    },
  };
}
