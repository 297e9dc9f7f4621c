import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Worker } from 'node:worker_threads';
import Driver from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { KeyStore } from '@/platform/keystore/main/keyStore';
import type { MessageDatabase, MessageInsert } from '../../common/database';
import { registerMessageDatabase } from './index';
import { userDigest } from './files';
import { sourceThread } from './sourceThread';

let startThread: () => Worker;
beforeAll(async () => void (startThread = await sourceThread()));

let folder: string;
let running: (() => Promise<void>)[];
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'database-'));
  running = [];
});
afterEach(async () => {
  for (const end of running) await end();
  await rm(folder, { recursive: true });
});

/** A start of the program on the folder. */
function start(keyStore = new KeyStore()): MessageDatabase {
  let database!: MessageDatabase;
  const end = registerMessageDatabase(
    { registerService: (_, service) => void (database = service as unknown as MessageDatabase) },
    {
      folder,
      keyStore,
      keyServiceAccess: () => ({
        appId: 'app',
        accessToken: 'token',
        serCountry: 'DE',
        baseUrl: '',
        reporterInstance: { report: () => undefined },
      }),
      ownSite: () => ({ countryCode: 'DE', siteId: 7 }),
      startThread,
    },
  );
  running.push(end);
  return database;
}

const file = (user: string) => join(folder, `Im_${userDigest(user)}.db`);
const SEEDS = 'dbInfoFileT';
const BROKEN: unknown = expect.stringMatching(/^Im_.*\.broken-\d+\.db$/);
const text = (userId: string, seq: number | string | undefined, msgContent = `text ${seq}`): MessageInsert => ({
  userId, seq, msgContent, msgId: `${userId}-${seq}`, msgStatus: 2, sendMsgStatus: 2, msgContentType: 1, chatType: 1,
});

async function readSeeds(keyStore: KeyStore): Promise<Record<string, { seed: string; ivKey: string; encryMsg: string }>> {
  const json = keyStore.tpkDecrypt(await readFile(join(folder, SEEDS), 'utf8'));
  return JSON.parse(Buffer.from(json, 'base64').toString());
}

/** How a stored client gives the engine a user's key. */
async function keyPragma(user: string): Promise<string> {
  const keyStore = new KeyStore();
  await keyStore.tpkInit(folder);
  const { seed, ivKey, encryMsg } = (await readSeeds(keyStore))[userDigest(user)]!;
  const key = await keyStore.decrypt({ seed, src: encryMsg, iv: ivKey, aesAlg: 1 });
  return `key = x${Buffer.from(key, 'base64').toString('hex').toUpperCase()}`;
}

const contents = (rows: { msg_content: string | null }[]) => rows.map((row) => row.msg_content);

class OfflineKeyStore extends KeyStore {
  override initKeyStore = () => Promise.reject(new Error('no service'));
}
class LockedKeyStore extends OfflineKeyStore {
  override decrypt = () => Promise.reject(new Error('no key'));
}

test('each user has a history of their own, which a restart keeps and nobody reads without its key', async () => {
  const first = start();
  await expect(first.queryDraft('9')).rejects.toThrow('database file path is required');
  expect(await first.init('1')).toEqual({ stored: true, putAside: [] });
  await first.insertMessage(text('9', 1, 'written by one'));
  const opening = first.init(2);
  expect(await first.queryMessage('9-1')).toEqual([]);
  await opening;
  await first.insertMessage(text('9', 1, 'written by two'));
  await first.close();
  expect(contents(await first.queryMessage('9-1'))).toEqual(['written by two']);
  await running.pop()!();

  const second = start();
  expect(await second.init('1')).toEqual({ stored: true, putAside: [] });
  expect(contents(await second.queryMessage('9-1'))).toEqual(['written by one']);
  await second.close();
  for (const name of await readdir(folder)) {
    expect((await readFile(join(folder, name))).includes('written by')).toBe(false);
  }
});

test('stored clients can read the file: its cipher, its settings and the form of its key', async () => {
  const database = start();
  await database.init('1');
  await database.insertMessage(text('9', 1));
  await database.close();

  const key = await keyPragma('1');
  const count = (...settings: string[]) => {
    const driver = new Driver(file('1'));
    try {
      for (const setting of settings) driver.pragma(setting);
      return driver.prepare('SELECT count(*) AS count FROM t_message').get();
    } finally {
      driver.close();
    }
  };
  expect(count("cipher = 'sqlcipher'", 'legacy = 3', key)).toEqual({ count: 1 });
  expect(() => count("cipher = 'sqlcipher'", 'legacy = 4', key)).toThrow('not a database');
  expect(() => count()).toThrow('not a database');
});

