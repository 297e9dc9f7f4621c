import type { Previewer } from '@/platform/media/renderer/conference';

/** Where the window keeps the id of the camera that the person has chosen. */
const KEY = 'videoAudioSelect';

/** Remembered for the meeting, and for the next time. */
export const chosenCamera = (): string | null => localStorage.getItem(KEY);

/** A camera that can't be had is forgotten. */
export function chooseCamera(previewer: Previewer, id: string): void {
  if (previewer.setVideoDevice(id) === 0) localStorage.setItem(KEY, id);
  else localStorage.removeItem(KEY);
}
