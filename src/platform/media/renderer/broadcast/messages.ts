import type { BroadcastLayout } from '../types';

/** A layout with the numbers that the page has given its sources. */
export type ComposedLayout = Omit<BroadcastLayout, 'pictures'> & {
  pictures: (Omit<BroadcastLayout['pictures'][0], 'source'> & { source?: number })[];
};

/** What the page tells the worker that puts a broadcast together. */
export type Order =
  | { kind: 'open'; url: string; sound: ReadableStream<AudioData>; isHeard: boolean }
  | { kind: 'show'; number: number; layout: ComposedLayout }
  /** Without pictures the source is off. */
  | { kind: 'source'; source: number; pictures?: ReadableStream<VideoFrame> }
  | { kind: 'stop' };

export type Report =
  /** The server has got the layout of this number. */
  { kind: 'shown'; number: number } | { kind: 'air'; isOnAir: boolean } | { kind: 'stopped' } | { kind: 'failed'; message: string };