test('what is damaged is put aside and said, and the other users keep theirs', async () => {
  const keyStore = new KeyStore();
  const database = start(keyStore);
  for (const user of ['1', '2']) {
    await database.init(user);
    await database.insertMessage(text('9', 1, `of ${user}`));
  }
  await database.close();
  const history = await readFile(file('1'));

  // The key's entry.
  const path = join(folder, SEEDS);
  const seeds = await readSeeds(keyStore);
  seeds[userDigest('1')]!.encryMsg = 'AAAA';
  const damaged = keyStore.tpkEncrypt(Buffer.from(JSON.stringify(seeds)).toString('base64'));
  await writeFile(path, damaged);
  const { stored, putAside } = await database.init('1');
  expect(stored).toBe(true);
  expect(putAside).toEqual([expect.stringMatching(/^dbInfoFileT\.broken-\d+$/), BROKEN]);
  expect(await readFile(join(folder, putAside[0]!), 'utf8')).toBe(damaged);
  expect(await readFile(join(folder, putAside[1]!))).toEqual(history);
  expect(await database.queryMessage('9-1')).toEqual([]);
  expect(await database.init('2')).toEqual({ stored: true, putAside: [] });
  expect(contents(await database.queryMessage('9-1'))).toEqual(['of 2']);

  // The database.
  await database.close();
  await writeFile(file('2'), 'x'.repeat(4096));
  expect(await database.init('2')).toEqual({ stored: true, putAside: [BROKEN] });
  await database.insertMessage(text('9', 2));

  // The whole seeds file.
  await database.close();
  await writeFile(path, 'nonsense');
  expect((await database.init('1')).putAside).toHaveLength(2);
  expect(await database.init('1')).toEqual({ stored: true, putAside: [] });
});

test('a database that is damaged inside and takes no more messages is put aside at the next opening', async () => {
  const database = start();
  await database.init('1');
  await database.insertMessages(Array.from({ length: 500 }, (_, at) => text('9', at + 1)));
  await database.close();
  const bytes = await readFile(file('1'));
  await writeFile(file('1'), bytes.fill(0, bytes.length / 2));

  expect((await database.init('1')).putAside).toEqual([]);
  await expect(database.insertMessage(text('9', 501))).rejects.toMatchObject({ code: 'SQLITE_CORRUPT' });
  expect((await database.init('1')).putAside).toEqual([BROKEN]);
  await database.insertMessage(text('9', 501));
  expect((await database.init('1')).putAside).toEqual([]);
});

test('without a new seed the stored key serves; without any key the history is left alone', async () => {
  const database = start();
  await database.init('1');
  await database.insertMessage(text('9', 1));
  await database.close();
  const offline = start(new OfflineKeyStore());
  expect(await offline.init('1')).toEqual({ stored: true, putAside: [] });
  expect(await offline.queryMessagesBefore('9', 9)).toHaveLength(1);
  await offline.close();
  const before = await readdir(folder);
  const history = await readFile(file('1'));

  const locked = start(new LockedKeyStore());
  expect(await locked.init('1')).toEqual({ stored: false, putAside: [] });
  await locked.insertMessage(text('9', 2));
  expect(await locked.queryMessagesBefore('9', 9)).toHaveLength(1);
  await locked.close();
  expect(await readdir(folder)).toEqual(before);
  expect(await readFile(file('1'))).toEqual(history);
});

test('an older database gets the columns that it lacks, all or none', async () => {
  const database = start();
  await database.init('1');
  await database.insertMessage(text('9', 1));
  await database.close();
  const key = await keyPragma('1');
  const alter = (...statements: string[]) => {
    const driver = new Driver(file('1'));
    for (const setting of ["cipher = 'sqlcipher'", 'legacy = 3', key]) driver.pragma(setting);
    for (const statement of statements) driver.exec(statement);
    const columns = driver.pragma('table_info(t_message)') as { name: string }[];
    driver.close();
    return columns.map(({ name }) => name);
  };
  alter(
    'ALTER TABLE t_message DROP COLUMN played',
    'ALTER TABLE t_message DROP COLUMN revoke_time',
    'ALTER TABLE t_version RENAME TO t_other',
    'CREATE VIEW t_version AS SELECT 1 AS name',
  );
  await expect(database.init('1')).rejects.toThrow();
  expect(alter('DROP VIEW t_version')).not.toContain('played');
  await database.init('1');
  await database.setRevoked({ msgId: '9-1', revokeTime: 5, msgContentType: 5, msgContent: 'gone' });
  expect(await database.queryMessagePage(1, 5, 'played', 'ASC', '9')).toMatchObject([{ revoke_time: '5' }]);
});

