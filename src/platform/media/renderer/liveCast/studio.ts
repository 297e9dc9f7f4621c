import type { Camera, Capture, Mixer } from '../types';

/** What this device is seen and heard with. */
export class Studio {
  readonly camera: Camera;
  readonly microphone: Capture;
  readonly #openMixer: () => Mixer;
  #mixer?: Mixer;

  constructor(parts: { openCamera(): Camera; openMicrophone(): Capture; openMixer(): Mixer }) {
    this.camera = parts.openCamera();
    this.microphone = parts.openMicrophone();
    this.#openMixer = parts.openMixer;
  }

  /** Has the microphone's sound. There from the first use on. */
  get mixer(): Mixer {
    if (!this.#mixer) {
      this.#mixer = this.#openMixer();
      this.#mixer.add(this.microphone);
    }
    return this.#mixer;
  }

  turnOff(): void {
    this.camera.turnOff();
    this.microphone.turnOff();
  }

  close(): void {
    this.camera.close();
    this.microphone.close();
    this.#mixer?.close();
  }
}
