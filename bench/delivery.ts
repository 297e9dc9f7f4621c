import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import type { ImsnsStore } from '@/im/renderer/store';
import { Clients } from './clients';
import { inPage, openMessaging } from './imsnsPage';
import { compare, median, type Print } from './report';

const ROUNDS = 200;

/** A text from one client's send until the other one's store has it, both on this machine. */
export async function run(print: Print): Promise<void> {
  await Clients.lend(async (clients) => {
    await clients.serve();
    const [lena, omar] = [await openMessaging(clients, 'lena'), await openMessaging(clients, 'omar')];
    const receiver = await inPage(lena, (store) => store.contactList.find(({ nickName }) => nickName === 'Omar Fields')!.frdUID);
    const times: number[] = [];
    // The first ones set up the chat on both sides.
    for (let round = -10; round < ROUNDS; round++) {
      await inPage(omar, listen, String(round));
      const sent = await inPage(lena, send, receiver, String(round));
      const there = await inPage(omar, arrival);
      if (round >= 0) times.push(there - sent);
    }
    print(
      compare({
        measure: "a text until it is in the other client's store",
        value: median(times),
        against: 'a bare WebSocket echo',
        baseline: await bareEcho(),
        unit: 'ms',
        aim: { more: 20 },
      }),
    );
  });
}

function send(store: ImsnsStore, id: string, text: string): number {
  const time = performance.timeOrigin + performance.now();
  void store.sendText({ chatType: 'chat', id }, text);
  return time;
}

/** In the receiver's page, between its two calls. */
declare let arrived: Promise<number>;

/** Ends once the page listens: the text may be there before the next call is. */
function listen(store: ImsnsStore, text: string): void {
  arrived = new Promise((resolve) => {
    const stop = store.$onAction(({ after }) => {
      after(() => {
        if (store.conversationListSpec[0]?.lastMessage !== text) return;
        stop();
        resolve(performance.timeOrigin + performance.now());
      });
    });
  });
}

const arrival = (): Promise<number> => arrived;

async function bareEcho(): Promise<number> {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  server.on('connection', (socket) => socket.on('message', (data) => socket.send(data)));
  await once(server, 'listening');
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  await once(socket, 'open');
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now();
    socket.send('text');
    await once(socket, 'message');
    times.push(performance.now() - start);
  }
  socket.terminate();
  server.close();
  return median(times);
}
