import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { IM } from '@/platform/im/renderer';
import { PC, Person, PHONE, type PersonOptions } from '../../test/support/imPerson';
import { startService, type Service } from '../index';
import { SharedRecord } from '../record';
import { testClient, type SignedIn } from '../testing';
import { holderOfMCode } from './index';

let folder: string;
let service: Service;
let signedIn: Record<'lena' | 'omar' | 'mei', SignedIn>;
let people: Person[];

const soon = (check: () => void) => vi.waitFor(check, { timeout: 15_000, interval: 10 });

function open(name: keyof typeof signedIn, options?: PersonOptions): Person {
  const person = new Person(service.address, signedIn[name], options);
  people.push(person);
  return person;
}

/** As if the program was killed: no word to the server, and nothing more from it. */
function kill(person: Person): void {
  person.handler.logout();
  person.page.cut();
}

beforeEach(async () => {
  people = [];
  folder = await mkdtemp(join(tmpdir(), 'orvane-im-'));
  service = await startService({ port: 0, dataDir: folder });
  const client = testClient(service.address);
  signedIn = { lena: await client.signIn('lena'), omar: await client.signIn('omar'), mei: await client.signIn('mei') };
});
afterEach(async () => {
  for (const person of people) person.handler.logout();
  await service.close();
  await rm(folder, { recursive: true });
});

