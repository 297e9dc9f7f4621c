import { DeviceCapture } from './capture';
import type { Capture, MediaLogger } from './types';

class Microphone extends DeviceCapture {
  protected constraints(): MediaTrackConstraints {
    return { echoCancellation: true, noiseSuppression: true, autoGainControl: true };
  }

  /** The device stays open until the end: the first word after "unmute" would be lost, and headsets click. */
  protected override rest(): void {}
}

export const openMicrophone = (log: MediaLogger): Capture => new Microphone(log, 'audio');
