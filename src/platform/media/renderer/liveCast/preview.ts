import type { Camera, CaptureFailure, Views } from '../types';
import { PREVIEW, type BeautyOptions } from './types';

const FAILURES: Partial<Record<CaptureFailure, number>> = { missing: PREVIEW.NO_CAMERA, busy: PREVIEW.BUSY };

const PROFILE = { width: 1280, height: 720, frameRate: 30, bitrate: 1130 };

/** People see themselves, with the beauty effect. */
export class Preview {
  /** Carries the effect, which isn't for whatever else stands in the place. */
  readonly #frame = document.createElement('div');

  constructor(
    private readonly camera: Camera,
    views: Views,
  ) {
    camera.setProfile(PROFILE);
    Object.assign(this.#frame.style, { width: '100%', height: '100%' });
    // People know themselves from the mirror.
    views.show(camera, this.#frame, { isMirrored: true });
  }

  async start(place: HTMLElement): Promise<number> {
    const failure = await this.camera.turnOn();
    if (failure) return FAILURES[failure] ?? PREVIEW.FAILED;
    if (!this.camera.isOn) return PREVIEW.STOPPED;
    place.append(this.#frame);
    return PREVIEW.SHOWN;
  }

  stop(): void {
    this.camera.turnOff();
    this.#frame.remove();
  }

  setBeauty(on: boolean, { lighteningLevel, smoothnessLevel, rednessLevel }: BeautyOptions): void {
    const light = `brightness(${1 + lighteningLevel / 3}) saturate(${1 + rednessLevel})`;
    this.#frame.style.filter = on ? `${light} blur(${2 * smoothnessLevel}px)` : '';
  }
}