describe('delivery', () => {
  test('nothing is lost or doubled while connections break and the service restarts', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    const sent: Record<string, string[]> = { lena: [], omar: [] };
    for (let round = 0; round < 300; round++) {
      sent.lena!.push(`l${round}`);
      sent.omar!.push(`o${round}`);
      lena.send(`l${round}`, omar.userId);
      omar.send(`o${round}`, lena.userId);
      if (round % 3 === 0) await new Promise((resolve) => setImmediate(resolve));
      if (round % 60 === 30) (round % 120 === 30 ? lena : omar).page.cut();
      if (round === 150) {
        const { port } = new URL(service.address);
        await service.close();
        service = await startService({ port: Number(port), dataDir: folder });
      }
    }
    await soon(() => expect([lena.texts.length, omar.texts.length]).toEqual([300, 300]));
    await soon(() => expect([lena.acknowledged.size, omar.acknowledged.size]).toEqual([300, 300]));
    expect(omar.texts).toEqual(sent.lena);
    expect(lena.texts).toEqual(sent.omar);
    expect(new Set([...lena.acknowledged.values(), ...omar.acknowledged.values()])).toEqual(new Set([1]));

    // A message that was marked as failed is sent again under its id.
    const [first] = lena.acknowledged.keys();
    lena.send('l0', omar.userId, 'chat', first);
    lena.send('the end', omar.userId);
    await soon(() => expect(omar.texts.at(-1)).toBe('the end'));
    expect(omar.texts).toHaveLength(301);
  });

  test('numbers go with the time of day, so that clients have room between them, and rise even if clocks go back', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    const now = Date.now();
    for (const time of [now + 60_000, now, now + 120_000]) {
      vi.spyOn(Date, 'now').mockReturnValue(time);
      const id = lena.send(String(time), omar.userId);
      await soon(() => expect(lena.acknowledged.get(id)).toBe(1));
      vi.restoreAllMocks();
    }
    await soon(() => expect(omar.received).toHaveLength(3));
    expect(omar.received.map(({ seq }) => seq)).toEqual([now + 60_000, now + 60_001, now + 120_000]);
  });

  test('messages missed come first, in order over all chats', async () => {
    const [lena, mei] = [open('lena'), open('mei')];
    let omar = open('omar');
    lena.send('hello', omar.userId);
    await soon(() => expect(omar.texts).toEqual(['hello']));
    kill(omar);
    for (let round = 0; round < 120; round++) {
      const sender = round % 2 ? lena : mei;
      const id = sender.send(`${round}`, omar.userId);
      await soon(() => expect(sender.acknowledged.get(id)).toBe(1));
    }
    omar = open('omar', { mark: omar.mark });
    lena.send('new', omar.userId);
    await soon(() => expect(omar.texts).toHaveLength(121));
    expect(omar.texts).toEqual([...Array.from({ length: 120 }, (_, round) => `${round}`), 'new']);

    omar.handler.getCoversationMsg({ covId: mei.userId, localSeq: 0, seq: omar.mark! });
    await soon(() => expect(omar.texts).toHaveLength(181));
    expect(omar.texts.slice(121)).toEqual(Array.from({ length: 60 }, (_, round) => `${2 * round}`));

    // A new installation gets what no other client of the account has fetched.
    lena.send('seen', omar.userId);
    await soon(() => expect(omar.texts.at(-1)).toBe('seen'));
    await soon(() => expect(omar.page.frames.at(-1)).toContain(`{"after":${omar.mark}}`));
    await omar.settled();
    kill(omar);
    const last = lena.send('not seen', omar.userId);
    await soon(() => expect(lena.acknowledged.get(last)).toBe(1));
    omar = open('omar', { device: { ...PC, deviceId: 'pc-2' } });
    await soon(() => expect(omar.texts).toEqual(['not seen']));
  });

  test('a message that is being stored while the connection breaks comes once, and before the others', async () => {
    const lena = open('lena');
    for (const text of ['a', 'b', 'c']) lena.send(text, signedIn.omar.userId);
    await soon(() => expect(lena.acknowledged.size).toBe(3));
    const stored: unknown[] = [];
    let store: (() => void) | undefined;
    const omar = open('omar', {
      singleChatCallback: {
        async onMessage(message) {
          await new Promise<void>((resolve) => (store = resolve));
          stored.push(message.msgType === 'text' && message.body);
        },
      },
    });
    await soon(() => expect(store).toBeDefined());
    omar.page.cut();
    await soon(() => expect(omar.page.frames.filter((frame) => frame.includes('"conversations":[{'))).toHaveLength(4));
    lena.send('d', omar.userId);
    await soon(() => {
      store!();
      expect(stored).toHaveLength(4);
    });
    expect(stored).toEqual(['a', 'b', 'c', 'd']);
  });

  test('only friends write to each other, and only members to their group', async () => {
    const client = testClient(service.address);
    await client.create('ida');
    await client.create('jon');
    const strangers = [await client.signIn('ida', 'long enough'), await client.signIn('jon', 'long enough')] as const;
    const [ida, jon] = strangers.map((who) => new Person(service.address, who)) as [Person, Person];
    people.push(ida, jon);
    const { groupId } = service.control.classroom.addClass('lena');
    const refused = [ida.send('hi', jon.userId), ida.send('hi', groupId, 'groupchat')];
    const taken = ida.send('hi', signedIn.lena.userId);
    await soon(() => expect(ida.acknowledged.size).toBe(3));
    expect(refused.map((id) => ida.acknowledged.get(id))).toEqual([2, 2]);
    expect(ida.acknowledged.get(taken)).toBe(1);
  });
});

describe('recall', () => {
  test('takes a message back from those who have it and those who would get it', async () => {
    const answers: [string, number][] = [];
    const onRetractCallback = ({ msgId, resultCode }: { msgId: string; resultCode: number }) =>
      void answers.push([msgId, resultCode]);
    const lena = open('lena', { onRetractCallback });
    const omar = open('omar', { onRetractCallback });
    const toOmar = lena.send('oops', omar.userId);
    const toMei = lena.send('oops', signedIn.mei.userId);
    await soon(() => expect(omar.texts).toEqual(['oops']));
    await soon(() => expect(lena.acknowledged.size).toBe(2));

    const retract = (person: Person, id: string, to: string) =>
      person.handler.retractMsg(new IM.SNSRetractMessage({ id, to, type: 'chat', seq: omar.received[0]!.seq }));
    retract(omar, toOmar, lena.userId);
    await soon(() => expect(answers).toEqual([[toOmar, 1]]));
    retract(lena, toOmar, omar.userId);
    retract(lena, toMei, signedIn.mei.userId);
    await soon(() =>
      expect(answers.slice(1)).toEqual([
        [toOmar, 0],
        [toMei, 0],
      ]),
    );
    await soon(() => expect(omar.texts).toEqual(['oops', `-${toOmar}`]));
    expect(omar.received[1]).toMatchObject({ sender: lena.userId, action: 'retract' });

    const mei = open('mei');
    await soon(() => expect(mei.texts).toEqual([`-${toMei}`]));
  });
});

