import { DeviceCapture } from './capture';
import { listOf } from './devices';
import type { Capture, MediaLogger } from './types';

/** How often a live microphone is looked after, in milliseconds. */
const LOOK = 2000;

/** Where no microphone is left, the sound server gives what the computer plays. */
const isThere = async () => listOf('audioinput', await navigator.mediaDevices.enumerateDevices()).length > 0;

class Microphone extends DeviceCapture {
  #looks: ReturnType<typeof setInterval> | undefined;

  protected async constraints(): Promise<MediaTrackConstraints> {
    if (!(await isThere())) throw new DOMException('None is left', 'NotFoundError');
    return { echoCancellation: true, noiseSuppression: true, autoGainControl: true };
  }

  /** The device stays open until the end: the first word after "unmute" would be lost, and headsets click. */
  protected override rest(): void {}

  /** Some headsets leave in silence: the browser ends their sound only when it is asked which devices there are. */
  protected override changed(): void {
    clearInterval(this.#looks);
    super.changed();
    if (!this.track) return;
    const look = async () => (await isThere()) || this.renew();
    this.#looks = setInterval(look, LOOK);
    // It may have gone while this was off.
    void look();
  }
}

export const openMicrophone = (log: MediaLogger): Capture => new Microphone(log, 'audio');
