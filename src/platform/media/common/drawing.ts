import type { Outcome } from './meetingLine';
import type { Flag } from './meetings';

/** What people draw on what one of them shares. */

/** A line, or some more points of it. */
export interface DrawnLine {
  /** The `mediaUid` of who draws it. */
  owner: string;
  /** Tells the lines of one owner apart. */
  number: number;
  /** 0xRRGGBB */
  colour: number;
  /** Across and down in turn, from 0 to 1 of the shared picture. */
  points: number[];
}

export type LineName = Pick<DrawnLine, 'owner' | 'number'>;

/** Rights are sums: 1 erase own lines, 2 anybody's; 16 clear all own lines, 32 the others' and all. */
export interface AnnotatePermission {
  /** Of who shares. */
  ownerPermission: number;
  chairmanPermission: number;
  otherPermission: number;
  /** Who draws: 0 the host and who shares, 1 everybody, 2 the host and the users of the list. */
  permissionSettings: { allCanAnnotate: 0 | 1 | 2; annotateUserIds: string[] };
}

export interface Drawing {
  creator: string;
  creatorDeviceId: string;
  annotatePermission: AnnotatePermission;
  /** The shared picture shows the lines by itself: it is that of a whole screen, and they lie over it. */
  isInPicture: Flag;
  lines: DrawnLine[];
}

export type DrawingNotice = { begun: Drawing } | { drawn: DrawnLine } | { gone: LineName[] } | { isOver: true };

export interface DrawingRequests {
  /** For who shares alone; all others get 403, and so does whoever draws or clears what they may not. */
  beginDrawing: [
    request: { allCanAnnotate: 0 | 1 | 2; annotateUserIds: string[]; isInPicture: Flag },
    answer: Outcome,
  ];
  endDrawing: [request: Record<string, never>, answer: Outcome];
  draw: [request: Omit<DrawnLine, 'owner'>, answer: Outcome];
  erase: [request: LineName, answer: Outcome];
  /** 0: the own lines, 1: the others', 2: all. */
  clearLines: [request: { clearType: 0 | 1 | 2 }, answer: Outcome];
}
