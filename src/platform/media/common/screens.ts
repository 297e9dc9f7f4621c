import { channel } from '@/platform/runtime/common/channel';

/** What a computer can show to others. Places and sizes are in the page's pixels. */
export interface Surface {
  /** Of one list; 0 where the system doesn't tell screens apart. */
  id: number;
  /** A window's title, or a screen's name. */
  name: string;
  /** Address of a small picture, good until the next list of its kind. */
  imageUrl: string;
  x: number;
  y: number;
  width: number;
  height: number;
  /** Percent: how many of the screen's pixels make a hundred of the page's. */
  dpi: number;
  /** `runtime.windowId` of its page, if the window is the application's own. */
  windowId?: number;
}

export type SurfaceKind = 'screen' | 'window';

export const LIST_SURFACES = channel<[kind: SurfaceKind], Surface[]>('screens-list');
/** From now on until `CAPTURED` the browser gives the page this window without a question. False: it has gone. */
export const OFFER_WINDOW = channel<[id: number], boolean>('screens-offer');
export const CAPTURED = channel('screens-captured');
