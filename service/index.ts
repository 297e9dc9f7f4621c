import type { AddressInfo, Socket } from 'node:net';
import fastify from 'fastify';
import { DEFAULT_PORT, PREFIX, serviceAddresses } from '@/common/serviceAddresses';
import { accountServer } from './account';
import { AccountControl } from './account/control';
import { analyticsServer } from './analytics';
import { classroomServer } from './classroom';
import { ClassroomControl } from './classroom/control';
import { deskMethods } from './classroom/desk';
import { publicPictures } from './classroom/publicPictures';
import { School } from './classroom/school';
import { clientApi } from './clientApi';
import { ClientApiControl } from './clientApi/control';
import { isOurHost } from './checks';
import type { ServiceContext } from './context';
import { conferenceServer } from './conference';
import { MeetingControl } from './conference/control';
import { controlServer, type Control } from './control';
import { Faults } from './control/faults';
import { imServer } from './im';
import { ChatControl } from './im/control';
import { liveServer } from './live';
import { LiveControl } from './live/control';
import { Lives } from './live/lives';
import { signInOperations } from './live/signIns';
import { logServer } from './logs';
import { mtsServer } from './mts';
import { FileControl } from './mts/control';
import { StoredFiles } from './mts/storedFiles';
import { pageAssets } from './pages/page';
import { ownersKey } from './ownersKey';
import { presence, type Patience } from './presence';
import { PROOF_KEY } from './proof';
import { Received, RECEIVED_KEY, receivedServer } from './received';
import { SharedRecord } from './record';
import type { Relay } from './relay';
import { snsServer } from './sns';
import { SnsControl } from './sns/control';
import { teamMethods } from './team/methods';
import { TeamSpace } from './team/teamSpace';
import { votingPages } from './team/votingPages';
import { Turns } from './turns';
import { toolletServer } from './toollets';
import { Releases, updateServer } from './updates';
import { webServer } from './web';

export interface ServiceOptions {
  /** 0 takes any free one. */
  port?: number;
  /** Where clients reach it if something lies between; without a slash at its end. */
  address?: string;
  /** Where the record is kept; in memory when left out. */
  dataDir?: string;
  /** Offers `control` over HTTP, below /control/. For tests. */
  control?: boolean;
  /** Carries pictures and sound of people who can't reach each other directly. */
  relay?: Relay;
  /** Ends the service by itself when no client needs it any more; without it the service stays. */
  endWhenAlone?: Patience;
}

export interface Service {
  /** Without a slash at its end; `serviceAddresses` makes the servers' addresses from it. */
  address: string;
  control: Control;
  /** Serves a connection that another process has accepted. */
  take(connection: Socket): void;
  close(): Promise<void>;
}

/** Bytes of a request, where nothing else is said: anybody may send it. */
const LARGEST_REQUEST = 200_000;
/** Requests of one connection that wait for the answers before them. Clients wait for these themselves. */
const MOST_WAITING = 100;

/** Starts every server that a client calls, on one port of the loopback address. */
export async function startService(options: ServiceOptions = {}): Promise<Service> {
  const { port = DEFAULT_PORT, dataDir, endWhenAlone, relay } = options;
  const record = await SharedRecord.open(dataDir);
  const proofKey = await ownersKey(PROOF_KEY, record, dataDir);
  const receivedKey = await ownersKey(RECEIVED_KEY, record, dataDir);
  const faults = new Faults();
  const received = new Received(record.database, dataDir);
  const releases = new Releases();
  const files = new StoredFiles(record.database, dataDir);
  const school = new School(record);
  const teamSpace = new TeamSpace(record);
  let address = '';
  const context: ServiceContext = {
    record,
    received,
    relay,
    turns: new Turns(),
    lineTurns: new Turns(),
    get addresses() {
      return serviceAddresses(options.address ?? address);
    },
  };
  const lives = new Lives(context, school, dataDir);
  const pictures = publicPictures(context);
  const control: Control = {
    fault: (fault) => faults.add(fault),
    clearFaults: () => faults.clear(),
    accounts: new AccountControl(record),
    classroom: new ClassroomControl(record, school),
    chats: new ChatControl(context, files),
    clientApi: new ClientApiControl(record),
    live: new LiveControl(record, lives, school),
    meetings: new MeetingControl(),
    mts: new FileControl(files),
    received,
    sns: new SnsControl(record),
    updates: releases,
  };

  // Else whoever comes at its end, and asks for the proof, gets an answer without one.
  const app = fastify({ logger: { level: 'error' }, bodyLimit: LARGEST_REQUEST, forceCloseConnections: true, return503OnClosing: false });
  let closing: Promise<void> | undefined;
  const close = () => (closing ??= app.close().then(() => record.close()));
  app.addHook('onRequest', (request, reply, done) => {
    if (isOurHost(request.headers.host)) done();
    else void reply.code(421).send('This service answers to this computer only.');
  });
  // Of requests that come one behind the other, each is looked at when its answer has the connection: of an answer that never gets it
  // nobody hears the end, and what it holds would stay in memory.
  const waiting = new WeakMap<Socket, number>();
  app.addHook('onRequest', ({ socket }, { raw }, done) => {
    if (raw.socket) return done();
    const ahead = waiting.get(socket) ?? 0;
    if (ahead === MOST_WAITING) return void socket.destroy();
    waiting.set(socket, ahead + 1);
    raw.once('socket', () => {
      waiting.set(socket, waiting.get(socket)! - 1);
      done();
    });
  });
  app.register(presence(proofKey, () => void close(), endWhenAlone));
  if (options.control) app.register(controlServer(control), { prefix: '/control' });
  app.register((servers, _options, done) => {
    servers.addHook('preHandler', faults.hook);
    servers.register(pageAssets);
    servers.register(accountServer(context), { prefix: PREFIX.account });
    servers.register(webServer(context), { prefix: PREFIX.web });
    servers.register(votingPages(context, teamSpace), { prefix: PREFIX.web });
    servers.register(logServer(context), { prefix: PREFIX.logservice });
    servers.register(analyticsServer(context), { prefix: PREFIX.metrivo });
    servers.register(updateServer(releases), { prefix: `${PREFIX.store}/Orvane_PC/release` });
    servers.register(receivedServer(received, receivedKey));
    servers.register(imServer(context), { prefix: PREFIX.im });
    servers.register(snsServer(context), { prefix: PREFIX.sns });
    servers.register(mtsServer(context, files, control.mts), { prefix: PREFIX.mts });
    servers.register(classroomServer(context, school, signInOperations(lives)), { prefix: PREFIX.classroom });
    servers.register(toolletServer, { prefix: PREFIX.classroom });
    servers.register(pictures.server, { prefix: PREFIX.classroom });
    servers.register(conferenceServer(context, control.meetings.options), { prefix: PREFIX.conference });
    servers.register(liveServer(context, school, lives), { prefix: PREFIX.live });
    // The classroom's host answers the client API too.
    const methods = { ...deskMethods(school), ...teamMethods(teamSpace), ...pictures.methods };
    for (const prefix of [PREFIX.store, PREFIX.classroom]) servers.register(clientApi(context, methods), { prefix });
    done();
  });

  try {
    await app.listen({ port, host: '127.0.0.1' });
  } catch (error) {
    await close();
    throw error;
  }
  address = `http://127.0.0.1:${(app.server.address() as AddressInfo).port}`;
  const take = (connection: Socket) => void (closing ? connection.destroy() : app.server.emit('connection', connection));
  return { address, control, take, close };
}
