import { createPinia, setActivePinia } from 'pinia';
import { vi } from 'vitest';
import { effectScope } from 'vue';
import { clientApiWorld } from '@/common/login/testing';
import type { LiveCastCalls, LiveCastEvents, LiveCastInitInfo, LiveCastResult } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { createLivecastRTCUtils } from './livecastRTCUtils';

/** A lesson's way to a media client module that answers everything with success, unless `answers` says otherwise. */
export async function testLive() {
  const handlers = new Map<string, ((...args: unknown[]) => void)[]>();
  /** By call; each answer is used once, and the last one stays. */
  const answers: Partial<Record<keyof LiveCastCalls, LiveCastResult[]>> = {};
  /** How many there are. */
  const devices = { getVideoDevices: 1, getAudioRecordingDevices: 1 };
  const calls: [name: string, ...args: unknown[]][] = [];

  const answerTo = (name: keyof LiveCastCalls): LiveCastResult => {
    const [next = { code: 0 }, ...others] = answers[name] ?? [];
    if (others.length) answers[name] = others;
    return next;
  };
  const cast = new Proxy({} as LiveCastCalls, {
    get:
      (_target, name: keyof LiveCastCalls) =>
      (...args: unknown[]) => {
        const callback = args.find((arg) => typeof arg === 'function') as ((answer: LiveCastResult) => void) | undefined;
        if (name.startsWith('on')) {
          handlers.set(name, [...(handlers.get(name) ?? []), callback as never]);
          return undefined;
        }
        calls.push([name, ...args.filter((arg) => arg !== callback)]);
        if (name in devices) return Array.from({ length: devices[name as keyof typeof devices] });
        if (name === 'getMsgUUID') return crypto.randomUUID();
        void Promise.resolve().then(() => callback?.(answerTo(name)));
        return undefined;
      },
  });
  const live = createLivecastRTCUtils({ open: () => cast, setLogConfig: vi.fn() });
  live.init({} as LiveCastInitInfo);
  await live.initRtc();
  calls.length = 0;

  return {
    live,
    devices,
    answers,
    calls,
    called: (name: keyof LiveCastCalls) => calls.filter(([each]) => each === name).map(([, ...args]) => args),
    raise<Name extends keyof LiveCastEvents>(name: Name, ...args: LiveCastEvents[Name]): void {
      for (const handler of handlers.get(name) ?? []) handler(...args);
    },
  };
}

export type TestLive = Awaited<ReturnType<typeof testLive>>;

/** A lesson's window with an empty store, for the part that `make` gives it. Until `end` only the test lets time pass. */
export async function testLesson() {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  clientApiWorld();
  const scope = effectScope();
  return {
    room: await testLive(),
    store: useClassroomStore(),
    make: <Part>(create: () => Part): Part => scope.run(create)!,
    end(): void {
      scope.stop();
      vi.useRealTimers();
    },
  };
}
