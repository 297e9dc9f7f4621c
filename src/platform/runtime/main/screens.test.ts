import { expect, test } from 'vitest';
import { TAKEN } from './browser';
import { ComputerScreens } from './screens';
import { words, type X11Session } from './x11Session';

/** A desktop with these windows, the front one last, as window managers list them. */
function desktop(windows: Record<number, { name: string; states?: number[]; type?: number }>) {
  const atoms = ['_NET_WM_STATE_HIDDEN', '_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_WINDOW_TYPE_DOCK', '_NET_WM_WINDOW_TYPE_DESKTOP'];
  const titles = new Map<number, Buffer>(Object.entries(windows).map(([id, { name }]) => [Number(id), Buffer.from(name)]));
  const session = {
    root: 1,
    atom: (name: string) => atoms.indexOf(name) + 1,
    read: async (id: number, name: string) => {
      if (name === '_NET_CLIENT_LIST_STACKING') return words(...Object.keys(windows).map(Number));
      if (name === '_NET_WM_STATE') return words(...(windows[id]!.states ?? []));
      if (name === '_NET_WM_WINDOW_TYPE') return words(windows[id]!.type ?? 0);
      return titles.get(id) ?? Buffer.alloc(0);
    },
    write: (id: number, _name: string, _type: string, data: Buffer) => void titles.set(id, data),
    client: {
      GetGeometry: (_id: number, answer: (error: null, size: object) => void) => answer(null, { width: 800, height: 600 }),
      TranslateCoordinates: (...args: unknown[]) => (args.at(-1) as (error: null, place: object) => void)(null, { destX: 100, destY: 50 }),
    },
  } as unknown as X11Session;
  const page = { send: async () => ({ screenInfos: [{ devicePixelRatio: 2 }] }) };
  const screens = new ComputerScreens({
    session: async () => session,
    windows: async () => session,
    page: () => page as never,
    ownWindows: async () => new Map([[7, 3]]),
    origin: () => '',
  });
  return { screens, titleOf: (id: number) => titles.get(id)?.toString() };
}

test('windows that can be seen are listed, the front one first, in the size that pages know', async () => {
  const bars = { 8: { name: 'Bar', states: [2] }, 10: { name: 'Panel', type: 3 }, 11: { name: 'Wallpaper', type: 4 } };
  const { screens } = desktop({ 5: { name: 'Editor' }, 6: { name: 'Hidden', states: [1] }, 7: { name: 'Orvane' }, 9: { name: '' }, ...bars });
  const place = { x: 50, y: 25, width: 400, height: 300, scale: 2 };
  expect(await screens.listWindows()).toEqual([{ id: 7, name: 'Orvane', windowId: 3, ...place }, { id: 5, name: 'Editor', ...place }]);
});

test('a window bears the name that the browser takes only while it is offered', async () => {
  const { screens, titleOf } = desktop({ 5: { name: 'Editor' } });
  const end = await screens.offerWindow(5);
  expect(titleOf(5)).toBe(TAKEN);
  end!();
  expect(titleOf(5)).toBe('Editor');
  expect(await screens.offerWindow(6)).toBeUndefined();
});
