import type { Camera, Capture, ComputerSound, Mixer, SharedScreen } from '../types';
import type { Voice } from '../voice';

export interface StudioParts {
  openCamera(): Camera;
  openMicrophone(): Capture;
  openMixer(): Mixer;
  openScreen(): SharedScreen;
  openComputerSound(): ComputerSound;
  openVoice(microphone: Capture, sound: ComputerSound): Voice;
}

/** What this device is seen and heard with. */
export class Studio {
  readonly camera: Camera;
  readonly microphone: Capture;
  readonly #parts: StudioParts;
  #mixer?: Mixer;
  #screen?: SharedScreen;
  #sound?: ComputerSound;
  #voice?: Voice;

  constructor(parts: StudioParts) {
    this.camera = parts.openCamera();
    this.microphone = parts.openMicrophone();
    this.#parts = parts;
  }

  get screen(): SharedScreen {
    return (this.#screen ??= this.#parts.openScreen());
  }

  get sound(): ComputerSound {
    return (this.#sound ??= this.#parts.openComputerSound());
  }

  /** What those on the stage hear: the microphone, and the computer with it. */
  get voice(): Voice {
    return (this.#voice ??= this.#parts.openVoice(this.microphone, this.sound));
  }

  /** Has the same for all who watch. There from the first use on. */
  get mixer(): Mixer {
    if (!this.#mixer) {
      this.#mixer = this.#parts.openMixer();
      this.#mixer.add(this.microphone);
      this.#mixer.add(this.sound);
    }
    return this.#mixer;
  }

  turnOff(): void {
    this.camera.turnOff();
    this.microphone.turnOff();
    this.#screen?.stop();
    void this.#sound?.turn(false);
  }

  close(): void {
    this.camera.close();
    this.microphone.close();
    this.#screen?.stop();
    void this.#sound?.turn(false);
    this.#voice?.close();
    this.#mixer?.close();
  }
}
