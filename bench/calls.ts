import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { server } from '@/framework/main';
import { ECHO } from './messages';
import { Pages } from './pages';
import { compare, type Print } from './report';

/** Calls of a service, against a bare WebSocket that sends back what it gets, in the same page and controller. */
export async function run(print: Print): Promise<void> {
  const bare = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  bare.on('connection', (socket) => socket.on('message', (data) => socket.send(data, { binary: false })));
  await once(bare, 'listening');
  const address = `ws://127.0.0.1:${(bare.address() as AddressInfo).port}`;
  server.registerService(ECHO, { echo: (text: string) => text });

  const pages = await Pages.start({ sources: [address] });
  const times = await pages.run('calls', { address });
  await pages.close();
  bare.close();

  const against = 'a bare WebSocket echo of the same size';
  const aim = { times: 1.5 };
  const one = { value: times.call!, baseline: times.bareCall!, unit: 'ms' };
  print(compare({ measure: 'one service call, awaited', ...one, against, aim }));
  const many = { value: times.flight!, baseline: times.bareFlight!, unit: 'ms' };
  print(compare({ measure: '5,000 calls in flight', ...many, against, aim }));
}
