/** What a page shows and plays, for the scripts of tests. It comes before whatever plays. */

declare global {
  /** What this file offers in windows that have its script. */
  const senses: typeof import('./senses');
}

/** Everything that plays in this page. */
const players: HTMLAudioElement[] = [];
window.Audio = new Proxy(Audio, {
  construct(target) {
    const player = new target();
    players.push(player);
    return player;
  },
});

/** Steps in which colours are told: on their way they change a little. */
const SHADE = 5;

/** The colour at a place of a video's picture, or nothing: from 0 to 1 across and down, the middle at first. */
export function colourIn(video: HTMLVideoElement | null | undefined, [across, down] = [0.5, 0.5]): number[] | undefined {
  if (!video?.videoWidth) return undefined;
  const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
  canvas.drawImage(video, -video.videoWidth * across, -video.videoHeight * down);
  return Array.from(canvas.getImageData(0, 0, 1, 1).data.slice(0, 3), (part) => SHADE * Math.round(part / SHADE));
}

/** It may only run once a device is open. */
let context: AudioContext | undefined;
const analysers = new Map<MediaStream | HTMLMediaElement, AnalyserNode>();

/** The loudest tone of a stream, or of what an element plays, in hertz; 0 while it is silent. */
export function toneOf(sound: MediaStream | HTMLMediaElement): number {
  context ??= new AudioContext();
  if (!analysers.has(sound)) {
    const analyser = new AnalyserNode(context, { fftSize: 8192, smoothingTimeConstant: 0 });
    const source = sound instanceof MediaStream ? context.createMediaStreamSource(sound) : context.createMediaElementSource(sound);
    source.connect(analyser);
    analysers.set(sound, analyser);
  }
  const levels = new Float32Array(4096);
  analysers.get(sound)!.getFloatFrequencyData(levels);
  const loudest = Math.max(...levels);
  return loudest < -60 ? 0 : (levels.indexOf(loudest) * context.sampleRate) / 8192;
}

/** The loudest tone of each sound that plays, in hertz, without the silent ones. */
export function tones(): number[] {
  return players
    .filter(({ srcObject, paused, muted }) => srcObject && !paused && !muted)
    .map(({ srcObject }) => toneOf(srcObject as MediaStream))
    .filter(Boolean);
}
