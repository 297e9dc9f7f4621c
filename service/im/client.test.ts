import { expect, test } from 'vitest';
import type { WebSocket } from 'ws';
import type { Envelope, Login } from '@/platform/im/common/protocol';
import { Client } from './client';

test('news that are there are answered at once, so that they count before the next request; others when they come', async () => {
  let messages: Envelope[] = [{ seq: 5 } as Envelope];
  const source = { next: () => messages, latest: () => 5, fetched: () => 0, setFetched: () => undefined };
  const client = new Client({} as WebSocket, '', { uid: '1', deviceId: 'pc' } as Login, source);
  expect(client.next()).toEqual({ messages, after: 5 });
  messages = [];
  const news = client.next(5);
  messages = [{ seq: 6, body: 'News' } as Envelope];
  expect(client.wake()).toBe('News'.length);
  expect(await news).toEqual({ messages, after: 6 });
});
