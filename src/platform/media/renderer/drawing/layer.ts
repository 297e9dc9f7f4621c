import type { DrawnLine } from '../../common/drawing';
import type { DrawingBoard } from './board';

const SVG = 'http://www.w3.org/2000/svg';

/** Milliseconds until a shared screen's own picture shows what was drawn over it, and for which a drawer's name stands there. */
const ON_ITS_WAY = 1_500;
const NAMED = 2_000;
/** Pixels. */
const WIDTH = 4;
/** Points in one stroke: a long one that crosses itself takes far longer than its parts. */
const STROKE = 100;
/** Pixels of lines in one frame, where each point counts as some more. What there is beyond that comes with the next ones. */
const MOST_INK = 250_000;
const POINT = 20;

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

/**
 * Lays what is drawn over the shared picture in this place, and takes the pointer while there is a tool. Lines stay on a canvas
 * as they come: people may draw for hours, and nobody's lines keep the others from drawing.
 */
export function layOver(place: HTMLElement, board: DrawingBoard, { nameOf, tip }: Surroundings): () => void {
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d')!;
  const layer = document.createElementNS(SVG, 'svg');
  for (const { style } of [canvas, layer]) Object.assign(style, { position: 'absolute', inset: '0', width: '100%', height: '100%' });
  Object.assign(canvas.style, { objectFit: 'contain', pointerEvents: 'none' });
  layer.style.touchAction = 'none';
  /** Lines that are to be drawn, from which of their numbers on. */
  const waiting = new Map<DrawnLine, number>();
  /** Own ones that the picture shows by now. */
  const over = new WeakSet<DrawnLine>();
  /** Something on the canvas has gone. */
  let isOutdated = false;
  let frame = 0;
  const timers = new Set<ReturnType<typeof setTimeout>>();
  const name = document.createElementNS(SVG, 'text');
  let nameTimer: ReturnType<typeof setTimeout>;
  /** Whose name is to stand there. */
  let newest: DrawnLine | undefined;
  let [width, height] = [1, 1];

  const after = (delay: number, work: () => void) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      work();
    }, delay);
    timers.add(timer);
  };
  const isOwn = ({ owner }: DrawnLine) => owner === board.own;
  /** The picture of a whole screen shows by itself what lies over it. */
  const isShown = (line: DrawnLine) => !over.has(line) && (isOwn(line) || !board.drawing.isInPicture);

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

  /** Draws a line on from one of its points. Gives the point to which, and what it took. */
  function drawOn({ colour, points }: DrawnLine, from: number): { to: number; ink: number } {
    const to = Math.min(from + 2 * STROKE, points.length - 2);
    const at = (index: number) => [points[index]! * canvas.width, points[index + 1]! * canvas.height] as const;
    let [x, y] = at(from);
    let ink = POINT;
    pen.strokeStyle = `#${colour.toString(16).padStart(6, '0')}`;
    pen.beginPath();
    pen.moveTo(x, y);
    // One point alone is a dot.
    if (from === to) pen.lineTo(x + 0.1, y);
    for (let index = from + 2; index <= to; index += 2) {
      const [nextX, nextY] = at(index);
      ink += Math.abs(nextX - x) + Math.abs(nextY - y) + POINT;
      [x, y] = [nextX, nextY];
      pen.lineTo(x, y);
    }
    pen.stroke();
    return { to, ink };
  }

  function drawSome(): void {
    frame = 0;
    if (isOutdated && !waiting.size) {
      isOutdated = false;
      pen.clearRect(0, 0, canvas.width, canvas.height);
      for (const line of board.lines) if (isShown(line)) waiting.set(line, 0);
    }
    let left = MOST_INK;
    for (const [line, from] of waiting) {
      if (left <= 0) break;
      waiting.delete(line);
      // It may have gone meanwhile.
      if (board.line(line) !== line) continue;
      let drawn = { to: from, ink: 0 };
      do {
        drawn = drawOn(line, drawn.to);
        left -= drawn.ink;
      } while (drawn.to < line.points.length - 2 && left > 0);
      if (drawn.to < line.points.length - 2) waiting.set(line, drawn.to);
    }
    if (newest) sign(newest);
    newest = undefined;
    if (waiting.size || isOutdated) drawSoon();
  }

  function drawSoon(): void {
    frame ||= requestAnimationFrame(drawSome);
  }

  function drawAnew(): void {
    isOutdated = true;
    drawSoon();
  }

  /** As the video in the place shows its picture. */
  function follow(): void {
    const video = place.querySelector('video');
    [width, height] = [video?.videoWidth || 16, video?.videoHeight || 9];
    layer.setAttribute('viewBox', `0 0 ${width} ${height}`);
    const scale = devicePixelRatio * Math.min(place.clientWidth / width, place.clientHeight / height);
    [canvas.width, canvas.height] = [Math.round(scale * width), Math.round(scale * height)];
    Object.assign(pen, { lineWidth: WIDTH * devicePixelRatio, lineCap: 'round', lineJoin: 'round' });
    waiting.clear();
    drawAnew();
  }

  function takePointer(): void {
    layer.style.pointerEvents = board.tool ? 'auto' : 'none';
    layer.style.cursor = board.tool ? 'crosshair' : '';
  }

  const placeOf = ({ clientX, clientY }: PointerEvent): [number, number] => {
    const point = new DOMPoint(clientX, clientY).matrixTransform(layer.getScreenCTM()!.inverse());
    return [point.x / width, point.y / height];
  };
  /** Of what draws. Neither a second finger does, nor the hand that rests beside it. */
  let press: PointerEvent | undefined;
  layer.addEventListener('pointerdown', (event) => {
    if (event.button || press) return;
    press = event;
    layer.setPointerCapture(event.pointerId);
    board.press(...placeOf(event));
  });
  // Two dots are no double-click on the picture.
  layer.addEventListener('dblclick', (event) => event.stopPropagation());
  layer.addEventListener('pointermove', (event) => {
    // A mouse that is led from afar may move as a pen.
    const isMouse = event.pointerType !== 'touch' && press?.pointerType !== 'touch';
    if (isMouse || event.pointerId === press?.pointerId) board.move(...placeOf(event));
  });
  layer.addEventListener('lostpointercapture', ({ pointerId }) => {
    if (pointerId !== press?.pointerId) return;
    press = undefined;
    // A long line goes on as the next one.
    const drawn = board.lines.filter(({ owner }) => owner === board.own);
    board.release();
    if (!board.drawing.isInPicture) return;
    after(ON_ITS_WAY, () => {
      for (const line of drawn) over.add(line);
      drawAnew();
    });
  });

  const end = board.onChange((notice) => {
    if (!('drawn' in notice)) {
      takePointer();
      if ('gone' in notice && notice.gone.length) drawAnew();
      return;
    }
    const line = board.line(notice.drawn)!;
    const from = Math.max(0, line.points.length - notice.drawn.points.length - 2);
    if (isOwn(line)) {
      // The own pen waits for nobody's lines.
      drawOn(line, from);
      return;
    }
    newest = notice.drawn;
    if (isShown(line) && !waiting.has(line)) waiting.set(line, from);
    drawSoon();
  });
  const sizes = new ResizeObserver(follow);
  sizes.observe(place);
  place.addEventListener('resize', follow, true);
  place.append(canvas, layer);
  takePointer();
  follow();

  return () => {
    end();
    sizes.disconnect();
    cancelAnimationFrame(frame);
    for (const timer of timers) clearTimeout(timer);
    clearTimeout(nameTimer);
    place.removeEventListener('resize', follow, true);
    canvas.remove();
    layer.remove();
  };
}
