import type { DrawnLine } from '../../common/drawing';
import type { DrawingBoard } from './board';

const SVG = 'http://www.w3.org/2000/svg';

/** Milliseconds until a shared screen's own picture shows what was drawn over it, and for which a drawer's name stands there. */
const ON_ITS_WAY = 1_500;
const NAMED = 2_000;

/** How a drawer's name stands beside a line: colours as CSS has them, and pixels. */
export interface NameTip {
  colour: string;
  size: number;
  background: string;
}

interface Surroundings {
  nameOf(owner: string): string;
  tip(): NameTip;
}

const create = <Name extends 'svg' | 'polyline' | 'text'>(name: Name) => document.createElementNS(SVG, name);

/** Lays what is drawn over the shared picture in this place, and takes the pointer while there is a tool. */
export function layOver(place: HTMLElement, board: DrawingBoard, { nameOf, tip }: Surroundings): () => void {
  const layer = create('svg');
  Object.assign(layer.style, { position: 'absolute', inset: '0', width: '100%', height: '100%', touchAction: 'none' });
  const lines = new Map<string, SVGPolylineElement>();
  const timers = new Set<ReturnType<typeof setTimeout>>();
  const name = create('text');
  let nameTimer: ReturnType<typeof setTimeout>;
  let [width, height] = [1, 1];

  const after = (delay: number, work: () => void) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      work();
    }, delay);
    timers.add(timer);
  };
  /** The picture of a whole screen shows by itself what lies over it. */
  const isInPicture = (owner: string) => board.drawing.isInPicture && owner !== board.own;
  const at = (points: readonly number[]) => points.map((share, index) => (share * (index % 2 ? height : width)).toFixed(1)).join(' ');

  function sign({ owner, points }: DrawnLine): void {
    const { colour, size, background } = tip();
    const [x, y] = points.slice(-2) as [number, number];
    name.textContent = nameOf(owner);
    name.setAttribute('x', String(x * width));
    name.setAttribute('y', String(y * height));
    const scale = width / (layer.clientWidth || width);
    const style = { fill: colour, fontSize: `${size * scale}px`, paintOrder: 'stroke', stroke: background, strokeWidth: `${6 * scale}px` };
    Object.assign(name.style, style);
    layer.append(name);
    clearTimeout(nameTimer);
    nameTimer = setTimeout(() => name.remove(), NAMED);
  }

  function drawLine({ owner, number, colour, points }: DrawnLine): void {
    const key = `${owner} ${number}`;
    if (isInPicture(owner) || lines.get(key)?.dataset.isOver) return;
    const line = lines.get(key) ?? layer.appendChild(create('polyline'));
    lines.set(key, line);
    // One point alone is a dot.
    line.setAttribute('points', at(points.length === 2 ? [...points, ...points] : points));
    Object.assign(line.style, {
      fill: 'none',
      stroke: `#${colour.toString(16).padStart(6, '0')}`,
      strokeWidth: '4px',
      strokeLinecap: 'round',
      strokeLinejoin: 'round',
      vectorEffect: 'non-scaling-stroke',
    });
  }

  function draw(): void {
    board.lines.forEach(drawLine);
    const known = new Set(board.lines.map(({ owner, number }) => `${owner} ${number}`));
    for (const [key, line] of lines) {
      if (known.has(key)) continue;
      line.remove();
      lines.delete(key);
    }
    layer.style.pointerEvents = board.tool ? 'auto' : 'none';
    layer.style.cursor = board.tool ? 'crosshair' : '';
  }

  /** As the video in the place shows its picture. */
  function follow(): void {
    const video = place.querySelector('video');
    [width, height] = [video?.videoWidth || 16, video?.videoHeight || 9];
    layer.setAttribute('viewBox', `0 0 ${width} ${height}`);
    draw();
  }

  const placeOf = ({ clientX, clientY }: PointerEvent): [number, number] => {
    const point = new DOMPoint(clientX, clientY).matrixTransform(layer.getScreenCTM()!.inverse());
    return [point.x / width, point.y / height];
  };
  layer.addEventListener('pointerdown', (event) => {
    if (event.button) return;
    layer.setPointerCapture(event.pointerId);
    board.press(...placeOf(event));
  });
  // Two dots are no double-click on the picture.
  layer.addEventListener('dblclick', (event) => event.stopPropagation());
  layer.addEventListener('pointermove', (event) => board.move(...placeOf(event)));
  layer.addEventListener('lostpointercapture', () => {
    // A long line goes on as the next one.
    const drawn = board.lines.filter(({ owner }) => owner === board.own);
    board.release();
    if (!board.drawing.isInPicture) return;
    after(ON_ITS_WAY, () => {
      for (const { owner, number } of drawn) {
        const line = lines.get(`${owner} ${number}`);
        if (!line) continue;
        line.setAttribute('points', '');
        line.dataset.isOver = 'true';
      }
    });
  });

  /** Parts of lines that the next picture shows: there may be any number of them between two. */
  let parts: DrawnLine[] = [];
  let frame = 0;
  function drawParts(): void {
    for (const line of new Set(parts.map((part) => board.line(part)))) if (line) drawLine(line);
    const last = parts.findLast(({ owner }) => owner !== board.own);
    if (last) sign(last);
    parts = [];
  }

  const end = board.onChange((notice) => {
    if (!('drawn' in notice)) return draw();
    if (parts.push(notice.drawn) === 1) frame = requestAnimationFrame(drawParts);
  });
  place.addEventListener('resize', follow, true);
  place.append(layer);
  follow();

  return () => {
    end();
    cancelAnimationFrame(frame);
    for (const timer of timers) clearTimeout(timer);
    clearTimeout(nameTimer);
    place.removeEventListener('resize', follow, true);
    layer.remove();
  };
}
