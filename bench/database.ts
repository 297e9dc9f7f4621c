import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { MessageDatabase, MessageInsert } from '../src/im/common/database';
import { MESSAGE, type Value } from '../src/im/common/databaseRecords';
import { openBare, openMessages } from './messageFile';

const BATCH = 1000;
const STORED = 100_000;
/** Messages of each conversation that is read from. */
const LENGTH = 100;
const PAGE = 20;

/** The message database's functions against the same statements on the driver, with the same settings and indexes. */
export async function run(print: (line: string) => void): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'orvane-bench-'));
  const { database, end } = openMessages(folder);
  try {
    await storing(folder, database, print);
    await reading(folder, database, print);
  } finally {
    await end();
    await rm(folder, { recursive: true });
  }
}

async function storing(folder: string, database: MessageDatabase, print: (line: string) => void): Promise<void> {
  const batches = Array.from({ length: STORED / BATCH }, (_, batch) =>
    Array.from({ length: BATCH }, (_, at) => message(batch * BATCH + at)),
  );
  const rates: { service: number; driver: number }[] = [];
  for (let round = 0; round < 3; round++) {
    await database.init(`service-${round}`);
    const service = await timed(async () => {
      for (const batch of batches) await database.insertMessages(batch);
    });

    await database.init(`driver-${round}`);
    await database.close();
    const bare = openBare(folder, `driver-${round}`);
    const columns = Object.keys(MESSAGE);
    const insert = bare.prepare(`INSERT INTO t_message (${columns.join()}) VALUES (${columns.map(() => '?').join()})`);
    const store = bare.transaction((rows: unknown[][]) => rows.forEach((row) => insert.run(row)));
    const rows = batches.map((batch) => batch.map(row));
    const driver = await timed(() => rows.forEach((batch) => store(batch)));
    bare.close();
    rates.push({ service: STORED / service, driver: STORED / driver });
  }
  const share = median(rates.map(({ service, driver }) => service / driver));
  const rate = Math.round(median(rates.map(({ service }) => service)) * 1000);
  print(`storing 100,000 messages: ${percent(share)} of the bare driver's rate, ${rate} a second (aim: at least 70 %)`);
}

async function reading(folder: string, database: MessageDatabase, print: (line: string) => void): Promise<void> {
  const times: Record<number, { service: Times; driver: Times }> = {};
  for (const count of [10_000, 1_000_000]) {
    const user = `reader-${count}`;
    await database.init(user);
    await database.close();
    fill(folder, user, count);

    const bare = openBare(folder, user);
    const page = bare.prepare(
      `SELECT *, CAST(seq AS TEXT) AS seq FROM t_message
       WHERE user_id = ? AND msg_status IS NOT 3 ORDER BY t_message.seq DESC, _id DESC LIMIT ${PAGE}`,
    );
    const driver = await read((conversation) => page.all(conversation));
    bare.close();
    await database.init(user);
    const service = await read((conversation) => database.queryMessagesBefore(conversation, PAGE));
    times[count] = { service, driver };
  }
  const few = times[10_000]!;
  const many = times[1_000_000]!;
  const more = many.service.again - many.driver.again;
  const ratio = many.service.again / few.service.again;
  const first = [few, many].map(({ service }) => service.first.toFixed(2)).join(' and ');
  print(`a page of 20 from 1,000,000 messages: ${more.toFixed(2)} ms more than on the bare driver (aim: at most 1 ms)`);
  print(`a page among 1,000,000 messages: ${ratio.toFixed(2)} times one among 10,000 (aim: at most 2)`);
  print(`a conversation's page when it is first read, among 10,000 and 1,000,000: ${first} ms`);
}

/** Conversations of equal length, whose messages came in turn. */
function fill(folder: string, user: string, count: number): void {
  const sample = Object.entries(MESSAGE).map(([column, field]) => [column, message(0)[field]] as const);
  const made: Record<string, string> = {
    user_id: `CAST(i * 7919 % ${count / LENGTH} AS TEXT)`,
    msg_id: "printf('%032x', i)",
    seq: 'i',
  };
  const bare = openBare(folder, user);
  bare
    .prepare(
      `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${count})
       INSERT INTO t_message (${sample.map(([column]) => column).join()})
       SELECT ${sample.map(([column]) => made[column] ?? '?').join()} FROM n`,
    )
    .run(sample.filter(([column]) => !made[column]).map(([, value]) => value ?? null));
  bare.close();
}

/** Median times in milliseconds: of a conversation's first page when it is first read, and when it is read again. */
interface Times {
  first: number;
  again: number;
}

async function read(page: (conversation: string) => unknown): Promise<Times> {
  const rounds: number[][] = [];
  for (let round = 0; round < 20; round++) {
    const times: number[] = [];
    for (let chat = 0; chat < 100; chat++) times.push(await timed(() => page(String(chat))));
    rounds.push(times);
  }
  return { first: median(rounds[0]!), again: median(rounds.slice(1).flat()) };
}

function message(at: number): MessageInsert {
  const userId = String(1_000_000 + (at % 200));
  return {
    senderId: userId,
    userId,
    msgId: crypto.randomUUID(),
    chatType: 1,
    msgContent: `Message ${at}: see you at the lesson tomorrow, and bring your notes`,
    msgDate: 1_700_000_000_000 + at,
    msgStatus: 2,
    sendMsgStatus: 2,
    msgContentType: 1,
    msgSenderName: 'Ada',
    msgReceicerId: '2000000',
    extraData: '',
    picMtsUrl: '',
    picForwardUrl: '',
    seq: String(at + 1),
    mediaUrl: '',
  };
}

function row(record: MessageInsert): Value[] {
  return Object.values(MESSAGE).map((field) => record[field] ?? null);
}

async function timed(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}

function percent(share: number): string {
  return `${Math.round(share * 100)} %`;
}
