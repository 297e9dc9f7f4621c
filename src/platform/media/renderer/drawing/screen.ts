import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { SCREEN_DRAWING, type Area } from '../../common/screenDrawing';
import type { DrawingBoard } from './board';

export type ScreenLine = Pick<PageRuntime, 'on' | 'send'>;

/** Lays what is drawn over this place of the own screen, and takes the pointer there while there is a tool. */
export function layOverScreen(area: Area, board: DrawingBoard, line: ScreenLine): () => void {
  let isTaken = false;
  line.send(SCREEN_DRAWING.OPEN, area, board.lines);
  const endChanges = board.onChange((notice) => {
    line.send(SCREEN_DRAWING.CHANGE, notice);
    if (isTaken !== Boolean(board.tool)) line.send(SCREEN_DRAWING.TAKE_POINTER, (isTaken = Boolean(board.tool)));
  });
  const endPointer = line.on(SCREEN_DRAWING.POINTER, (action, x, y) => board[action](x, y));
  return () => {
    endChanges();
    endPointer();
    line.send(SCREEN_DRAWING.CLOSE);
  };
}
