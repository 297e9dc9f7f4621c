import type { Drawing, DrawingNotice, DrawnLine, LineName } from '@/platform/media/common/drawing';
import { DrawnLines } from '@/platform/media/common/drawnLines';
import { list, number, WrongRequest } from './checks';

/** Numbers in one drawing: some hours of scribbling. */
const MOST_NUMBERS = 400_000;
/** In one line. Pages draw it anew with every part. */
const MOST_IN_LINE = 20_000;

const RIGHTS = { eraseOwn: 1, eraseAll: 2, clearOwn: 16, clearAll: 32 } as const;

/** Somebody who draws, and their rights. */
export interface Drawer {
  uid: string;
  rights: number;
}

interface Kept {
  drawing: Drawing;
  lines: DrawnLines;
  /** Numbers in all lines. */
  size: number;
}

/** What is drawn in each room. It knows neither meetings nor lessons, and is gone with the service. */
export class Drawings {
  readonly #drawings = new Map<string, Kept>();

  constructor(private readonly tell: (room: string, notice: DrawingNotice, but?: string) => void) {}

  of(room: string): Drawing | undefined {
    return this.#drawings.get(room)?.drawing;
  }

  begin(room: string, drawing: Omit<Drawing, 'lines'>): void {
    const lines = new DrawnLines([]);
    this.#drawings.set(room, { drawing: { ...drawing, get lines() { return [...lines.all]; } }, lines, size: 0 });
    this.tell(room, { begun: { ...drawing, lines: [] } });
  }

  end(room: string): void {
    if (this.#drawings.delete(room)) this.tell(room, { isOver: true });
  }

  draw(room: string, { uid }: Drawer, request: Partial<DrawnLine>): void {
    const kept = this.#drawings.get(room)!;
    const points = list(request.points).map(share);
    const drawn = { owner: uid, number: number(request.number), colour: number(request.colour) & 0xffffff, points };
    const length = points.length + (kept.lines.find(drawn)?.points.length ?? 0);
    const isTooMuch = length > MOST_IN_LINE || kept.size + points.length > MOST_NUMBERS;
    if (!points.length || points.length % 2 || isTooMuch) throw new WrongRequest('There is no such line');
    kept.size += points.length;
    kept.lines.take({ drawn });
    this.tell(room, { drawn }, uid);
  }

  /** False: they may not. */
  erase(room: string, { uid, rights }: Drawer, name: Partial<LineName>): boolean {
    const isAllowed = rights & RIGHTS.eraseAll || (name.owner === uid && rights & RIGHTS.eraseOwn);
    if (isAllowed) this.#remove(room, (line) => line.owner === name.owner && line.number === name.number);
    return Boolean(isAllowed);
  }

  /** False: they may not. */
  clear(room: string, { uid, rights }: Drawer, clearType: unknown): boolean {
    const isAllowed = rights & (clearType === 0 ? RIGHTS.clearOwn : RIGHTS.clearAll);
    if (isAllowed) this.#remove(room, ({ owner }) => clearType === 2 || (owner === uid) === (clearType === 0));
    return Boolean(isAllowed);
  }

  #remove(room: string, isMeant: (line: DrawnLine) => boolean): void {
    const kept = this.#drawings.get(room)!;
    const lines = kept.lines.all.filter(isMeant);
    const gone = lines.map(({ owner, number: each }) => ({ owner, number: each }));
    kept.size -= lines.reduce((sum, { points }) => sum + points.length, 0);
    kept.lines.take({ gone });
    if (gone.length) this.tell(room, { gone });
  }
}

function share(value: unknown): number {
  if (typeof value !== 'number' || !(value >= 0 && value <= 1)) throw new WrongRequest('That is beside the picture');
  return value;
}
