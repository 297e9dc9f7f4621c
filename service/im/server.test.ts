import { EventEmitter } from 'node:events';
import { setImmediate as letOthersGo } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import type { ServiceContext } from '../context';
import { SharedRecord } from '../record';
import type { Caller } from '../sockets';
import { MessageServer } from './server';

const READERS = 40;

test('a long text goes to one reader after the other, also when short ones follow it', async () => {
  const record = await SharedRecord.open();
  const lineTurns = { pauseOf: () => 0, use: (_person: string, work: () => unknown) => work() };
  const server = new MessageServer({ record, lineTurns } as unknown as ServiceContext);
  const { id: uid } = record.accounts.find('omar')!;
  const token = record.sessions.issueToken(record.sessions.holder(record.sessions.open(uid))!);
  let served = 0;
  for (let device = 0; device < READERS; device++) {
    const send = (answer: string) => void (served += Number(answer.includes('long')));
    const socket = Object.assign(new EventEmitter(), { OPEN: 1, readyState: 1, bufferedAmount: 0, send, resume: () => undefined });
    server.serve(socket as unknown as WebSocket, { known: () => undefined } as Caller);
    const names = Object.fromEntries(['module', 'login', 'deviceId', 'category', 'subCategory'].map((name) => [name, `${device}`]));
    socket.emit('message', JSON.stringify([1, 'login', { uid, token, ...names }]));
    socket.emit('message', JSON.stringify([2, 'next', {}]));
  }
  for (const body of ['long '.repeat(100_000), 'a', 'b', 'c']) {
    server.deliver({ id: body, from: '', deviceId: '', chatType: 'chat', to: uid, body, userIds: [uid] });
  }
  await letOthersGo();
  expect(served).toBeLessThan(READERS / 2);
  await vi.waitFor(() => expect(served).toBe(READERS));
  record.close();
});
