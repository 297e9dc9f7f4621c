export type Point = readonly [x: number, y: number];
export type Stroke = readonly [from: Point, to: Point];

function distanceTo([x, y]: Point, [[fromX, fromY], [toX, toY]]: Stroke): number {
  const [across, down] = [toX - fromX, toY - fromY];
  const length = across ** 2 + down ** 2;
  const share = length && Math.max(0, Math.min(1, ((x - fromX) * across + (y - fromY) * down) / length));
  return Math.hypot(fromX + share * across - x, fromY + share * down - y);
}

/** On which side of the stroke the point lies. */
const sideOf = ([x, y]: Point, [[fromX, fromY], [toX, toY]]: Stroke): number =>
  Math.sign((toX - fromX) * (y - fromY) - (toY - fromY) * (x - fromX));

const areCrossing = (a: Stroke, b: Stroke): boolean =>
  sideOf(a[0], b) * sideOf(a[1], b) < 0 && sideOf(b[0], a) * sideOf(b[1], a) < 0;

/** Whether a line, given by its points across and down in turn, comes as near as this to a stroke, or crosses it. */
export function comesNear(line: readonly number[], stroke: Stroke, reach: number): boolean {
  for (let at = 0; at < line.length; at += 2) {
    const point: Point = [line[at]!, line[at + 1]!];
    const before: Point = at ? [line[at - 2]!, line[at - 1]!] : point;
    const part: Stroke = [before, point];
    if (areCrossing(part, stroke) || distanceTo(point, stroke) < reach || stroke.some((end) => distanceTo(end, part) < reach)) return true;
  }
  return false;
}
