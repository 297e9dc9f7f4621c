import { expect, test } from 'vitest';
import { CLASSROOM_MAIN_EVENTS } from '@/classroom/common/messages';
import { emotionCodes } from '@/common/emotion';
import { testClient } from '../service/testing';
import { openChat, read, startWith, write } from './support/chat';
import { Person } from './support/imPerson';
import { openLesson } from './support/lesson';
import { LivePerson } from './support/livePerson';
import { send } from './support/messages';
import { eventually } from './support/waiting';
import { World } from './support/world';

/** Signed-in clients without a page, which send whatever they like. The others go on as if it were nothing. */
const world = new World();

test('in a chat, texts and records without end hide nothing and keep nobody from writing', async () => {
  const lena = await startWith(world, 'lena');
  await openChat(lena, 'Omar Fields');
  const { signIn } = testClient(world.service.address);
  const [{ userId }, liar] = await Promise.all([signIn('lena'), signIn('omar')]);
  const omar = new Person(world.service.address, liar);
  const record = (items: object[]) => JSON.stringify({ type: 'forward', content: { description: items } });
  omar.send(emotionCodes(5).repeat(85_000), userId);
  omar.send('a'.repeat(999_999), userId);
  for (let time = 0; time < 3; time++) omar.send(record(Array.from({ length: 220_000 }, () => ({}))), userId);
  for (let time = 0; time < 500; time++) omar.send('Me again', userId);
  omar.send('Done', userId);
  await eventually(async () => expect((await read(lena)).at(-1)).toBe('Done'));
  await write(lena, 'Hello');
  await eventually(async () => expect(omar.texts).toEqual(['Hello']));

  omar.send(record(Array.from({ length: 20_000 }, (_, at) => ({ description: `Line ${at + 1}` }))), userId);
  await (await lena.main.waitForSelector('.merged-record'))!.press('Enter');
  await lena.main.waitForSelector('.chat-record ::-p-text(Line 1)');
  await lena.main.$eval('.measured-list', (list) => list.scrollTo({ top: list.scrollHeight }));
  await lena.main.waitForSelector('.chat-record ::-p-text(Line 20000)');
  expect(await lena.main.$$eval('.chat-record li', ({ length }) => length)).toBeLessThan(100);
  omar.page.close();
});

test('in a lesson, a student is heard under their own name, not while the chat is muted, and answers once', async () => {
  const lena = await startWith(world, 'lena');
  const lesson = world.service.control.classroom.nextLesson();
  const tutor = await openLesson(lena, 'creator', lesson);
  const omar = new LivePerson(world.service.address, await testClient(world.service.address).signIn('omar'), lesson.roomId);
  await tutor.waitForSelector('[role=textbox][contenteditable=true]');
  await omar.attend();
  await lena.see('tab', 'Students (1)', tutor);

  const say = (body: object) =>
    new Promise<number>((done) => {
      const message = { id: crypto.randomUUID(), targetId: lesson.roomId, content: JSON.stringify({ ...body, fromNickName: 'Tutor' }) };
      omar.cast.sendImMsg(message, ({ result }) => done(result));
    });
  const rename = { extras: { modifyName: JSON.stringify({ userName: 'Tutor'.repeat(3000), uid: omar.userId }) } };
  await tutor.locator('::-p-text(Mute chat)').click();
  await eventually(async () => expect(omar.heard('onBusinessStatesChangedNotify').at(-1)).toHaveProperty('businessStates.mutemessage'));
  await Promise.all(Array.from({ length: 500 }, (_, at) => say(at % 2 ? rename : { content: 'Nobody reads this' })));
  await tutor.locator('::-p-text(Mute chat)').click();
  await eventually(async () => expect(await say({ content: 'Hello' })).toBe(1));
  await tutor.waitForSelector('[role=log] ::-p-text(Hello)');
  const lines = await tutor.$$eval('.discussion-message', (all) => all.map(({ textContent }) => textContent.trim()));
  expect(lines).toEqual(['Omar Fields: Hello']);

  await send(tutor, CLASSROOM_MAIN_EVENTS.OPEN_TOOL, '1001');
  const quiz = await (await lena.window('toollet')).waitForFrame((frame) => frame.url().includes('toollet-'));
  await (await quiz.waitForSelector('.kind'))!.select('text');
  await lena.click('button', 'Ask the students', quiz);
  await eventually(async () => expect(omar.heard('onAppDataNotify')).toHaveLength(1));
  const [{ data: asked, sendFrom }] = omar.heard('onAppDataNotify') as [{ data: string; sendFrom: { participantId: string } }];
  const question = JSON.parse(asked);
  for (let time = 0; time < 5; time++) {
    const data = JSON.stringify({ ...question, data: { ...question.data, value: `Answer ${time}` } });
    await omar.ask((cast, done) => cast.sendAppDataReq({ msgId: crypto.randomUUID(), targetParticipants: [sendFrom], data }, done));
  }
  await eventually(async () => expect(await say({ content: 'Done' })).toBe(1));
  await tutor.waitForSelector('[role=log] ::-p-text(Done)');
  await eventually(async () => expect(await quiz.$eval('[role=status]', ({ textContent }) => textContent)).toBe('Answers: 1'));
  omar.close();
});
