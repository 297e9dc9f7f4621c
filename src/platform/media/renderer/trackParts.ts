/** The browser's ways from a track to its single pictures or sounds and back, which its types don't know. */
declare class MediaStreamTrackProcessor<Part> {
  constructor(options: { track: MediaStreamTrack; maxBufferSize?: number });
  readonly readable: ReadableStream<Part>;
}
declare class MediaStreamTrackGenerator extends MediaStreamTrack {
  constructor(options: { kind: 'video' });
  readonly writable: WritableStream<VideoFrame>;
}

/** The pictures or sounds of a track, one by one. A slow reader misses what is more than the `queue`, which is short without one. */
export const partsOf = <Part>(track: MediaStreamTrack, queue?: number) =>
  new MediaStreamTrackProcessor<Part>({ track, maxBufferSize: queue }).readable;

export const canOpenTracks = 'MediaStreamTrackGenerator' in globalThis;

/** A track of pictures that are written to it. */
export const openTrack = () => new MediaStreamTrackGenerator({ kind: 'video' });
