import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { SharedRecord } from '../service/record';
import { enter } from '../test/support/signIn';
import { Clients } from './clients';
import { addFriends } from './friends';
import { heapOf } from './imsnsPage';
import { openBare, openMessages } from './messageFile';
import { median, type Print } from './report';
import { longestTask } from './tasks';

const CONVERSATIONS = 10_000;
const MESSAGES = 1_000_000;
/** In the first conversation; the others share the rest. */
const LONGEST = 10_000;
/** `tags` of a group that belongs to a team: such ones are always among the user's groups. */
const TEAM = 5;
const FRIENDS = 5000;
const GROUPS = 500;

/** Milliseconds in which friends and groups come in step. */
const SETTLING = 20_000;
const OPENINGS = 200;
const SCROLLED_BACK = 2000;

/** Text chats of a person with years of history, as the window draws them. */
export async function run(print: Print): Promise<void> {
  await Clients.lend(async (clients) => {
    const dataDir = join(clients.folder, 'service');
    await makeHistory(join(clients.folder, 'client'), await makePeople(dataDir));
    await clients.serve(dataDir);
    const client = await clients.start('client');
    const page = client.main;
    const first = await longestTask(page, async () => {
      await enter(client, 'lena');
      await page.waitForSelector('.conversation', { timeout: 60_000 });
    });
    print(`longest task from signing in until the first conversations show, with ${FRIENDS} friends and ${GROUPS} groups: ${ms(first)} (aim: at most 50 ms)`);
    const later = await longestTask(page, () => delay(SETTLING));
    print(`longest task in the ${SETTLING / 1000} s after that: ${ms(later)}`);

    await page.evaluate(openChat, 1);
    const heap = await heapOf(page);
    const times: number[] = [];
    for (let at = 1; at <= OPENINGS; at++) times.push(await page.evaluate(openChat, at));
    const sorted = times.toSorted((a, b) => a - b);
    print(`opening a chat until its text is painted: ${ms(median(times))}, 95 of 100 within ${ms(sorted[Math.floor(times.length * 0.95)]!)} (aim: at most 33 ms)`);
    const more = (await heapOf(page)) - heap;
    print(`heap after ${OPENINGS} chats: ${(more / 2 ** 20).toFixed(1)} MB more than after the first (aim: at most 50 MB)`);

    await page.evaluate(openChat, 0);
    let longest = 0;
    const work = await longestTask(page, async () => (longest = await page.evaluate(scrollBack, SCROLLED_BACK)));
    print(`scrolling back ${SCROLLED_BACK} messages: longest frame ${ms(longest)} (aim: at most 50 ms), of which the page works ${ms(work)}`);
  });
}

const ms = (time: number) => `${time.toFixed(1)} ms`;

/** Friends and groups of the first ready-made person, who is given back. */
async function makePeople(dataDir: string): Promise<string> {
  const record = await SharedRecord.open(dataDir);
  const { userId, friendIds } = addFriends(record, FRIENDS);
  record.changes.run(() => {
    for (let at = 0; at < GROUPS; at++) {
      const memberIds = friendIds.slice(at * 10, at * 10 + 10);
      record.groups.create({ name: `Group ${at}`, managerId: userId, memberIds, tags: TEAM });
    }
  });
  record.close();
  return userId;
}

/** Conversations with people who aren't friends any more: the server's lists don't change them. */
async function makeHistory(folder: string, userId: string): Promise<void> {
  const { database, end } = openMessages(folder);
  await database.init(userId);
  await end();
  const bare = openBare(folder, userId);
  const start = Date.now() - MESSAGES * 60_000;
  const peer = (at: string) => `CAST(3000000 + ${at} AS TEXT)`;
  const count = (rows: number) => `WITH RECURSIVE n (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ${rows - 1})`;
  const conversation = `CASE WHEN i < ${LONGEST} THEN 0 ELSE 1 + i % ${CONVERSATIONS - 1} END`;
  const text = `CASE i % 4 WHEN 0 THEN 'See you tomorrow!' WHEN 1 THEN printf('Message %d: bring your notes, and tell the others that we begin half an hour later than last time because of the trains', i)
    WHEN 2 THEN 'Well [大笑]' || char(10) || 'and then?' ELSE 'Yes' END`;
  bare.exec(`
    BEGIN;
    ${count(CONVERSATIONS)} INSERT INTO t_user (user_id, nick_name, is_friend, relation, national_code, site_id)
      SELECT ${peer('i')}, 'Person ' || i, -1, -1, 'US', 5 FROM n;
    ${count(MESSAGES)} INSERT INTO t_message
      (user_id, chat_type, sender_id, receicer_id, msg_id, msg_content, msg_date, msg_status, send_msg_status, msg_content_type, seq)
      SELECT ${peer(conversation)}, 1, CASE WHEN i / ${CONVERSATIONS} % 2 THEN '${userId}' ELSE ${peer(conversation)} END, '',
        printf('%032x', i), ${text}, ${start} + i * 60000, 2, 2, 1, i + 1 FROM n;
    ${count(CONVERSATIONS)} INSERT INTO t_message
      (user_id, chat_type, msg_id, msg_content, msg_date, msg_status, send_msg_status, msg_content_type, seq)
      SELECT ${peer('i')}, 1, 'tip' || i, '', ${start}, 1, 11, 5, -1 FROM n;
    ${count(CONVERSATIONS)} INSERT INTO t_conversation
      (user_id, msg_id, last_message, last_message_date, chat_type, message_type, message_unread_number)
      SELECT ${peer('i')}, 'last' || i, 'See you tomorrow!', ${Date.now()} - i * 60000, 1, 1, i % 3 FROM n;
    COMMIT`);
  bare.close();
}

// What follows runs in the page.

/** Clicks the conversation of that number in the list, and gives the time until its chat is painted. */
async function openChat(at: number): Promise<number> {
  /** Ends when the next frame is painted, and tells whether the page was so far then. */
  const painted = (isThere = () => true) =>
    new Promise<boolean>((resolve) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = ({ data }) => resolve(data as boolean);
        port2.postMessage(isThere());
      }),
    );
  const list = document.querySelector('.conversations .virtual-list')!;
  list.scrollTop = at * 64;
  await painted();
  await painted();
  const row = list.querySelector<HTMLElement>(`[data-at="${at}"] button`)!;
  const name = row.querySelector('.conversation-name')!.textContent;
  const start = performance.now();
  row.click();
  const isShown = () =>
    document.querySelector('.chat-header h2')?.textContent === name?.trim() && document.querySelector('.message-bubble') !== null;
  while (!(await painted(isShown)));
  return performance.now() - start;
}

/** Goes back steadily until so many older messages have passed, and gives the time of the longest frame. */
async function scrollBack(count: number): Promise<number> {
  const list = document.querySelector('.message-list')!;
  const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  const seen = new Set<string>();
  let longest = 0;
  let last = await frame();
  while (seen.size < count) {
    list.scrollTop -= 100;
    const now = await frame();
    longest = Math.max(longest, now - last);
    last = now;
    for (const row of list.querySelectorAll<HTMLElement>('[data-key]')) seen.add(row.dataset.key!);
  }
  return longest;
}
