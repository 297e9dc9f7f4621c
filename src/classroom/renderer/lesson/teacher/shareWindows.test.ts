import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, nextTick, reactive, ref, type EffectScope } from 'vue';
import { SHARE } from '@/common/offers/share';
import type { Surface } from '@/platform/media/common/screens';
import type { Channel } from '@/platform/runtime/common/channel';
import { CLASSROOM_MAIN_EVENTS } from '../../../common/messages';
import { testLive, type TestLive } from '../live/testing';
import { useShareWindows } from './shareWindows';
import type { ShareChoice, TeacherSharing } from './sharing';

type Listener = (...args: unknown[]) => unknown;

const { sent, heard } = vi.hoisted(() => ({ sent: [] as unknown[][], heard: new Map<string, Listener>() }));
vi.mock('@/platform/runtime/renderer', () => ({
  runtime: {
    send: ({ name }: Channel, ...args: unknown[]) => void sent.push([name, ...args]),
    ask: async () => true,
    on: ({ name }: Channel, listener: Listener) => {
      heard.set(name, listener);
      return () => heard.delete(name);
    },
  },
}));

const screens = [0, 1000].map((x) => ({ id: x, x, y: 0, width: 1000, height: 800 })) as Surface[];
const SLIDES = { id: 7, x: 1200, y: 100, width: 300, height: 300 } as Surface;

let scope: EffectScope;
let room: TestLive;
let sharing: TeacherSharing;

beforeEach(async () => {
  setActivePinia(createPinia());
  sent.length = 0;
  room = await testLive();
  sharing = reactive({ screens, shared: undefined, stopShare: async () => void (sharing.shared = undefined) }) as unknown as TeacherSharing;
  scope = effectScope();
  scope.run(() => useShareWindows({ live: room.live, sharing, camera: { handleAudioOrVideo: vi.fn() }, toolList: ref([]), clock: ref() }));
});
afterEach(() => scope.stop());

async function share(shareType: ShareChoice['shareType'], shareObject: Surface): Promise<void> {
  sharing.shared = { shareType, shareObject };
  await vi.waitFor(() => expect(shown()).toContain('bar'));
}
const shown = () => sent.flatMap(([name, which]) => (name === SHARE.SHOW.name ? [which] : []));
const buttons = () => {
  const look = sent.findLast(([, which]) => which === 'bar')![3] as { buttons: { name: string }[] };
  return look.buttons.map(({ name }) => name);
};

test("beside a shared window stands a bar on that window's screen, and nothing to draw with", async () => {
  await share('windows', SLIDES);
  expect(sent.find(([, which]) => which === 'bar')![2]).toEqual({ x: 1296, y: -1, width: 408, height: 92 });
  await nextTick();
  expect([shown().includes('box'), buttons()]).toEqual([false, ['audio', 'video']]);
});

test('the bar ends the sharing, and with it goes everything around the screen', async () => {
  await share('screen', screens[1]!);
  await vi.waitFor(() => expect(buttons()).toContain('marker'));
  await heard.get(SHARE.MESSAGE.name)!('marker');
  await nextTick();
  expect(shown()).toContain('band');
  sent.length = 0;
  await heard.get(SHARE.MESSAGE.name)!('stop');
  await nextTick();
  expect(sent.slice(0, 2)).toEqual([[SHARE.HIDE.name], [CLASSROOM_MAIN_EVENTS.SHOW.name]]);
  expect(shown()).toEqual([]);
  expect(room.called('endShareAnnotation')).toHaveLength(1);
});
