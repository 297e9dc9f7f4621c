import { channel } from '@/platform/runtime/common/channel';
import type { DrawingNotice, DrawnLine } from './drawing';

/** In pages' pixels. */
export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Lines over the own screen, where others see them as part of it. */
export const SCREEN_DRAWING = {
  /** Whether this system has the means. */
  CHECK: channel<[], boolean>('screen-drawing-check'),
  /** One at a time. */
  OPEN: channel<[area: Area, lines: readonly DrawnLine[]]>('screen-drawing-open'),
  CHANGE: channel<[notice: DrawingNotice]>('screen-drawing-change'),
  /** The pointer draws, or works as usual. */
  TAKE_POINTER: channel<[on: boolean]>('screen-drawing-take-pointer'),
  CLOSE: channel('screen-drawing-close'),
  /** To the page: what the person does with the pointer, from 0 to 1 across and down the area. */
  POINTER: channel<[action: 'press' | 'move' | 'release', x: number, y: number]>('screen-drawing-pointer'),
} as const;