describe('devices', () => {
  test('what one sends shows on the others, of another kind', async () => {
    const [pc, phone, omar] = [open('lena'), open('lena', { device: PHONE }), open('omar')];
    phone.send('from the phone', omar.userId);
    omar.send('to both', phone.userId);
    await soon(() => expect(pc.texts.toSorted()).toEqual(['from the phone', 'to both']));
    await soon(() => expect(phone.texts).toEqual(['to both']));
    const own = pc.received.find((message) => message.msgType === 'text' && message.body === 'from the phone');
    expect(own).toMatchObject({ sender: pc.userId, receiver: omar.userId, chatType: 'chat' });
  });

  test('the latest of one kind puts the others out, even one that was away', async () => {
    const first = open('lena');
    const held = first.send('hold', signedIn.omar.userId);
    await soon(() => expect(first.acknowledged.get(held)).toBe(1));
    const second = open('lena', { device: { ...PC, deviceId: 'pc-2', subDeviceCategory: 'pad' } });
    await soon(() => expect(first.failures).toEqual([{ code: 1005, peerSubDeviceCategory: 'pad' }]));

    // The second one loses its connection, and finds a third one when it comes back.
    const reached = second.send('hold', signedIn.omar.userId);
    await soon(() => expect(second.acknowledged.get(reached)).toBe(1));
    const { port } = new URL(service.address);
    await service.close();
    await soon(() => expect(second.failures).toEqual([{ code: 1000 }]));
    const database = new Database(join(folder, 'service.db'));
    database.prepare("UPDATE im_login SET login = 'third', sub_category = 'pc'").run();
    database.close();
    service = await startService({ port: Number(port), dataDir: folder });
    await soon(() => expect(second.failures.at(-1)).toEqual({ code: 1005, peerSubDeviceCategory: 'pc' }));
  });

  test('an expired token is told, and the next one goes on', async () => {
    const lena = open('lena');
    const first = lena.send('one', signedIn.omar.userId);
    await soon(() => expect(lena.acknowledged.get(first)).toBe(1));
    service.control.accounts.ageTokens('lena');
    lena.page.cut();
    await soon(() => expect(lena.failures.map(({ code }) => code)).toEqual([1000, 4]));
    const waiting = lena.send('two', signedIn.omar.userId);
    lena.renew((await testClient(service.address).signIn('lena')).accessToken);
    await soon(() => expect(lena.acknowledged.get(waiting)).toBe(1));

    service.control.accounts.revokeSessions('lena');
    await soon(() => expect(lena.failures.at(-1)?.code).toBe(4));
  });
});

test('whose session is over says nothing more, also with a client that keeps the connection', async () => {
  const lena = open('lena');
  const heard = () => lena.received.map(({ msgId }) => msgId);
  const { userId, accessToken } = signedIn.omar;
  const socket = new WebSocket(`${service.address.replace('http', 'ws')}/im/messages`);
  socket.close = () => undefined;
  await once(socket, 'open');
  const ask = (...frame: unknown[]) => socket.send(JSON.stringify(frame));
  const write = (id: number, messageId: string) =>
    ask(id, 'send', { chatType: 'chat', id: lena.userId, messageId, body: JSON.stringify({ fields: { msgType: 'text' } }) });
  ask(1, 'login', { uid: userId, token: accessToken, module: 'ModuleSNS', login: 'a', deviceId: 'a', category: 'PC', subCategory: 'pc' });
  write(2, 'before');
  await soon(() => expect(heard()).toEqual(['before']));
  service.control.accounts.revokeSessions('omar');
  write(3, 'after');
  signedIn.omar = await testClient(service.address).signIn('omar');
  const later = open('omar').send('signed in again', lena.userId);
  await soon(() => expect(heard()).toContain(later));
  expect(heard()).toEqual(['before', later]);
  socket.terminate();
});

