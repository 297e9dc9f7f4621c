import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SharedRecord, type Account, type Page } from './index';

let record: SharedRecord;
let lena: Account, omar: Account, mei: Account;

beforeEach(async () => {
  record = await SharedRecord.open();
  [lena, omar, mei] = record.accounts.readyMade() as [Account, Account, Account];
  record.accounts.settle('DE');
});
afterEach(() => record.close());

function addPeople(count: number): Account[] {
  return Array.from(
    { length: count },
    (_, index) => record.accounts.add({ name: `p${index}`, nickname: `P ${index}`, passwordHash: '', country: 'DE' })!,
  );
}

/** All pages as a client fetches them; `between` runs after the first. */
function fetchAll<Entry>(fetch: (from: number) => Page<Entry>, between = () => {}): { version: number; entries: Entry[] } {
  const { version, total, entries } = fetch(0);
  between();
  for (let from = 100; from < total; from += 100) entries.push(...fetch(from).entries);
  return { version, entries };
}

test('the ready-made people and everybody new are friends', async () => {
  const ida = (await record.createAccount({ name: 'ida', nickname: 'Ida', password: 'x', country: 'DE' }))!;
  for (const person of [lena, omar, mei]) {
    const others = [lena, omar, mei, ida].filter(({ id }) => id !== person.id).map(({ id }) => id);
    expect(record.friends.list(person.id, {}).entries.map(({ account }) => account.id)).toEqual(others);
  }
  expect(record.friends.are(ida.id, lena.id)).toBe(true);
});

test('nobody, and no group, gets an id that another one had before the data began anew', async () => {
  const anew = await SharedRecord.open();
  const ids = [record, anew].flatMap(({ accounts, groups }) => {
    const people = [...accounts.readyMade(), accounts.add({ name: 'new', nickname: 'New', passwordHash: '', country: 'DE' })!];
    return [...people, groups.create({ name: 'Family', managerId: people[0]!.id, memberIds: [] })].map(({ id }) => id);
  });
  expect(new Set(ids).size).toBe(10);
  anew.close();
});

test('a list that changes between its pages loses nobody', () => {
  const people = addPeople(247);
  for (const { id } of people) record.friends.join(lena.id, id);
  const list = (since: number) => (from: number) => record.friends.list(lena.id, { since, from });

  const first = fetchAll(list(0), () => {
    record.friends.part(lena.id, people[0]!.id);
    record.friends.remark(lena.id, people[1]!.id, 'Second');
  });
  expect(new Set(first.entries.map(({ account }) => account.id)).size).toBe(249);

  const next = fetchAll(list(first.version));
  expect(next.entries).toMatchObject([
    { account: { id: people[0]!.id }, gone: true },
    { account: { id: people[1]!.id }, gone: false, remark: 'Second' },
  ]);
  expect(record.friends.list(lena.id, { since: next.version }).entries).toEqual([]);
});

test('friends of other sites are a list of their own', () => {
  record.accounts.change(omar.id, { country: 'CN' });
  const ids = (otherSites: boolean) =>
    record.friends.list(lena.id, { otherSites }).entries.map(({ account }) => account.id);
  expect(ids(false)).toEqual([mei.id]);
  expect(ids(true)).toEqual([omar.id]);
});

test('a group is in step with its members’ lists through every change', () => {
  const group = record.groups.create({ name: 'Choir', managerId: lena.id, memberIds: [omar.id] });
  const versions = { lena: 0, omar: 0, mei: 0, members: 0 };
  const lists = { lena, omar, mei };
  /** What each client hears since it last asked. */
  const news = () => {
    const heard: Record<string, unknown> = {};
    for (const name of ['lena', 'omar', 'mei'] as const) {
      const { version, entries } = record.groups.list(lists[name].id, { since: versions[name] });
      versions[name] = version;
      if (entries.length) heard[name] = entries.map((entry) => (entry.gone ? 'gone' : entry.group.name)).join();
    }
    const { version, entries } = record.groups.members(group.id, { since: versions.members });
    versions.members = version;
    if (entries.length) heard.members = entries.map(({ account, gone }) => (gone ? '-' : '+') + account.name).join();
    return heard;
  };
  expect(news()).toEqual({ lena: 'Choir', omar: 'Choir', members: '+lena,+omar' });
  record.groups.add(group.id, lena.id, [omar.id, mei.id]);
  expect(news()).toEqual({ mei: 'Choir', members: '+mei' });
  record.groups.change(group.id, lena.id, { name: 'Band' });
  expect(news()).toEqual({ lena: 'Band', omar: 'Band', mei: 'Band' });
  record.groups.setOwnSettings(group.id, mei.id, { setFlags: '1001' });
  expect(news()).toEqual({ mei: 'Band' });
  record.groups.remove(group.id, omar.id, [lena.id, omar.id]);
  expect(news()).toEqual({ omar: 'gone', members: '-omar' });
  record.accounts.change(mei.id, { nickname: 'Mei R.' });
  expect(news()).toEqual({ members: '+mei' });
  record.groups.dismiss(group.id, lena.id);
  expect(news()).toEqual({ lena: 'gone', mei: 'gone', members: '-lena,-mei' });
});

test('changes are announced once they are written, and not at all when they fail', () => {
  const heard: string[] = [];
  record.changes.on('membersChanged', ({ kind, groupId }) => {
    // A listener may read what changed and change more.
    heard.push(`${kind} ${record.groups.memberIds(groupId).length}`);
    if (kind === 'created') record.groups.remove(groupId, lena.id, [mei.id]);
  });
  record.groups.create({ name: 'Choir', managerId: lena.id, memberIds: [omar.id, mei.id] });
  expect(heard).toEqual(['created 3', 'removed 2']);
  expect(() => record.groups.create({ name: 'Nobody', managerId: lena.id, memberIds: ['1'] })).toThrow();
  expect(heard).toHaveLength(2);
  expect(record.groups.list(lena.id, {}).total).toBe(1);
});

test('a session that is used goes on, one that nobody used for thirty days has ended', () => {
  const days = (count: number) => vi.setSystemTime(Date.now() + count * 24 * 60 * 60 * 1000);
  vi.useFakeTimers();
  try {
    const id = record.sessions.open(lena.id);
    days(29);
    record.sessions.issueToken(record.sessions.holder(id)!);
    days(29);
    expect(record.sessions.holder(id)).toMatchObject({ userId: lena.id });
    days(2);
    expect(record.sessions.holder(id)).toBeUndefined();
  } finally {
    vi.useRealTimers();
  }
});
