import { createHmac } from 'node:crypto';
import { expect, test } from 'vitest';
import { iceServersOf } from './relay';

test('everybody gets a password of their own for the relay, good for a day', () => {
  const relay = { urls: ['turn:relay.example'], secret: 's' };
  const [server] = iceServersOf(relay, '7');
  const [until, userId] = server!.username.split(':');
  expect([Math.round((Number(until) - Date.now() / 1000) / 3600), userId]).toEqual([24, '7']);
  expect(server).toMatchObject({ urls: relay.urls, credential: createHmac('sha1', 's').update(server!.username).digest('base64') });
  expect(iceServersOf(undefined, '7')).toEqual([]);
});
