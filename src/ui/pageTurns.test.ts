import { afterEach, expect, test, vi } from 'vitest';
import { createApp, effectScope } from 'vue';
import { createMemoryHistory, createRouter } from 'vue-router';
import { usePageTurns } from './pageTurns';

afterEach(() => vi.unstubAllGlobals());

/** A router whose history counts its places, as a window's does. */
async function world() {
  const memory = createMemoryHistory();
  const go = memory.go.bind(memory);
  const push = memory.push.bind(memory);
  const history = { state: { position: 0 } };
  vi.stubGlobal('history', history);
  const move = (by: number) => void (history.state = { position: history.state.position + by });
  memory.push = (...to) => {
    move(1);
    push(...to);
  };
  memory.go = (by, ...rest) => {
    move(by);
    go(by, ...rest);
  };
  const component = {};
  const router = createRouter({
    history: memory,
    routes: [
      { path: '/', component },
      { path: '/chat/:id', component },
      { path: '/slow', component: () => new Promise<never>(() => undefined) },
      { path: '/closed', component, beforeEnter: () => false },
    ],
  });
  await router.push('/');
  await router.push('/chat/1');
  const scope = effectScope();
  const begin = createApp({}).use(router).runWithContext(() => scope.run(usePageTurns)!);
  return { begin, router, scope };
}

type World = Awaited<ReturnType<typeof world>>;

test.each<[string, boolean, (world: World) => unknown]>([
  ['stays', true, () => undefined],
  ['sees the page replace itself', true, ({ router }) => router.replace('/chat/2')],
  ['may not go where they want', true, ({ router }) => router.push('/closed')],
  ['presses again', false, ({ begin }) => void begin()],
  ['goes to another page', false, ({ router }) => router.push('/chat/2')],
  ['goes back', false, ({ router }) => router.back()],
  ['waits for another page', false, ({ router }) => void router.push('/slow')],
  ['closes what has asked', false, ({ scope }) => scope.stop()],
])('whoever %s is led on: %s', async (_, isLed, goOn) => {
  const person = await world();
  const isCurrent = person.begin();
  await goOn(person);
  await new Promise(setImmediate);
  expect(isCurrent()).toBe(isLed);
});