test('new friends’ greetings of earlier versions get ids of their own, which their conversations know', async () => {
  const database = start();
  await database.init('lena');
  for (const userId of ['omar', 'mei']) {
    await database.insertMessage({ ...text(userId, 1), msgId: '' });
    await database.saveConversation({ userId, msgId: '', chatType: 1 } as never);
  }
  await database.close();
  await database.init('lena');
  const ids = await Promise.all(['omar', 'mei'].map(async (userId) => (await database.queryMessagesBefore(userId, 1))[0]!.msg_id!));
  expect(new Set([...ids, '']).size).toBe(3);
  expect((await database.queryConversations()).map(({ msg_id }) => msg_id).sort()).toEqual(ids.sort());
});

test('the names of files that earlier versions have stored as they came are read as files here are called', async () => {
  const database = start();
  await database.init('1');
  await database.insertMessages([{ ...text('9', 1), mediaRemark: `bill\u202e${'a'.repeat(1000)}fdp.doc` }, text('9', 2)]);
  for (const rows of [await database.queryMessagesByIds(['9-1', '9-2']), (await database.queryMessagesBefore('9', 2)).reverse()]) {
    expect(rows.map(({ media_remark }) => media_remark)).toEqual([expect.stringMatching(/^bill_a{174}…a{13}fdp\.doc$/), null]);
  }
});

test('pages follow the number exactly, and from the oldest row held nothing repeats or is missed', async () => {
  const database = start();
  await database.init('1');
  const big = 2n ** 53n + 1n;
  await database.insertMessages([9, 10, String(big), 8, 10, 100].map((seq) => text('9', seq)));
  await database.insertMessage(text('9', undefined, 'next'));
  await database.insertDraft('9', 'draft');
  await database.insertMessage(text('8', 50));

  const page = await database.queryMessagePage(1, 4, 'seq', 'DESC', 9);
  expect(page.map(({ seq }) => seq)).toEqual([String(big + 1n), String(big), '100', '10']);
  await database.insertMessage(text('9', undefined));
  const older = await database.queryMessagesBefore('9', 2, page[3]);
  expect(older.map(({ seq }) => seq)).toEqual(['10', '9']);
  expect(older[0]!._id).toBeLessThan(page[3]!._id);
  expect((await database.queryMessagesBefore('9', 20, older[1])).map(({ seq }) => seq)).toEqual(['8']);
  expect(contents(await database.queryMessagesBefore('9', 1))).toEqual(['text undefined']);
  expect(await database.queryMessagesBefore('9', 20)).toHaveLength(8);
  expect(await database.queryMessagePage(3, 4, 'seq', 'DESC', '9')).toEqual([]);
});

test('a batch is stored whole with its mark, or not at all', async () => {
  const database = start();
  await database.init('1');
  await database.insertMessages([text('9', 1), text('9', 2)], { version: 7, seq: 2 });
  expect(await database.queryVersion('message')).toEqual([{ name: 'message', version: '7', update_time: '2' }]);
  await database.insertSiteUsers([{ userId: 5, nickName: 'Ada' }]);
  await expect(database.insertSiteUsers([{ userId: 6 }, { userId: 5 }])).rejects.toThrow('UNIQUE');
  expect(await database.queryUsersByIds([5, 6])).toMatchObject([{ user_id: '5', nick_name: 'Ada' }]);
});

test('what comes from outside stays data', async () => {
  const database = start();
  await database.init('1');
  const bad = `'; DROP TABLE t_message; --", "x`;
  await database.insertMessage({ ...text(bad, 1, bad), msgId: bad });
  expect(contents(await database.queryMessagePage(1, 5, 'seq', 'DESC', bad))).toEqual([bad]);
  expect(await database.queryMessagesByIds([bad, 'other'])).toHaveLength(1);
  expect(await database.queryUsersByIds([`1') OR 1=1 --`])).toEqual([]);
  await expect(database.queryMessagePage(1, 5, 'seq; --' as 'seq', 'DESC', '9')).rejects.toThrow('no column');
  await expect(database.queryMessagePage(1, 5, 'seq', 'DESC, 1' as 'DESC', '9')).rejects.toThrow('ordered');
  await expect(database.queryUsersBy('1=1 OR user_id' as 'user_id', '9')).rejects.toThrow('no column');
  await expect(database.queryUsersBy('constructor' as 'user_id', '9')).rejects.toThrow('no column');
});

