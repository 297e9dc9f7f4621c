import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { clientApiWorld } from '@/common/login/testing';
import { ACCOUNT } from '@/framework/common/account';
import { BI_REPORTER } from '@/framework/common/reporter';
import { injector } from '@/framework/renderer';
import type { LiveMember } from '../../../common/live';
import { useClassroomStore } from '../../server/store';
import { createImHandler, type ImHandler } from './imHandler';
import { testLive, type TestLive } from './testing';

const [TUTOR, OWN, OTHER] = ['1', '2', '3'];

let scope: EffectScope;
let room: TestLive;
let store: ReturnType<typeof useClassroomStore>;
let handler: ImHandler;

const member = (participantId: string, name: string) =>
  ({ participantId, extensions: { _nickname_media_service_: name, _imageUrl_media_service_: '' }, askStatus: 'disconnect' }) as LiveMember;

beforeEach(async () => {
  setActivePinia(createPinia());
  clientApiWorld();
  injector.register(BI_REPORTER, { report: vi.fn() }, { overwrite: true });
  injector.get(ACCOUNT)!.setAttrs({ userInfo: { userId: OWN, nickName: 'Mei' } });
  scope = effectScope();
  store = useClassroomStore();
  store.$patch({ creatorId: TUTOR, groupId: 'class', msgStudentList: [member(OWN!, 'Mei'), member(OTHER!, 'Omar')] });
  room = await testLive();
  handler = scope.run(() => createImHandler(room.live))!;
  handler.initListener();
});
afterEach(() => scope.stop());

let count = 0;
const hear = (sender: string | undefined, body: object) =>
  room.raise('onImTextMessage', { msgId: String(++count), sender: `class/${sender}`, body: JSON.stringify(body) });
const hearCommand = (sender: string | undefined, name: string, command: object) => hear(sender, { extras: { [name]: JSON.stringify(command) } });
const lines = () => store.msgContainer.map(({ userName, msgContent, command }) => `${userName}: ${command ?? msgContent}`);

test('texts are shown as they were typed, under the names of those who wrote them', () => {
  hear(TUTOR, { content: 'a<b>', fromNickName: 'Lena' });
  hear(OTHER, { content: 'c', fromNickName: 'Tutor' });
  hear('9', { content: 'd' });
  hear(OWN, { content: 'an echo' });
  room.raise('onImTextMessage', { msgId: 'x', sender: `elsewhere/${OTHER}`, body: '{"content":"e"}' });
  room.raise('onImTextMessage', { msgId: 'y', sender: `class/${OTHER}`, body: 'no JSON' });
  expect(lines()).toEqual(['KVT_Liveportal_Teacher: a<b>', 'Omar: c', 'KVT_Liveportal_No_NickName: d']);
});

test('who writes without end is heard no more often than people write, and keeps nobody else from being heard', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  for (let number = 0; number < 1000; number++) hear(OTHER, { content: 'a' });
  hear(TUTOR, { content: 'b' });
  expect(lines()).toEqual([...Array<string>(10).fill('Omar: a'), 'KVT_Liveportal_Teacher: b']);
  vi.useRealTimers();
});

test('only the tutor praises, everybody names only themselves, and sign-ins come from the room', () => {
  hearCommand(OTHER, 'praisestudent', { uid: OWN });
  hearCommand(OTHER, 'modifyName', { uid: OWN, userName: 'Nobody' });
  hearCommand(OTHER, 'modifyName', { uid: TUTOR, userName: 'Nobody' });
  const data = JSON.stringify({ command: 'instruction', attr: { type: 'callroll', action: 'START' } });
  room.raise('onAppDataNotify', { code: 0, result: { data, sendFrom: { participantId: OTHER! } } });
  room.raise('onImCustomMessage', { msgId: 'z', sender: `class/${OTHER}`, content: JSON.stringify({ command: 'forceagree', userId: OWN }) });
  expect([lines(), store.callRoll, store.forceagreeStatus]).toEqual([[], {}, false]);

  hearCommand(TUTOR, 'praisestudent', { uid: OTHER });
  hearCommand(OTHER, 'modifyName', { uid: OTHER, userName: 'Omar the Great' });
  hearCommand(OTHER, 'sendgift', { userName: 'Somebody' });
  room.raise('onAppDataNotify', { code: 0, result: { data } });
  expect(lines()).toEqual(['Omar: praisestudent', 'Omar the Great: sendgift']);
  expect(store.callRoll).toMatchObject({ action: 'START' });
});

test('a text that is lost is marked and sent again under its id; gifts show only once they are sent', async () => {
  vi.useFakeTimers();
  room.answers.sendImMsg = [{ result: 100_001 }, { result: 1 }] as never;
  await handler.sendMsg('a<b');
  const [lost] = store.msgContainer;
  expect(lost).toMatchObject({ messageStatus: 'sending', messageTimer: expect.anything() });
  vi.advanceTimersByTime(3000);
  expect(lost!.messageTimer).toBeNull();
  vi.useRealTimers();
  await handler.sendMsg(lost!.msgContent!, lost!.messageId);
  expect(store.msgContainer).toMatchObject([{ msgContent: 'a<b', messageStatus: 'success' }]);
  const ids = room.called('sendImMsg').map(([message]) => (message as { id: string }).id);
  expect(ids[0]).toBe(ids[1]);

  room.answers.sendImMsg = [{ result: 403 }] as never;
  await handler.sendMsgForPhone({ sendgift: { userName: 'Mei' } });
  expect(store.msgContainer).toHaveLength(1);
});
