import { openCamera } from './camera';
import type { CaptureFailure, MediaLogger } from './types';
import { openViews } from './views';

export interface LiveCastInitInfo {
  logger: MediaLogger;
}

/** Strengths from 0 to 1. */
export interface BeautyOptions {
  lighteningContrastLevel: number;
  lighteningLevel: number;
  smoothnessLevel: number;
  rednessLevel: number;
}

/** What `startPreview` answers; any other number is another failure. */
export const PREVIEW = { SHOWN: 0, STOPPED: 1, FAILED: 2, BUSY: 160, NO_CAMERA: 400 } as const;

const FAILURES: Partial<Record<CaptureFailure, number>> = { missing: PREVIEW.NO_CAMERA, busy: PREVIEW.BUSY };

const PROFILE = { width: 1280, height: 720, frameRate: 30, bitrate: 1130 };

class LiveCast {
  readonly #camera;
  readonly #views = openViews();
  /** Carries the effect, which isn't for whatever else stands in the place. */
  readonly #frame = document.createElement('div');

  constructor(logger: MediaLogger) {
    this.#camera = openCamera(logger);
    this.#camera.setProfile(PROFILE);
    Object.assign(this.#frame.style, { width: '100%', height: '100%' });
    // People know themselves from the mirror.
    this.#views.show(this.#camera, this.#frame, { isMirrored: true });
  }

  async startPreview(place: HTMLElement): Promise<number> {
    const failure = await this.#camera.turnOn();
    if (failure) return FAILURES[failure] ?? PREVIEW.FAILED;
    if (!this.#camera.isOn) return PREVIEW.STOPPED;
    place.append(this.#frame);
    return PREVIEW.SHOWN;
  }

  stopPreview(): void {
    this.#camera.turnOff();
    this.#frame.remove();
  }

  setBeautyEffectOption(on: boolean, { lighteningLevel, smoothnessLevel, rednessLevel }: BeautyOptions): void {
    const light = `brightness(${1 + lighteningLevel / 3}) saturate(${1 + rednessLevel})`;
    this.#frame.style.filter = on ? `${light} blur(${2 * smoothnessLevel}px)` : '';
  }

  close(): void {
    this.stopPreview();
    this.#camera.close();
    this.#views.close();
  }
}

let current: LiveCast | undefined;

/** The media client module's live cast, of which there is one at a time in a window. So far it previews the camera. */
export const livecastRtc = {
  /** Ends the one before. */
  init({ logger }: LiveCastInitInfo): void {
    this.release();
    current = new LiveCast(logger);
  },

  /** Shows the camera's picture in the element; answers one of `PREVIEW`. */
  async startPreview(place: HTMLElement): Promise<number> {
    return current?.startPreview(place) ?? PREVIEW.STOPPED;
  },

  stopPreview(): void {
    current?.stopPreview();
  },

  setBeautyEffectOption(on: boolean, options: BeautyOptions): void {
    current?.setBeautyEffectOption(on, options);
  },

  release(): void {
    current?.close();
    current = undefined;
  },
};
