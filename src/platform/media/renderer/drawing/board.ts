import { Events } from '@/platform/runtime/common/events';
import type { Drawing, DrawingNotice, DrawingRequests, DrawnLine, LineName } from '../../common/drawing';
import { DrawnLines } from '../../common/drawnLines';
import { comesNear, type Point, type Stroke } from './strokes';

/** What the pointer does on the shared picture. */
export type Tool = { kind: 'pen'; colour: number } | { kind: 'eraser'; isForOwn: boolean };

/** Milliseconds between two parts of a line on their way to the others. */
const PAUSE = 50;
/** How near the pointer comes to a line that it erases, as a share of the picture's width. */
const REACH = 0.012;
/** Numbers after which a line goes on as the next one: the server takes twice as many. */
const LONGEST = 10_000;

interface Surroundings {
  /** The `mediaUid` of this page. */
  own: string;
  ask<Name extends 'draw' | 'erase'>(name: Name, request: DrawingRequests[Name][0]): void;
}

/**
 * The lines on one shared picture, as all who see it know them, and the person's own pen. Places go from 0 to 1 across and
 * down.
 */
export class DrawingBoard {
  readonly #changes = new Events<{ change: [notice: DrawingNotice] }>((error) => reportError(error));
  readonly #lines: DrawnLines;
  #tool: Tool | undefined;
  /** The line under the pen, and its points that the others haven't got yet. */
  #current?: LineName & { colour: number; unsent: number[]; sentAt: number };
  #numbers = Date.now();
  #isPressed = false;
  /** Where the eraser was last. */
  #erased?: Point;

  constructor(
    readonly drawing: Omit<Drawing, 'lines'>,
    lines: readonly DrawnLine[],
    private readonly surroundings: Surroundings,
  ) {
    this.#lines = new DrawnLines(lines);
  }

  get lines(): readonly DrawnLine[] {
    return this.#lines.all;
  }

  /** The whole line of which this names one, or is a part. */
  line(name: LineName): DrawnLine | undefined {
    return this.#lines.find(name);
  }

  get own(): string {
    return this.surroundings.own;
  }

  /** None: the pointer works as usual. */
  get tool(): Tool | undefined {
    return this.#tool;
  }

  set tool(tool: Tool | undefined) {
    this.release();
    this.#tool = tool;
    this.#changes.emit('change', { gone: [] });
  }

  onChange(listener: (notice: DrawingNotice) => void): () => void {
    return this.#changes.on('change', listener);
  }

  take(notice: DrawingNotice): void {
    this.#lines.take(notice);
    this.#changes.emit('change', notice);
  }

  press(x: number, y: number): void {
    this.#isPressed = true;
    if (this.#tool?.kind === 'pen') this.#begin(this.#tool.colour);
    this.move(x, y);
  }

  move(x: number, y: number): void {
    if (!this.#isPressed) return;
    if (Math.min(x, y, 1 - x, 1 - y) < 0) {
      this.#erased = undefined;
      return;
    }
    if (this.#tool?.kind === 'eraser') return this.#erase(x, y, this.#tool.isForOwn);
    const current = this.#current;
    if (!current) return;
    const { owner, number, colour, unsent } = current;
    unsent.push(x, y);
    this.take({ drawn: { owner, number, colour, points: [x, y] } });
    if (this.line(current)!.points.length >= LONGEST) {
      this.#send();
      this.#begin(colour);
      this.move(x, y);
    } else if (performance.now() - current.sentAt > PAUSE) {
      this.#send();
    }
  }

  release(): void {
    this.#isPressed = false;
    this.#erased = undefined;
    this.#send();
    this.#current = undefined;
  }

  #begin(colour: number): void {
    this.#current = { owner: this.own, number: ++this.#numbers, colour, unsent: [], sentAt: 0 };
  }

  #send(): void {
    const current = this.#current;
    if (!current?.unsent.length) return;
    const { number, colour, unsent: points } = current;
    current.unsent = [];
    current.sentAt = performance.now();
    this.surroundings.ask('draw', { number, colour, points });
  }

  /** The server says when they have gone. */
  #erase(x: number, y: number, isForOwn: boolean): void {
    const way: Stroke = [this.#erased ?? [x, y], [x, y]];
    this.#erased = [x, y];
    for (const { owner, number, points } of this.lines) {
      if (isForOwn && owner !== this.own) continue;
      if (comesNear(points, way, REACH)) this.surroundings.ask('erase', { owner, number });
    }
  }
}
