import type { PageLine } from '@/platform/socket/renderer/connection';
import type { AnnotatePermission, Drawing, DrawingNotice, DrawingRequests } from '../../common/drawing';
import type { UserMediaInfo } from '../../common/meetings';
import type { Area } from '../../common/screenDrawing';
import { DrawingBoard, type Tool } from '../drawing/board';
import { layOver, type NameTip } from '../drawing/layer';
import { layOverScreen } from '../drawing/screen';
import type { Happening } from './people';
import type { Callback } from './types';

export interface AnnotationDoc {
  annotatePermission: AnnotatePermission;
  /** Who shares, and lets the others draw. */
  creator: string;
  creatorDeviceId: string;
}

/** None reaches who shares. */
export interface AnnotationEvents {
  onStartShareAnnotation: [notice: { result: { annotationDoc: AnnotationDoc } }];
  /** The same for whoever joins later. */
  onAnnotationStarted: [doc: AnnotationDoc];
  onEndShareAnnotation: [];
}

/** Drawing on what is shared. Numbers are 0 for success; without a drawing there is none. */
export interface AnnotationCalls {
  /** For who shares; `shareScreenId` is the place on the own screen. */
  startShareAnnotation(
    request: { allCanAnnotate: 0 | 1 | 2; annotateUserIds: string[]; shareScreenId: Area },
    callback: Callback<{ annotatePermission: AnnotatePermission }>,
  ): void;
  endShareAnnotation(request: Record<string, never>, callback: Callback): void;
  /** From now on the pointer draws in this colour: 0xRRGGBB. */
  drawAnnotation(colour: number): number;
  /** The pointer erases the own lines, or with two empty texts anybody's. */
  clearAnnotation(userId: string, deviceId: string): number;
  /** 0: the own lines go, 1: the others', 2: all. */
  clearAnnotations(request: { clearType: 0 | 1 | 2 }, callback: Callback): void;
  /** The pointer works as usual again. */
  setMouseTransparent(request: Record<string, never>): number;
  /** How the drawer's name stands beside a line: 0xAARRGGBB, and pixels. */
  setNicknameTip(colour: number, size: number, background: number): number;
  /** The windows around the shared screen always take the pointer themselves. */
  setWndToTop(title?: string): number;
  /** Nothing drawn is seen any more. */
  releaseAnnotationResource(): number;
}

interface Surroundings {
  line: PageLine;
  self(): UserMediaInfo | undefined;
  nameOf(uid: string): string;
  ask<Name extends keyof DrawingRequests>(name: Name, request: DrawingRequests[Name][0]): Promise<unknown>;
}

const cssOf = (colour: number) => {
  const [alpha, red, green, blue] = [24, 16, 8, 0].map((shift) => (colour >>> shift) & 255) as [number, number, number, number];
  return `rgb(${red} ${green} ${blue} / ${alpha / 255})`;
};

/** What is drawn on the shared screen of a meeting, wherever this page shows it. */
export class Annotation {
  #board?: DrawingBoard;
  #tip: NameTip = { colour: 'white', size: 18, background: '#0009' };
  /** Where the shared picture shows, and the layers over it. */
  readonly #places = new Map<HTMLElement, { uid: string; end?: () => void }>();
  #endScreen?: () => void;
  /** Of the own screen, where it's shared. */
  area?: Area;

  constructor(private readonly surroundings: Surroundings) {}

  get permission(): AnnotatePermission | undefined {
    return this.#board?.drawing.annotatePermission;
  }

  /** False: there is nothing to draw on. */
  use(tool?: Tool): boolean {
    if (this.#board) this.#board.tool = tool;
    return Boolean(this.#board);
  }

  setTip(colour: number, size: number, background: number): void {
    this.#tip = { colour: cssOf(colour), size, background: cssOf(background) };
  }

  /** The place shows the shared picture of this uid. */
  showIn(place: HTMLElement, uid: string): void {
    this.#places.get(place)?.end?.();
    this.#places.set(place, { uid, end: this.#lay(place) });
  }

  /** It shows there no longer, or nowhere. */
  leave(uid: string, place?: HTMLElement): void {
    for (const [each, shown] of this.#places) {
      if (shown.uid !== uid || (place && place !== each)) continue;
      shown.end?.();
      this.#places.delete(each);
    }
  }

  /** As it is now, after a time without news. */
  replace(drawing?: Drawing): Happening[] {
    const isNew = !this.#board;
    if (!drawing) return this.end();
    this.#begin(drawing);
    return isNew && !this.#isOwn(drawing) ? [['onAnnotationStarted', docOf(drawing)]] : [];
  }

  take(notice: DrawingNotice): Happening[] {
    if ('isOver' in notice) return this.end();
    if (!('begun' in notice)) {
      this.#board?.take(notice);
      return [];
    }
    this.#begin(notice.begun);
    return this.#isOwn(notice.begun) ? [] : [['onStartShareAnnotation', { result: { annotationDoc: docOf(notice.begun) } }]];
  }

  /** The drawing ends with the share. */
  follow(users: readonly UserMediaInfo[]): Happening[] {
    const { creator, creatorDeviceId } = this.#board?.drawing ?? {};
    const isShared = users.some(({ userId, deviceId, shareState }) => userId === creator && deviceId === creatorDeviceId && shareState);
    return isShared ? [] : this.end();
  }

  end(): Happening[] {
    if (!this.#board) return [];
    this.#clear();
    return [['onEndShareAnnotation']];
  }

  #begin(drawing: Drawing): void {
    this.#clear();
    const { line, self, ask } = this.surroundings;
    const { lines, ...rest } = drawing;
    const board = new DrawingBoard(rest, lines, { own: self()!.mediaUid, ask: (...request) => void ask(...request) });
    this.#board = board;
    for (const [place, shown] of this.#places) shown.end = this.#lay(place);
    if (this.#isOwn(drawing) && this.area) this.#endScreen = layOverScreen(this.area, board, line);
  }

  #clear(): void {
    this.#endScreen?.();
    this.#endScreen = undefined;
    this.#board = undefined;
    for (const shown of this.#places.values()) {
      shown.end?.();
      shown.end = undefined;
    }
  }

  #lay(place: HTMLElement): (() => void) | undefined {
    return this.#board && layOver(place, this.#board, { nameOf: this.surroundings.nameOf, tip: () => this.#tip });
  }

  #isOwn({ creator, creatorDeviceId }: AnnotationDoc): boolean {
    const self = this.surroundings.self();
    return self?.userId === creator && self.deviceId === creatorDeviceId;
  }
}

const docOf = ({ annotatePermission, creator, creatorDeviceId }: Drawing): AnnotationDoc => ({ annotatePermission, creator, creatorDeviceId });
