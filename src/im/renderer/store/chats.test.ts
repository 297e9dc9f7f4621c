import { expect, test } from 'vitest';
import { watchEffect } from 'vue';
import type { PageRow } from '../../common/database';
import type { ConversationRecord } from '../records';
import { conversationList } from './conversations';
import { MessageWindow, type ChatMessage } from './messageWindow';

const row = (_id: number, seq: number) => ({ _id, seq: String(seq), msg_id: `m${_id}`, send_msg_status: 1 }) as PageRow;

/** The database's answer to `queryMessagesBefore`, given only when the test lets it. */
function history(rows: PageRow[]) {
  const answers: (() => void)[] = [];
  return {
    rows,
    answers,
    queryMessagesBefore(_id: unknown, size: number, oldest?: Pick<PageRow, 'seq' | '_id'>) {
      const before = ({ seq, _id }: PageRow) =>
        !oldest || Number(seq) < Number(oldest.seq) || (seq === oldest.seq && _id < oldest._id);
      const page = rows.filter(before).sort((a, b) => Number(b.seq) - Number(a.seq) || b._id - a._id).slice(0, size);
      return new Promise<PageRow[]>((resolve) => answers.push(() => resolve(page.map((each) => ({ ...each })))));
    },
  };
}

const ids = (window: MessageWindow) => window.messages.value.map(({ msg_id }) => msg_id);

test('45 messages page as 20, 20 and 5, whatever comes and goes meanwhile', async () => {
  // Failed texts and tips share the number of another message.
  const rows = Array.from({ length: 45 }, (_, at) => row(at + 1, Math.ceil((at + 1) / 3)));
  const all = rows.map(({ msg_id }) => msg_id);
  const database = history(rows);
  const window = new MessageWindow('chat', '1', database);
  for (const [count, hasMore] of [[20, true], [40, true], [45, false]] as const) {
    const reading = window.readOlder();
    expect(window.readOlder()).toBe(reading);
    database.answers.pop()!();
    await reading;
    expect(ids(window).filter((id) => all.includes(id))).toEqual(all.slice(-count));
    expect(window.hasMore.value).toBe(hasMore);
    const late = row(100 + count, 50 + count);
    rows.push(late);
    window.add(late);
  }
  expect(ids(window).slice(-3)).toEqual(['m120', 'm140', 'm145']);
});

test('a chat that has grown long gives up its older messages, and reads them again', async () => {
  const rows = Array.from({ length: 45 }, (_, at) => row(at + 1, Math.ceil((at + 1) / 3)));
  const all = rows.map(({ msg_id }) => msg_id);
  const database = history(rows);
  const window = new MessageWindow('chat', '1', database);
  window.add(...rows);
  window.forgetOlder(10);
  expect([ids(window), window.hasMore.value]).toEqual([all.slice(-10), true]);
  while (window.hasMore.value) {
    const reading = window.readOlder();
    database.answers.pop()!();
    await reading;
  }
  expect(ids(window)).toEqual(all);
});

test('what happens while a page is read holds', async () => {
  const database = history([row(1, 1), row(2, 2), row(3, 3)]);
  const window = new MessageWindow('chat', '1', database);
  const reading = window.readOlder();
  window.add({ ...row(3, 3), send_msg_status: 2 } as ChatMessage, row(4, 4));
  window.change('m2', () => ({ send_msg_status: 2, seq: '9' }));
  window.remove('m1');
  database.answers[0]!();
  await reading;
  expect(window.messages.value.map(({ msg_id, send_msg_status }) => [msg_id, send_msg_status])).toEqual([
    ['m3', 2], ['m4', 1], ['m2', 2],
  ]);
});

test('a conversation that changes is drawn alone, and moves to where its date belongs', () => {
  const totals: number[] = [];
  const list = conversationList((total) => totals.push(total));
  const record = (userId: string, lastMessageDate: number, msgUnreadNum = 0): ConversationRecord => ({
    userId, chatType: 1, lastMessageDate, msgUnreadNum,
  });
  const order = () => list.conversationListSpec.value.map(({ userId }) => userId).join('');
  list.updateConversations([record('a', 1), record('b', 3, 2), record('c', 2)]);
  expect(order()).toBe('bca');

  const drawn: string[] = [];
  // As the rows do, each with its own record.
  const stops = list.conversationListSpec.value.map((each) =>
    watchEffect(() => void drawn.push(each.userId + each.lastMessage), { flush: 'sync' }),
  );
  let lists = 0;
  stops.push(watchEffect(() => void (list.conversationListSpec.value && lists++), { flush: 'sync' }));
  drawn.length = lists = 0;
  list.updateConversations([{ userId: 'b', lastMessage: '!', lastMessageDate: 4, msgUnreadNum: 3 }]);
  expect([drawn, lists]).toEqual([['b!'], 0]);
  // With the same date the one that changed last comes first.
  list.updateConversations([{ userId: 'a', lastMessageDate: 4 }]);
  expect(order()).toBe('abc');
  list.removeConversation('b');
  expect(order()).toBe('ac');
  expect(totals).toEqual([2, 3, 0]);
  for (const stop of stops) stop();
});
