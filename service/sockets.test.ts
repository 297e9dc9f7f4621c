import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import fastify, { type FastifyInstance } from 'fastify';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { answerRequests, serveSockets } from './sockets';
import { Turns } from './turns';

let app: FastifyInstance;
/** How often somebody has kept the service busy. */
let worked = 0;
/** Whether something is being done in the share of whoever asks. */
let isShared = false;
function share<Result>(work: () => Result): Result {
  isShared = true;
  try {
    return work();
  } finally {
    isShared = false;
  }
}
beforeEach(async () => {
  worked = 0;
  app = fastify({ forceCloseConnections: true });
  const turns = new Turns();
  serveSockets(app, '/line', 1_000_000, (socket, { url: person, known }) => {
    socket.on('message', (data) => {
      if (String(data) === 'throw') throw new Error('Nobody has thought of this');
      if (String(data).startsWith('[1,"login"')) known();
    });
    answerRequests(socket, {
      answer(name, request) {
        const isFound = isShared;
        for (const end = performance.now() + 10; name === 'work' && performance.now() < end; );
        if (name === 'work') worked++;
        return { name, ...request, toJSON: () => ({ name, ...request, ...(name === 'share' && { isFound, isWritten: isShared }) }) };
      },
      pause: () => turns.pauseOf(person),
      share: (work) => turns.use(person, () => share(work)),
    });
  });
  await app.listen({ port: 0, host: '127.0.0.1' });
});
afterEach(() => app.close());

async function open(person = '') {
  const socket = new WebSocket(`ws://127.0.0.1:${(app.server.address() as AddressInfo).port}/line?${person}`);
  await once(socket, 'open');
  const ask = async (...frame: unknown[]) => {
    socket.send(JSON.stringify(frame));
    return JSON.parse(String((await once(socket, 'message'))[0])) as unknown;
  };
  return { socket, ask };
}

test('what throws ends its own connection', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const [liar, other] = [await open(), await open()];
  liar.socket.send('throw');
  await once(liar.socket, 'close');
  expect(await other.ask(1, 'here')).toEqual([1, { name: 'here' }]);
});

test('strangers say little, and who is known says much', async () => {
  const [stranger, friend] = [await open(), await open()];
  const text = 'a'.repeat(100_000);
  await friend.ask(1, 'login');
  expect(await friend.ask(2, 'say', { text })).toEqual([2, { name: 'say', text }]);
  stranger.socket.send(JSON.stringify([1, 'login', { text }]));
  await once(stranger.socket, 'close');
});

test('whoever asks has an answer found and written in their own share', async () => {
  const { ask } = await open();
  expect(await ask(1, 'share')).toEqual([1, { name: 'share', isFound: true, isWritten: true }]);
});

test.each(['ben', 'ann'])('%s is answered in between, however much Ann asks at once over another connection', async (person) => {
  const [busy, other] = [await open('ann'), await open(person)];
  for (let id = 1; id <= 100; id++) busy.socket.send(JSON.stringify([id, 'work']));
  await once(busy.socket, 'message');
  for (let id = 1; id <= 10; id++) await other.ask(id, 'work');
  expect(worked).toBeLessThan(100);
});
