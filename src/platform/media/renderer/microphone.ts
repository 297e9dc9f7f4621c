import { DeviceCapture } from './capture';
import { listOf } from './devices';
import type { Capture, MediaLogger } from './types';

/** How often a live microphone is looked after, in milliseconds. */
const LOOK = 2000;

class Microphone extends DeviceCapture {
  #looks: ReturnType<typeof setInterval> | undefined;

  protected constraints(): MediaTrackConstraints {
    return { echoCancellation: true, noiseSuppression: true, autoGainControl: true };
  }

  /** The sound server gives what the computer plays where no microphone is left. */
  protected override async isThere(): Promise<boolean> {
    return listOf('audioinput', await navigator.mediaDevices.enumerateDevices()).length > 0;
  }

  /** The device stays open until the end: the first word after "unmute" would be lost, and headsets click. */
  protected override rest(): void {}

  /** Some headsets leave in silence: the browser ends their sound only when it is asked which devices there are. */
  protected override changed(): void {
    clearInterval(this.#looks);
    if (this.track) this.#looks = setInterval(async () => (await this.isThere()) || this.lost(), LOOK);
    super.changed();
  }
}

export const openMicrophone = (log: MediaLogger): Capture => new Microphone(log, 'audio');
