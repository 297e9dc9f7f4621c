import type { CameraEffects } from '../types';

/** What the page tells the worker that changes a camera's pictures. */
export type Order =
  /** From the camera, and to whoever sees it. */
  | { kind: 'open'; pictures: ReadableStream<VideoFrame>; changed: WritableStream<VideoFrame> }
  | { kind: 'effects'; number: number; effects: CameraEffects };

export type Report =
  /** Every picture from now on has the effects of this number. */
  { kind: 'applied'; number: number } | { kind: 'failed'; message: string };