test('an M-code names its holder, until it is changed', async () => {
  const codes: string[] = [];
  const lena = open('lena', { onMCodeCallback: (code) => void codes.push(code) });
  lena.handler.getMCode();
  await soon(() => {
    if (!codes.at(-1)) lena.handler.getMCode();
    expect(codes.at(-1)).toBeTruthy();
  });
  const { port } = new URL(service.address);
  await service.close();
  expect(codes[0]).toBe('');
  const record = await SharedRecord.open(folder);
  expect(holderOfMCode(record, codes.at(-1)!)).toBe(lena.userId);
  expect(holderOfMCode(record, codes.at(-1)!.replace(lena.userId, signedIn.omar.userId))).toBeUndefined();
  record.close();
  service = await startService({ port: Number(port), dataDir: folder });
});

describe('encryption', () => {
  const SECRET = 'meet me at the lake';

  test('neither the wire nor the service’s file shows a text', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    lena.send(SECRET, omar.userId);
    await soon(() => expect(omar.texts).toEqual([SECRET]));
    expect([...lena.page.frames, ...omar.page.frames].filter((frame) => frame.includes(SECRET))).toEqual([]);
    const database = new Database(join(folder, 'service.db'), { readonly: true });
    const bodies = database.prepare('SELECT body FROM im_message').pluck().all();
    database.close();
    expect(bodies).toHaveLength(1);
    expect(bodies.join()).not.toContain(SECRET);
  });

  test('a file can be read by who got its message, and by nobody who changed it', async () => {
    const { handler } = open('lena');
    const bytes = crypto.getRandomValues(new Uint8Array(100_000 / 2));
    const to = { to: signedIn.omar.userId, type: 'chat' } as const;
    const { data, ...keys } = await handler.encryptFile(bytes, new IM.SNSFileMessage({ ...to, filekey: '', iv: '' }));
    const message = new IM.SNSFileMessage({ ...to, ...keys });
    expect(await handler.decryptFile(data, message)).toEqual(bytes);
    data[5]! ^= 1;
    await expect(handler.decryptFile(data, message)).rejects.toThrow();
  });

  test('what can’t be decrypted waits for its key', async () => {
    const lena = open('lena');
    const id = lena.send(SECRET, signedIn.omar.userId);
    await soon(() => expect(lena.acknowledged.get(id)).toBe(1));
    const database = new Database(join(folder, 'service.db'));
    const secret = database.prepare("SELECT value FROM secret WHERE name = 'conversations'").pluck().get();
    const setSecret = (value: unknown) =>
      database.prepare("UPDATE secret SET value = ? WHERE name = 'conversations'").run(value);

    setSecret('another one');
    const omar: Person = open('omar', {
      getCipherMsgCallback(_type, _id, reply) {
        const stored = omar.received.filter((message) => message.msgType === 'cipherText');
        reply(
          stored.map(
            ({ msgId, sender, receiver, ...rest }) =>
              new IM.SNSCipherMessage({ ...rest, id: msgId, from: sender, to: receiver, type: 'chat' }),
          ),
        );
      },
    });
    await soon(() => expect(omar.received).toMatchObject([{ msgId: id, msgType: 'cipherText' }]));
    setSecret(secret);
    database.close();
    omar.page.cut();
    await soon(() => {
      omar.handler.initConversation('chat', lena.userId);
      expect(omar.received.at(-1)).toMatchObject({ msgId: id, msgType: 'text', body: SECRET });
    });
  });
});
