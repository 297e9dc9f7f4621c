import { openCamera } from '@/platform/media/renderer/camera';
import { openDevices } from '@/platform/media/renderer/devices';
import { openMesh } from '@/platform/media/renderer/mesh';
import { openMicrophone } from '@/platform/media/renderer/microphone';
import type { Mesh, MeshEvents, Peer, Source } from '@/platform/media/renderer/types';
import { openViews } from '@/platform/media/renderer/views';
import { colourIn } from './senses';

export { tones } from './senses';

/** Given by the test: takes a signal to its page. */
declare const relay: (to: string, signal: string) => void;

export const devices = openDevices(console);
export const camera = openCamera(console);
export const microphone = openMicrophone(console);
export const views = openViews();
export let mesh: Mesh;

/** A shared screen of one colour. */
class Screen implements Source {
  track: MediaStreamTrack | undefined;
  #changed = () => {};

  onChange(listener: () => void) {
    const before = this.#changed;
    this.#changed = () => (before(), listener());
    return () => {};
  }

  share(colour: string): void {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1920, height: 1080 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = colour;
    setInterval(() => context.fillRect(0, 0, 1920, 1080), 100);
    [this.track] = canvas.captureStream().getTracks();
    this.#changed();
  }
}
export const screen = new Screen();

/** What the mesh has told, with the events' names. */
export const events: unknown[][] = [];

export function join({ uid }: Peer): void {
  mesh = openMesh({ uid, sources: { microphone, camera, screen }, send: relay, log: console });
  for (const event of ['size', 'went', 'lost', 'connected'] satisfies (keyof MeshEvents)[]) {
    mesh.on(event, (...args: unknown[]) => events.push([event, ...args]));
  }
}

const places = new Map<Source, HTMLElement>();

/** The element in which a peer's camera shows. */
function videoOf(uid: string): HTMLVideoElement | undefined {
  const picture = mesh.picture(uid);
  if (!picture) return undefined;
  if (!places.has(picture)) {
    places.set(picture, document.body.appendChild(document.createElement('div')));
    views.show(picture, places.get(picture)!);
  }
  return places.get(picture)!.querySelector('video')!;
}

/** The colour in the middle of a peer's picture, or nothing. */
export const colourOf = (uid: string) => colourIn(videoOf(uid));

/** How many pictures of a peer have been shown. */
export const picturesOf = (uid: string) => videoOf(uid)?.getVideoPlaybackQuality().totalVideoFrames ?? 0;
