import type { Place, ShareBand, ShareWindow, ShareWindows as Looks } from '@/common/offers/share';
import { SHARE_LOOK } from '@/common/offers/share';
import { WINDOW_KIND } from '@/framework/common/windows';
import { scopedLogger } from '@/framework/main';
import type { AppWindow, Runtime } from '@/platform/runtime/main';

const logger = scopedLogger('shareWindows');

/** Pixels. */
const WIDEST_BAND = 240;
const HIGHEST_NOTICE = 120;

const BOX = { colour: 0xdaa520, width: 4 };

interface Open {
  place: Place;
  look: Looks[ShareWindow];
  page?: AppWindow['page'];
  close(): void;
}

/** The windows around one page's shared screen. */
export class ShareWindows {
  readonly #open = new Map<ShareWindow, Open>();

  constructor(private readonly runtime: Runtime) {}

  owns(window: AppWindow): boolean {
    return [...this.#open.values()].some(({ page }) => page?.window === window);
  }

  /** Where the person uses them, the largest that they become. */
  get places(): Place[] {
    return [...this.#open].flatMap(([name, { place, look }]) => {
      if (name === 'box') return [];
      if (name !== 'band') return [place];
      const x = (look as ShareBand).mirror ? place.x + place.width - WIDEST_BAND : place.x;
      return [{ ...place, x, width: WIDEST_BAND }];
    });
  }

  moved(window: AppWindow, corner: Pick<Place, 'x' | 'y'>): void {
    for (const open of this.#open.values()) if (open.page?.window === window) open.place = { ...open.place, ...corner };
  }

  /** False: it was open already. */
  show(name: ShareWindow, place: Place, look: Looks[ShareWindow]): boolean {
    const open = this.#open.get(name);
    if (open) {
      open.look = look;
      open.page?.send(SHARE_LOOK, look);
      return false;
    }
    const opening: Open = { place, look, close: () => (isClosed = true) };
    let isClosed = false;
    this.#open.set(name, opening);
    const opened = name === 'box' ? this.#drawBox(place) : this.#openWindow(name, place, opening);
    opened.then(
      (close) => {
        opening.close = close;
        if (isClosed) close();
      },
      (error: unknown) => {
        logger.error(`The ${name} of a shared screen does not open:`, error);
        if (this.#open.get(name) === opening) this.#open.delete(name);
      },
    );
    return true;
  }

  hide(name?: ShareWindow): void {
    for (const each of name ? [name] : [...this.#open.keys()]) {
      this.#open.get(each)?.close();
      this.#open.delete(each);
    }
  }

  async #drawBox(place: Place): Promise<() => void> {
    const overlay = await this.runtime.screens.openOverlay(place);
    const { width, height } = place;
    // Half of the line lies outside.
    const points = [[0, 0], [width, 0], [width, height], [0, height], [0, 0]] as const;
    void overlay?.draw([{ colour: BOX.colour, width: 2 * BOX.width, points }]);
    return () => overlay?.close();
  }

  async #openWindow(name: ShareWindow, place: Place, opening: Open): Promise<() => void> {
    const window = await this.runtime.openWindow({
      kind: WINDOW_KIND.SHARE,
      path: 'static/share/window.html',
      ...place,
      frame: false,
      focusable: false,
      alwaysOnTop: true,
      skipTaskbar: true,
      resizable: false,
      show: false,
      handOver: () => ({ name, place, look: opening.look }),
    });
    opening.page = window.page;
    // The browser opens no window as small as these.
    window.once('restore', () => window.place(place));
    window.once('ready', () => {
      // Only the page itself changes its size, by panels beside the tools and notices below the bar.
      window.limitSize({
        minWidth: place.width,
        minHeight: place.height,
        maxWidth: name === 'band' ? WIDEST_BAND : place.width,
        maxHeight: place.height + (name === 'bar' ? HIGHEST_NOTICE : 0),
      });
      window.showInactive();
      if (name === 'bar') void this.runtime.screens.hideNotice();
    });
    // The person stops sharing by its buttons; without them nobody would know that it goes on.
    window.on('close', (event) => event.preventDefault());
    window.on('crashed', () => window.destroy());
    window.once('closed', () => this.#open.get(name) === opening && this.#open.delete(name));
    return () => window.destroy();
  }
}
