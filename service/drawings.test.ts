import { expect, test } from 'vitest';
import type { DrawingNotice } from '@/platform/media/common/drawing';
import { Drawings } from './drawings';

const ROOM = 'room';
const ANN = { uid: '2', rights: 17 };
const BEN = { uid: '4', rights: 17 };
const HOST = { uid: '6', rights: 63 };

const PERMISSION = { allCanAnnotate: 1 as const, annotateUserIds: [] };
const SETTINGS = {
  creator: 'host',
  creatorDeviceId: 'pc',
  isInPicture: 0 as const,
  annotatePermission: { ownerPermission: 63, chairmanPermission: 63, otherPermission: 17, permissionSettings: PERMISSION },
};

/** One line of each. */
function scribble() {
  const told: [notice: DrawingNotice, but?: string][] = [];
  const drawings = new Drawings((_room, ...notice) => told.push(notice));
  drawings.begin(ROOM, SETTINGS);
  for (const drawer of [ANN, BEN, HOST]) drawings.draw(ROOM, drawer, { number: 1, colour: 0xff0000, points: [0, 0.5] });
  return { drawings, told, owners: () => drawings.of(ROOM)?.lines.map(({ owner }) => owner) };
}

test('a line grows, and all but its drawer hear of each part', () => {
  const { drawings, told } = scribble();
  drawings.draw(ROOM, ANN, { number: 1, colour: 0xff0000, points: [0.1, 0.6] });
  expect(drawings.of(ROOM)!.lines[0]).toEqual({ owner: ANN.uid, number: 1, colour: 0xff0000, points: [0, 0.5, 0.1, 0.6] });
  expect(told.at(-1)).toEqual([{ drawn: { owner: ANN.uid, number: 1, colour: 0xff0000, points: [0.1, 0.6] } }, ANN.uid]);
});

test.each([
  ['clears the own lines', ANN, 0, true, ['4', '6']],
  ['may not clear those of others', ANN, 1, false, ['2', '4', '6']],
  ['may not clear all', ANN, 2, false, ['2', '4', '6']],
  ['clears what others have drawn', HOST, 1, true, ['6']],
  ['clears all', HOST, 2, true, []],
])('somebody %s', (_what, drawer, clearType, isDone, left) => {
  const { drawings, owners } = scribble();
  expect([drawings.clear(ROOM, drawer, clearType), owners()]).toEqual([isDone, left]);
});

test.each([
  ['the own line', ANN, '2', true],
  ["nobody else's", ANN, '4', false],
  ["anybody's, for the host", HOST, '4', true],
])('erases %s', (_whose, drawer, owner, isDone) => {
  const { drawings, owners } = scribble();
  expect(drawings.erase(ROOM, drawer, { owner, number: 1 })).toBe(isDone);
  expect(owners()?.includes(owner)).toBe(!isDone);
});

test.each([[[0.5]], [[]], [[0.5, 1.1]], [[0.5, Number.NaN]], ['0.5']])('takes no line through %j', (points) => {
  const { drawings } = scribble();
  expect(() => drawings.draw(ROOM, ANN, { number: 2, colour: 0, points: points as number[] })).toThrow();
});

test('a line ends where pages would take long to draw it; the next one goes on', () => {
  const { drawings } = scribble();
  const points = Array<number>(1000).fill(0.5);
  const draw = (number: number) => drawings.draw(ROOM, BEN, { number, colour: 0, points });
  for (let part = 0; part < 20; part++) draw(2);
  expect(() => draw(2)).toThrow();
  draw(3);
  expect(drawings.of(ROOM)!.lines.map((line) => line.points.length)).toEqual([2, 2, 2, 20_000, 1000]);
});
