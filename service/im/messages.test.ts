/*
 * Asks for far more conversations than hold messages and expects the one waiting message back
 * within the test runner's time limit.
 */
import { expect, test } from 'vitest';
import { SharedRecord } from '../record';
import { Messages } from './messages';
import { prepareTables } from './schema';

test('whoever was away finds what they have missed at once, in however many conversations', async () => {
  const { database } = await SharedRecord.open();
  prepareTables(database);
  const messages = new Messages(database);
  const common = { from: '1', deviceId: 'pc', chatType: 'groupchat', body: 'Hello' } as const;
  // Only message 0 goes to `choir`; the other 299 go to `left`, which isn't asked for below, so
  // they must not turn up or fill the page of 100.
  for (let index = 0; index < 300; index++) messages.add({ ...common, userIds: ['2'], id: String(index), to: index ? 'left' : 'choir' });
  const all = Array.from({ length: 60_000 }, (_, index) => ({ id: `group ${index}`, after: 0, upTo: Number.MAX_SAFE_INTEGER }));
  const conversations = [...all, { ...all[0]!, id: 'choir' }];
  const missed = messages.missed({ userId: '2', deviceId: 'phone', session: '' }, { conversations, from: 0 });
  expect(missed.messages.map(({ id }) => id)).toEqual(['0']);
  database.close();
});
