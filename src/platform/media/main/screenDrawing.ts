import { setTimeout as delay } from 'node:timers/promises';
import type { Bounds, Dispose, HandlerOptions, Overlay, Page, Runtime } from '@/platform/runtime/main/types';
import type { DrawingNotice, DrawnLine } from '../common/drawing';
import { DrawnLines } from '../common/drawnLines';
import { SCREEN_DRAWING, type Area } from '../common/screenDrawing';

const WIDTH = 4;
/** Milliseconds between two pictures, at least. */
const MOMENT = 16;

interface Options {
  screens: Runtime['screens'];
  page: Page;
  area: Area;
  /** Where the page's pointer always works as usual. */
  besides(page: Page): readonly Bounds[];
}

/** What is drawn over one place of the screen. */
class ScreenDrawing {
  readonly #lines: DrawnLines;
  #overlay?: Overlay;
  #letGo?: Dispose;
  #isClosed = false;
  #turn = 0;
  #isTaken = false;
  #isOutdated = false;
  #isDrawing = false;

  constructor(
    private readonly options: Options,
    lines: readonly DrawnLine[],
  ) {
    this.#lines = new DrawnLines(lines);
    void options.screens.openOverlay(options.area).then((overlay) => {
      if (this.#isClosed) return overlay?.close();
      this.#overlay = overlay;
      void this.#draw();
    });
  }

  change(notice: DrawingNotice): void {
    this.#lines.take(notice);
    void this.#draw();
  }

  takePointer(on: boolean): void {
    this.#isTaken = on;
    void this.renewPointer();
  }

  /** The places where it works as usual may be others. */
  async renewPointer(): Promise<void> {
    this.#letGo?.();
    this.#letGo = undefined;
    const turn = ++this.#turn;
    if (!this.#isTaken) return;
    const { area, page, besides } = this.options;
    const letGo = await this.options.screens.takePointer(area, besides(page), (action, x, y) =>
      page.send(SCREEN_DRAWING.POINTER, action, x / area.width, y / area.height),
    );
    if (this.#isClosed || turn !== this.#turn) letGo?.();
    else this.#letGo = letGo;
  }

  close(): void {
    this.#isClosed = true;
    this.#letGo?.();
    this.#overlay?.close();
  }

  /** Once for all that has come in a moment. Between two pictures the desktop rests for as long as it took for the last one. */
  async #draw(): Promise<void> {
    this.#isOutdated = true;
    if (this.#isDrawing) return;
    this.#isDrawing = true;
    for (let pause = MOMENT; this.#isOutdated; ) {
      await delay(pause);
      this.#isOutdated = false;
      if (this.#isClosed) return;
      const begun = performance.now();
      await this.#drawNow();
      pause = Math.max(MOMENT, performance.now() - begun);
    }
    this.#isDrawing = false;
  }

  async #drawNow(): Promise<void> {
    const { width, height } = this.options.area;
    const place = (points: number[]) =>
      Array.from({ length: points.length / 2 }, (_, at) => [points[2 * at]! * width, points[2 * at + 1]! * height] as const);
    await this.#overlay?.draw(this.#lines.all.map(({ colour, points }) => ({ colour, width: WIDTH, points: place(points) })));
  }
}

/** Lets these windows' pages draw on the screen (`layOverScreen`). To be told when `besides` answers otherwise for a page. */
export function serveScreenDrawing(
  { messages, screens }: Pick<Runtime, 'messages' | 'screens'>,
  windows: HandlerOptions,
  besides: Options['besides'],
): (page: Page) => void {
  const drawings = new Map<Page, ScreenDrawing>();
  const close = (page: Page) => {
    drawings.get(page)?.close();
    drawings.delete(page);
  };
  messages.answer(
    SCREEN_DRAWING.CHECK,
    async () => {
      const overlay = await screens.openOverlay({ x: 0, y: 0, width: 1, height: 1 });
      overlay?.close();
      return overlay !== undefined;
    },
    windows,
  );
  messages.on(
    SCREEN_DRAWING.OPEN,
    (page, area, lines) => {
      close(page);
      drawings.set(page, new ScreenDrawing({ screens, page, area, besides }, lines));
      for (const event of ['closed', 'crashed'] as const) page.window.once(event, () => close(page));
    },
    windows,
  );
  messages.on(SCREEN_DRAWING.CHANGE, (page, notice) => drawings.get(page)?.change(notice), windows);
  messages.on(SCREEN_DRAWING.TAKE_POINTER, (page, on) => drawings.get(page)?.takePointer(on), windows);
  messages.on(SCREEN_DRAWING.CLOSE, close, windows);
  return (page) => void drawings.get(page)?.renewPointer();
}
