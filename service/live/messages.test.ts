import { expect, test } from 'vitest';
import type { LiveUserPage } from '@/platform/media/common/lives';
import { soon, TestLesson } from '../../test/support/liveLesson';
import type { LivePerson } from '../../test/support/livePerson';
import { testClient } from '../testing';

const world = new TestLesson();

const write = (person: LivePerson, id: string, body: object, targetId = world.lesson.roomId) =>
  new Promise<number>((resolve) =>
    person.cast.sendImMsg({ id, targetId, content: JSON.stringify(body) }, ({ result }) => resolve(result)),
  );
const read = (person: LivePerson) =>
  person.heard('onImTextMessage').map((message) => {
    const { content, extras } = JSON.parse((message as { body: string }).body);
    return { ...(content && { content }), ...(extras && { extras }) };
  });

test('a text reaches all others once, however often it is sent', async () => {
  const [lena, omar] = await world.begin();
  expect(await write(omar, 'a', { content: 'Hello' })).toBe(1);
  expect(await write(omar, 'a', { content: 'Hello' })).toBe(1);
  expect(await write(lena, 'b', { content: 'Hi' })).toBe(1);
  await soon(() => expect(read(omar)).toEqual([{ content: 'Hi' }]));
  const body = JSON.stringify({ content: 'Hello', fromNickName: 'Omar Fields' });
  const message = { msgId: 'a', sender: `${world.lesson.roomId}/${omar.userId}`, body };
  expect(lena.heard('onImTextMessage')).toEqual([message]);
  expect(await write(omar, 'c', { content: 'Hello' }, 'elsewhere')).not.toBe(1);
});

test('while the tutor has muted all, students can change their names and nothing else', async () => {
  const [lena, omar] = await world.begin();
  const mute = (status: number) =>
    lena.ask((cast, done) => cast.businessStatesChanged({ mutemessage: JSON.stringify({ attr: { status } }) }, done));
  await mute(2);
  const name = { extras: { modifyName: '{}' } };
  const sent = [{ content: 'a' }, { extras: { sendgift: '{}' } }, { ...name, content: 'a' }, name];
  expect(await Promise.all(sent.map((body, at) => write(omar, String(at), body)))).toEqual([403, 403, 403, 1]);
  expect(await write(lena, 'b', { content: 'Listen' })).toBe(1);
  await mute(1);
  expect(await write(omar, 'c', { content: 'a' })).toBe(1);
  const renamed = { extras: { modifyName: JSON.stringify({ userName: 'Omar Fields', uid: omar.userId }) } };
  await soon(() => expect(read(lena)).toEqual([renamed, { content: 'a' }]));
});

test('nobody writes under another name, nor more than people can', async () => {
  const [lena, omar] = await world.begin();
  const command = (details: object) => JSON.stringify(details);
  const lies = { userName: 'Tutor', uid: lena.userId };
  await write(omar, 'a', { content: 'a', fromNickName: 'Tutor', extras: { roomId: '1', modifyName: command(lies), sendgift: command(lies) } });
  const own = command({ userName: 'Omar Fields', uid: omar.userId });
  await soon(() => expect(read(lena)).toEqual([{ content: 'a', extras: { roomId: '1', modifyName: own, sendgift: own } }]));
  await write(lena, 'b', { extras: { praisestudent: command({ userName: 'Nobody', uid: omar.userId }) } });
  await soon(() => expect(read(omar)).toEqual([{ extras: { praisestudent: own } }]));

  expect(await write(omar, 'c', { content: 'a'.repeat(1001) })).toBe(403);
  const sent = await Promise.all(Array.from({ length: 50 }, (_, at) => write(omar, `d${at}`, { content: 'a'.repeat(1000) })));
  const passed = sent.filter((result) => result === 1).length;
  expect(passed).toBeGreaterThan(2);
  expect(passed).toBeLessThan(20);
  expect(await write(lena, 'e', { content: 'Enough' })).toBe(1);
});

test('a tutor reaches whom they name, a student only the tutor, and nobody in the name of others', async () => {
  const [lena, omar] = await world.begin();
  const send = async (from: LivePerson, to: LivePerson[], msgId: string) => {
    const targetParticipants = to.map(({ userId: participantId }) => ({ participantId }));
    return (await from.ask((cast, done) => cast.sendAppDataReq({ msgId, targetParticipants, data: msgId }, done))).code;
  };
  expect([await send(lena, [omar], 'a'), await send(omar, [lena], 'b'), await send(omar, [lena], 'b')]).toEqual([0, 0, 0]);
  expect([await send(omar, [omar], 'c'), await send(lena, [], 'd')]).toEqual([403, 403]);
  await soon(() => expect(omar.heard('onAppDataNotify')).toEqual([{ data: 'a', sendFrom: { participantId: lena.userId } }]));
  expect(lena.heard('onAppDataNotify')).toEqual([{ data: 'b', sendFrom: { participantId: omar.userId } }]);
});

test('the list of people comes in pages, with the names as they are now', async () => {
  const [lena] = await world.begin();
  const { api, signIn } = testClient(world.service.address);
  const { authorization } = await signIn('omar');
  await api('client.updateUserInfo', { authorization, nickName: 'Omar the Great' });
  const page = async (cursor: string) => {
    const request = { pageSize: 1, cursor, liveRoomId: world.lesson.roomId };
    const { result } = await lena.ask<LiveUserPage>((cast, done) => cast.getUserList(request, done));
    return { ...result, participants: result!.participants.map(({ extensions }) => extensions._nickname_media_service_) };
  };
  const first = await page('');
  expect(first).toEqual({ participants: ['Lena Brook'], cursor: expect.any(String) });
  expect(await page(first.cursor!)).toEqual({ participants: ['Omar the Great'] });
});