test('what was written after a message and isn’t sent stays behind it when the server numbers that one', async () => {
  const database = start();
  await database.init('1');
  const rows = [[1, 2], [2, 1], [3, 3], [4, 3], [5, 2]] as const;
  await database.insertMessages(rows.map(([seq, sendMsgStatus]) => ({ ...text('9', seq), sendMsgStatus })));
  await database.insertMessages([{ ...text('8', 3), sendMsgStatus: 3 }]);
  await database.setSendStatus({ msgid: '9-2', status: 2, seq: '70' });
  const page = await database.queryMessagesBefore('9', 9);
  expect(page.reverse().map((row) => [row.msg_id, row.seq])).toEqual([['9-1', '1'], ['9-5', '5'], ['9-2', '70'], ['9-3', '71'], ['9-4', '71']]);
  expect(await database.queryMessagesByIds(['8-3'])).toMatchObject([{ seq: 3 }]);
});

test('a send state changes only what it should', async () => {
  const database = start();
  await database.init('1');
  await database.insertMessages([1, 2, 3].map((seq) => ({ ...text('9', seq), sendMsgStatus: 1, msgDate: 5 })));
  await database.setSendStatus({ msgid: '9-1', status: 2, seq: '70' });
  await database.failIfSending('9-1');
  await database.failIfSending('9-2');
  await database.setSendStatus({ msgid: '9-2', status: 2, seq: 0, sendedTime: 6 });
  await database.failAllSending();
  const rows = await database.queryMessagesByIds(['9-1', '9-2', '9-3']);
  expect(rows.map((row) => [row.msg_id, row.send_msg_status, row.seq])).toEqual([
    ['9-1', 2, 70],
    ['9-2', 2, 71],
    ['9-3', 3, 71],
  ]);
  expect(rows[0]!.msg_date).toBeGreaterThan(1e12);
  expect(rows[1]!.msg_date).toBe(6);
});

test('upserts and updates keep what their contract says', async () => {
  const database = start();
  await database.init('1');
  await database.saveConversation({ userId: 9, msgId: 'a', chatType: 1 });
  await database.setConversationDraft(9, 'And');
  await database.saveConversation({ userId: '9', msgId: 'b' });
  expect(await database.queryConversationByMsg('b')).toMatchObject([
    { _id: 2, user_id: '9', chat_type: null, top_time: '0', conversation_draft_message_text: 'And' },
  ]);
  expect(await database.queryConversationByMsg('a')).toEqual([]);

  await database.saveUser({ userId: 5, nickName: 'Ada', imageUrl: 'old', siteId: '-1', isFriend: 0 });
  const userList = [
    { mbUID: 5, userNickname: 'New', imageURL: '', siteID: 8, joinTime: '2' },
    { mbUID: 6, userNickname: 'Bo', mbNickName: 'B', joinTime: '1' },
  ];
  await database.saveGroup({ grpID: 3, grpName: 'Team', grpTags: 5, userID: 5, saveToGroupMode: 1, userList });
  expect(await database.queryMembers(3)).toMatchObject([
    { user_id: '6', user_group_nickname: 'B', nick_name: 'Bo' },
    { user_id: '5', user_group_nickname: 'New', nick_name: 'Ada', national_code: 'DE', site_id: 8 },
  ]);
  expect(await database.queryUserHead(5)).toMatchObject([{ image_url: 'old' }]);
  expect(await database.queryGroupManagerName('3')).toEqual([{ nick_name: 'Ada', remark_name: null }]);

  await database.setSaveToGroupMode(3, 0);
  await database.setGroupState({ grpID: 3, state: 0 });
  expect(await database.queryGroup(3)).toMatchObject([{ save_to_group_mode: 1 }]);
  await database.setGroupState({ grpID: 3, state: 1 });
  expect(await database.queryGroup(3)).toMatchObject([{ save_to_group_mode: 0 }]);

  await database.saveFriendNotify({ frdId: 5, nickName: 'Stale', type: 1, newlyRecievedNotify: 0, sendTime: 1 });
  expect(await database.queryFriendNotifies()).toMatchObject([{ nick_name: 'Ada', type: 1, send_time: '1' }]);
});

test('a version is forgotten after 30 days without a write', async () => {
  const database = start();
  await database.init('1');
  const day = 24 * 60 * 60 * 1000;
  await database.saveVersion('fresh', 4, Date.now() - 29 * day);
  await database.saveVersion('stale', 4, Date.now() - 31 * day);
  expect(await Promise.all(['fresh', 'stale', 'none'].map((name) => database.getVersion(name)))).toEqual(['4', '', '']);
  await database.setVersion('stale', 5);
  expect(await database.getVersion('stale')).toBe('5');
});
