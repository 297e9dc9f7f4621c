import { WINDOW_KIND } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';

/* The windows around a shared screen: the controller opens them for the page that shares, and they go with its window. */

/** Pixels between the band and the screen's edge. */
const BAND_DISTANCE = 16;

/** Those whose pages can show a screen to others. */
export const SHARING_WINDOWS: readonly string[] = [WINDOW_KIND.CONFERENCE, WINDOW_KIND.CLASSROOM];

export interface Place {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The whole screen that a shared place is on. */
export const screenOf = (place: Place, screens: readonly Place[]): Place => {
  const middle = place.x + place.width / 2;
  const isOn = ({ x, y, width, height }: Place) => middle >= x && middle < x + width && place.y >= y && place.y < y + height;
  return screens.find(isOn) ?? place;
};

/** In the middle of the screen's upper edge. */
export const barOn = ({ x, y, width }: Place, size: Pick<Place, 'width' | 'height'>): Place => ({
  ...size,
  x: Math.round(x + (width - size.width) / 2),
  y: y - 1,
});

/** At the upper edge of the screen, where it slides away while the pointer is elsewhere. */
export interface ShareBar {
  title: string;
  /** To be read in passing, however long it is: it hangs below the bar, which doesn't slide away meanwhile. */
  notice?: string;
  /** Stays in sight with the title: how long this has been going on, and how good the connection is. */
  status?: { time: string; icon: string };
  /** `name` is the type of the message that a click sends. `isOn`: of those that switch something. */
  buttons: { name: string; icon: string; label: string; isOn?: boolean }[];
  /** Something hangs below it: it doesn't slide away. */
  isHeld?: boolean;
  /** The last button, which ends the sharing. */
  stop: { name: string; label: string };
  /** The language is written from right to left. */
  mirror: boolean;
}

/** A list below the bar. A click sends "tool" with the id. */
export interface ShareTools {
  tools: { id: string; name: string; picture?: string }[];
  mirror: boolean;
}

/** Near the edge of the screen where lines of text begin. `top`: from the screen's upper edge. */
export const bandOn = ({ x, y, width }: Place, { top, ...size }: { top: number; width: number; height: number }, mirror: boolean): Place => ({
  ...size,
  x: mirror ? x + width - size.width - BAND_DISTANCE : x + BAND_DISTANCE,
  y: y + top,
});

/** Tools to draw on the shared screen, with their texts. */
export interface ShareBand {
  /** Whose lines the person wants to clear. Without these texts there is no such question: all go. */
  clearSelf?: string;
  clearOther?: string;
  clearAll?: string;
  clearTitle: string;
  eraseerTitle: string;
  brushTitle: string;
  colorTitle: string;
  closeTitle: string;
  mouseTitle: string;
  /** With which the pen begins: 0xRRGGBB. */
  colour: number;
  /** Six digits. The first: the others' lines and all may be cleared; the second: the own ones. */
  annotaionPermission: string;
  /** 1: it ends the drawing for everybody. */
  closeRight: 0 | 1;
  mirror: boolean;
}

/** From the band, as "brush" or "clear". Without something to tell come "mouse", for a pointer that works as usual, and "band" to end it all. */
export interface BandBrushMessage {
  /** 0: the eraser. */
  flag: 0 | 1;
  /** 0xRRGGBB */
  storageColor: number | '';
  /** The person has picked the colour. */
  flagSelect?: 1;
  /** 0: the own lines, 1: the others', 2: all. */
  clearFlag?: 0 | 1 | 2;
}

/** What each window shows. */
export interface ShareWindows {
  /** A line around the shared place, which the pointer goes through. */
  box: null;
  bar: ShareBar;
  tools: ShareTools;
  band: ShareBand;
}

export type ShareWindow = keyof ShareWindows;

/** Which window, where on the screen, and what it shows. */
export type ShownWindow = { [Name in ShareWindow]: [name: Name, place: Place, look: ShareWindows[Name]] }[ShareWindow];

export const SHARE = {
  /** Opens a window at this place of the screen. One that is open stays where it is and takes the new look. */
  SHOW: channel<ShownWindow>('share-show', SHARING_WINDOWS),
  /** Without a name all of them. */
  HIDE: channel<[name?: ShareWindow]>('share-hide', SHARING_WINDOWS),
  /** The person has moved the window there. */
  MOVED: channel<[corner: Pick<Place, 'x' | 'y'>]>('share-moved', [WINDOW_KIND.SHARE]),
  /** What the person does in one of them, for the page that shares. */
  MESSAGE: channel<[type: string, data: unknown]>('share-message', [WINDOW_KIND.SHARE]),
} as const;

/** From the controller to a window's page. */
export const SHARE_LOOK = channel<[look: ShareWindows[ShareWindow]]>('share-look');
