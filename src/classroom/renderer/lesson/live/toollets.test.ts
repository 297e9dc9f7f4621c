import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { clientApiWorld } from '@/common/login/testing';
import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import type { ToolletMessage } from '../../../common/toollets';
import { onClassroomEvent } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';
import { createImHandler } from './imHandler';
import { testLive } from './testing';

const [TUTOR, MEI, OMAR, LATECOMER] = ['1', '2', '3', '4'] as const;

let scope: EffectScope;
beforeEach(() => {
  setActivePinia(createPinia());
  clientApiWorld();
  scope = effectScope();
});
afterEach(() => scope.stop());

test('each student who was asked answers a tool once each time that it asks', async () => {
  const room = await testLive();
  injector.get(ACCOUNT)!.setAttrs({ userInfo: { userId: TUTOR } });
  useClassroomStore().creatorId = TUTOR;
  const passed: unknown[] = [];
  const handler = scope.run(() => {
    onClassroomEvent('Toollet.onTeacherMessage', ({ meta, data }) => passed.push([meta.messageId, data.value]));
    return createImHandler(room.live);
  })!;
  handler.initListener();

  const ask = (messageId: string, action: 'open' | 'close' = 'open') => {
    const to = [MEI, OMAR].map((participantId) => ({ participantId }));
    return handler.sendToolletMessage({ channel: 'Toollet.studentInput', meta: { toolId: 'quiz', messageId, to, action }, data: {} });
  };
  const answer = (participantId: string, messageId: string, value: string, toolId = 'quiz') => {
    const message: ToolletMessage = { channel: 'Toollet.studentInput', meta: { toolId, messageId, to: 'teacher' }, data: { value } };
    room.raise('onAppDataNotify', { code: 0, result: { data: JSON.stringify(message), sendFrom: { participantId } } });
  };

  await ask('first');
  for (let time = 0; time < 3; time++) answer(MEI, 'first', 'a');
  answer(OMAR, 'first', 'b', 'dice');
  answer(OMAR, 'first', 'b');
  answer(LATECOMER, 'first', 'c');
  answer(MEI, 'made up', 'd');
  await ask('second');
  answer(MEI, 'second', 'e');
  await ask('third', 'close');
  answer(MEI, 'third', 'f');
  expect(passed).toEqual([['first', 'a'], ['first', 'b'], ['second', 'e']]);
});
