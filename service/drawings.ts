import type { Drawing, DrawingNotice, DrawnLine, LineName } from '@/platform/media/common/drawing';
import { list, number, WrongRequest } from './checks';

/** Numbers in one drawing: some hours of scribbling. */
const MOST_NUMBERS = 400_000;

const RIGHTS = { eraseOwn: 1, eraseAll: 2, clearOwn: 16, clearAll: 32 } as const;

/** Somebody who draws, and their rights. */
export interface Drawer {
  uid: string;
  rights: number;
}

/** What is drawn in each room. It knows neither meetings nor lessons, and is gone with the service. */
export class Drawings {
  readonly #drawings = new Map<string, Drawing>();

  constructor(private readonly tell: (room: string, notice: DrawingNotice, but?: string) => void) {}

  of(room: string): Drawing | undefined {
    return this.#drawings.get(room);
  }

  begin(room: string, drawing: Omit<Drawing, 'lines'>): void {
    const begun = { ...drawing, lines: [] };
    this.#drawings.set(room, begun);
    this.tell(room, { begun });
  }

  end(room: string): void {
    if (this.#drawings.delete(room)) this.tell(room, { isOver: true });
  }

  draw(room: string, { uid }: Drawer, request: Partial<DrawnLine>): void {
    const { lines } = this.#drawings.get(room)!;
    const points = list(request.points).map(share);
    const name = { owner: uid, number: number(request.number) };
    const drawn = { ...name, colour: number(request.colour) & 0xffffff, points };
    const size = lines.reduce((sum, line) => sum + line.points.length, points.length);
    if (!points.length || points.length % 2 || size > MOST_NUMBERS) throw new WrongRequest('There is no such line');
    const line = lines.find((each) => isSame(each, name));
    if (line) line.points.push(...points);
    else lines.push({ ...drawn, points: [...points] });
    this.tell(room, { drawn }, uid);
  }

  /** False: they may not. */
  erase(room: string, { uid, rights }: Drawer, name: Partial<LineName>): boolean {
    const isAllowed = rights & RIGHTS.eraseAll || (name.owner === uid && rights & RIGHTS.eraseOwn);
    if (isAllowed) this.#remove(room, (line) => isSame(line, name));
    return Boolean(isAllowed);
  }

  /** False: they may not. */
  clear(room: string, { uid, rights }: Drawer, clearType: unknown): boolean {
    const isAllowed = rights & (clearType === 0 ? RIGHTS.clearOwn : RIGHTS.clearAll);
    if (isAllowed) this.#remove(room, ({ owner }) => clearType === 2 || (owner === uid) === (clearType === 0));
    return Boolean(isAllowed);
  }

  #remove(room: string, isMeant: (line: DrawnLine) => boolean): void {
    const drawing = this.#drawings.get(room)!;
    const gone = drawing.lines.filter(isMeant).map(({ owner, number: each }) => ({ owner, number: each }));
    drawing.lines = drawing.lines.filter((line) => !isMeant(line));
    if (gone.length) this.tell(room, { gone });
  }
}

const isSame = (line: LineName, name: Partial<LineName>) => line.owner === name.owner && line.number === name.number;

function share(value: unknown): number {
  if (typeof value !== 'number' || !(value >= 0 && value <= 1)) throw new WrongRequest('That is beside the picture');
  return value;
}
