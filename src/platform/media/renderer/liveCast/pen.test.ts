import { expect, it } from 'vitest';
import type { PageLine } from '@/platform/socket/renderer/connection';
import { SCREEN_DRAWING } from '../../common/screenDrawing';
import { penCalls } from './pen';

type Listener = (...args: unknown[]) => void;

const AREA = { x: 0, y: 0, width: 1600, height: 900 };
const RED = 0xff0000;

async function begin() {
  const sent: [name: string, ...args: unknown[]][] = [];
  let point: Listener = () => undefined;
  const line = {
    send: ({ name }: { name: string }, ...args: unknown[]) => void sent.push([name, ...args]),
    on: (_channel: unknown, listener: Listener) => ((point = listener), () => (point = () => undefined)),
  };
  const pen = penCalls(() => line as unknown as PageLine);
  const request = { allCanAnnotate: 0 as const, annotateUserIds: [], shareScreenId: AREA };
  expect(await new Promise((done) => pen.startShareAnnotation(request, done))).toMatchObject({ code: 0, result: {} });
  return {
    pen,
    /** What the screen was told of lines since the last time. */
    changes: () => sent.splice(0).flatMap(([name, notice]) => (name === SCREEN_DRAWING.CHANGE.name ? [notice] : [])),
    draw: (...places: [x: number, y: number][]) => {
      point('press', ...places[0]!);
      for (const place of places.slice(1)) point('move', ...place);
      point('release', ...places.at(-1)!);
    },
  };
}

it('draws, erases what the pointer comes near, and clears', async () => {
  const { pen, changes, draw } = await begin();
  pen.drawAnnotation(RED, 4);
  changes();
  draw([0.1, 0.1], [0.2, 0.1]);
  draw([0.8, 0.8]);
  // Beside the picture there is nothing to draw on.
  draw([1.2, 0.5]);
  const line = (number: number, ...points: number[]) => ({ drawn: { owner: '0', number, colour: RED, points } });
  const drawn = changes() as ReturnType<typeof line>[];
  const [first, , second] = drawn.map((notice) => notice.drawn.number) as [number, number, number];
  expect(drawn).toEqual([line(first, 0.1, 0.1), line(first, 0.2, 0.1), line(second, 0.8, 0.8)]);

  pen.clearAnnotation('', '');
  changes();
  draw([0.5, 0.5], [0.201, 0.101]);
  expect(changes()).toEqual([{ gone: [{ owner: '0', number: first }] }]);
  await new Promise((done) => pen.clearAnnotations({ clearType: 0 }, done));
  expect(changes()).toEqual([{ gone: [{ owner: '0', number: second }] }]);
});

it('draws what has no end as lines that go on from each other', async () => {
  const { pen, changes, draw } = await begin();
  pen.drawAnnotation(RED, 4);
  changes();
  draw(...Array.from({ length: 12_000 }, (_, at): [number, number] => [at / 12_000, 0.5]));
  const lines = new Map<number, number[]>();
  for (const { drawn } of changes() as { drawn: { number: number; points: number[] } }[]) {
    lines.set(drawn.number, [...(lines.get(drawn.number) ?? []), ...drawn.points]);
  }
  const parts = [...lines.values()];
  expect(Math.max(...parts.map(({ length }) => length))).toBeLessThan(20_000);
  expect(parts.slice(1).map((points) => points.slice(0, 2))).toEqual(parts.slice(0, -1).map((points) => points.slice(-2)));
  expect(parts.at(-1)!.at(-2)).toBeCloseTo(1, 3);
});

it('leaves the pointer alone without a tool, and after the end', async () => {
  const { pen, changes, draw } = await begin();
  draw([0.1, 0.1], [0.2, 0.1]);
  expect(changes()).toEqual([]);
  pen.drawAnnotation(RED, 4);
  await new Promise((done) => pen.endShareAnnotation({}, done));
  changes();
  draw([0.1, 0.1], [0.2, 0.1]);
  expect(changes()).toEqual([]);
});
