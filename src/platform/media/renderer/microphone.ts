import { DeviceCapture } from './capture';
import { listOf } from './devices';
import type { Capture, MediaLogger } from './types';

/** Where no microphone is left, the sound server gives what the computer plays. */
const isThere = async () => listOf('audioinput', await navigator.mediaDevices.enumerateDevices()).length > 0;

class Microphone extends DeviceCapture {
  readonly #follow = async () => (await isThere()) || this.renew();

  constructor(log: MediaLogger) {
    super(log, 'audio');
    navigator.mediaDevices.addEventListener('devicechange', this.#follow);
  }

  override close(): void {
    navigator.mediaDevices.removeEventListener('devicechange', this.#follow);
    super.close();
  }

  protected async constraints(): Promise<MediaTrackConstraints> {
    if (!(await isThere())) throw new DOMException('None is left', 'NotFoundError');
    return { echoCancellation: true, noiseSuppression: true, autoGainControl: true };
  }

  /** The device stays open until the end: the first word after "unmute" would be lost, and headsets click. */
  protected override rest(): void {}
}

export const openMicrophone = (log: MediaLogger): Capture => new Microphone(log);
