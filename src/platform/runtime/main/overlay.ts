import type { Extensions } from 'x11';
import type { Bounds, Overlay, Stroke } from './types';
import { ask, type X11Session } from './x11Session';

const VISIBLE = 0;
const POINTER = 2;
const SET = 0;
const NONE = 0;

/** A window in the shape of its lines, so that nothing else of it is in the way. */
export class X11Overlay implements Overlay {
  readonly #window: number;
  /** What the window shows, and where. */
  readonly #picture: number;
  readonly #shape: number;
  readonly #pen: number;
  readonly #shapePen: number;
  readonly #width: number;
  readonly #height: number;

  constructor(
    private readonly session: X11Session,
    private readonly extension: Extensions['shape'],
    area: Bounds,
    private readonly scale: number,
  ) {
    const { client, root, depth } = session;
    const [x, y, width, height] = [area.x, area.y, area.width, area.height].map((length) => Math.round(length * scale)) as [number, number, number, number];
    [this.#width, this.#height] = [width, height];
    const ids = Array.from({ length: 5 }, () => client.AllocID()) as [number, number, number, number, number];
    [this.#window, this.#picture, this.#shape, this.#pen, this.#shapePen] = ids;
    client.CreateWindow(this.#window, root, x, y, width, height, 0, 0, 1, 0, { overrideRedirect: 1 });
    client.CreatePixmap(this.#picture, root, depth, width, height);
    client.CreatePixmap(this.#shape, root, 1, width, height);
    // Round ends and corners.
    client.CreateGC(this.#pen, this.#picture, { capStyle: 2, joinStyle: 1, graphicsExposures: 0 });
    client.CreateGC(this.#shapePen, this.#shape, { capStyle: 2, joinStyle: 1 });
    client.ChangeWindowAttributes(this.#window, { backgroundPixmap: this.#picture });
    extension.Rectangles(SET, POINTER, this.#window, 0, 0, []);
    void this.draw([]);
    client.MapWindow(this.#window);
  }

  async draw(strokes: readonly Stroke[]): Promise<void> {
    const { client } = this.session;
    client.ChangeGC(this.#shapePen, { foreground: 0 });
    client.PolyFillRectangle(this.#shape, this.#shapePen, [0, 0, this.#width, this.#height]);
    for (const { colour, width, points } of strokes) {
      const lineWidth = Math.max(1, Math.round(width * this.scale));
      const corners = points.flat().map((length) => Math.round(length * this.scale));
      // One point alone is a dot.
      if (points.length === 1) corners.push(...corners);
      client.ChangeGC(this.#pen, { foreground: colour, lineWidth });
      client.ChangeGC(this.#shapePen, { foreground: 1, lineWidth });
      client.PolyLine(0, this.#picture, this.#pen, corners);
      client.PolyLine(0, this.#shape, this.#shapePen, corners);
    }
    // With a background the server would paint each piece of the new shape by itself, for seconds.
    client.ChangeWindowAttributes(this.#window, { backgroundPixmap: NONE });
    this.extension.Mask(SET, VISIBLE, this.#window, 0, 0, this.#shape);
    client.ChangeWindowAttributes(this.#window, { backgroundPixmap: this.#picture });
    client.CopyArea(this.#picture, this.#window, this.#pen, 0, 0, 0, 0, this.#width, this.#height);
    await ask((answer) => client.GetGeometry(this.#window, answer));
  }

  close(): void {
    const { client } = this.session;
    client.DestroyWindow(this.#window);
    for (const pixmap of [this.#picture, this.#shape]) client.FreePixmap(pixmap);
    for (const pen of [this.#pen, this.#shapePen]) client.FreeGC(pen);
  }
}
