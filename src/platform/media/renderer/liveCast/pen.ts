import type { PageLine } from '@/platform/socket/renderer/connection';
import type { AnnotatePermission, LineName } from '../../common/drawing';
import type { Area } from '../../common/screenDrawing';
import { DrawingBoard, type Tool } from '../drawing/board';
import { layOverScreen } from '../drawing/screen';
import { DONE } from './results';
import { LIVE_DEVICE_FAILED, type Done } from './types';

/** The tutor's pen over the own shared screen, whose picture brings the lines to the class. Without a drawing nothing happens. */
export interface PenCalls {
  startShareAnnotation(
    request: { allCanAnnotate: 0 | 1 | 2; annotateUserIds: string[]; shareScreenId: Area },
    done: Done<{ annotatePermission: AnnotatePermission }>,
  ): void;
  endShareAnnotation(request: Record<string, never>, done: Done): void;
  /** From now on the pointer draws in this colour: 0xRRGGBB. */
  drawAnnotation(colour: number, width: number): void;
  /** The pointer erases. */
  clearAnnotation(userId: string, deviceId: string): void;
  /** 0: the own lines go, 2: all; there are no others. */
  clearAnnotations(request: { clearType: 0 | 1 | 2 }, done: Done): void;
  /** The pointer works as usual again. */
  setMouseTransparent(request: Record<string, never>, done: Done): void;
  /** The windows around the shared screen always take the pointer themselves. */
  setWndToTop(title: string): void;
  releaseAnnotationResource(): void;
}

const OWN = '0';
const ALL = 63;

export function penCalls(line: () => PageLine | undefined): PenCalls {
  let board: DrawingBoard | undefined;
  let endLayer: (() => void) | undefined;

  const use = (tool?: Tool) => {
    if (board) board.tool = tool;
  };
  const end = () => {
    endLayer?.();
    board = endLayer = undefined;
  };
  const answer = async (done: Done, work: () => void) => {
    await Promise.resolve();
    work();
    done(DONE);
  };

  return {
    async startShareAnnotation({ shareScreenId, ...permissionSettings }, done) {
      await Promise.resolve();
      const page = line();
      if (!page) return done({ code: LIVE_DEVICE_FAILED, msg: 'There is no screen to draw on' });
      end();
      const annotatePermission = { ownerPermission: ALL, chairmanPermission: ALL, otherPermission: 0, permissionSettings };
      const drawing = { creator: OWN, creatorDeviceId: OWN, annotatePermission, isInPicture: 1 } as const;
      const drawn: DrawingBoard = new DrawingBoard(drawing, [], {
        own: OWN,
        ask: (name, request) => name === 'erase' && drawn.take({ gone: [request as LineName] }),
      });
      board = drawn;
      endLayer = layOverScreen(shareScreenId, drawn, page);
      done({ ...DONE, result: { annotatePermission } });
    },
    endShareAnnotation: (_request, done) => void answer(done, end),
    drawAnnotation: (colour) => use({ kind: 'pen', colour }),
    clearAnnotation: () => use({ kind: 'eraser', isForOwn: true }),
    clearAnnotations: ({ clearType }, done) =>
      void answer(done, () => {
        if (clearType !== 1) board?.take({ gone: board.lines.map(({ owner, number }) => ({ owner, number })) });
      }),
    setMouseTransparent: (_request, done) => void answer(done, use),
    setWndToTop: () => undefined,
    releaseAnnotationResource: end,
  };
}
