import { beforeEach, expect, test, vi } from 'vitest';
import type { LiveMember } from '../../../common/live';
import { createImHandler } from '../live/imHandler';
import { testLesson, type TestLive } from '../live/testing';
import { createQuestions, type Questions } from './questions';

const toasts = vi.hoisted(() => [] as string[]);
vi.mock('@/ui/toast', () => ({ toast: (text: string) => toasts.push(text) }));

const TUTOR = '1';

let room: TestLive;
let questions: Questions;

beforeEach(async () => {
  toasts.length = 0;
  const lesson = await testLesson();
  room = lesson.room;
  lesson.store.$patch({ creatorId: TUTOR, teacherInfo: { participantId: TUTOR } as LiveMember });
  lesson.make(() => {
    const handler = createImHandler(room.live);
    handler.initListener();
    questions = createQuestions(handler);
  });
  return lesson.end;
});

function hear(meta: object, sender = TUTOR, late?: number): void {
  const data = JSON.stringify({ channel: 'Toollet.studentInput', meta: { to: 'students', toolId: '7', ...meta }, data: { questionId: 'q' } });
  room.raise('onAppDataNotify', { code: 0, result: { data, sendFrom: { participantId: sender }, late } });
}
const kinds = () => Object.entries(questions.open).flatMap(([kind, question]) => (question ? [kind] : []));
const sent = () => room.called('sendAppDataReq').map(([request]) => request as { msgId: string; targetParticipants: object[]; data: string });

test('only the tutor asks; a question takes the place of others, and closing leaves pictures and links', () => {
  hear({ action: 'open', type: 'select', timeLimit: '60000' }, '2');
  hear({ action: 'open', type: 'constructor' });
  expect(kinds()).toEqual([]);
  const asked = ['text', 'select', 'file', 'select', 'text'].map((type) => {
    hear({ action: 'open', type, timeLimit: '60000' });
    return kinds().sort().join();
  });
  expect(asked).toEqual(['text', 'select', 'file', 'file,select', 'file,text']);
  hear({ action: 'close' });
  expect([kinds(), toasts]).toEqual([['file'], ['KVT_Toollets_CloseTest']]);
});

test('an answer that failed is sent again under its id, without the time that has passed', async () => {
  hear({ action: 'open', type: 'text', timeLimit: '2000' });
  room.answers.sendAppDataReq = [{ code: 500 }, { code: 0 }];
  await questions.answer('text', { value: 'a' });
  vi.advanceTimersByTime(5000);
  await questions.answer('text', { value: 'a' });
  expect([kinds(), toasts]).toEqual([[], ['KVT_Toollets_Failure', 'KVT_Toollets_Success']]);
  const [first, second] = sent();
  expect(second).toEqual(first);
  expect(first!.targetParticipants).toEqual([{ participantId: TUTOR }]);
  expect(JSON.parse(first!.data)).toMatchObject({ meta: { toolId: '7', to: 'teacher' }, data: { questionId: 'q', value: 'a' } });
});

test('what comes too late is not sent, also by whoever has heard of it late', async () => {
  hear({ action: 'open', type: 'select', timeLimit: '60000' }, TUTOR, 58);
  vi.advanceTimersByTime(2000);
  await questions.answer('select', { selected: ['A'] });
  expect([kinds(), toasts, sent()]).toEqual([[], ['KVT_Toollets_EndTest'], []]);
});
