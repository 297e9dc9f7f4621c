export interface MediaLogger {
  info(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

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

const FAILURES: Record<string, number> = {
  NotFoundError: PREVIEW.NO_CAMERA,
  NotReadableError: PREVIEW.BUSY,
};

const stop = (stream: MediaStream | null) => stream?.getTracks().forEach((track) => track.stop());

class LiveCast {
  private readonly video = document.createElement('video');
  private isWanted = false;

  constructor(private readonly logger: MediaLogger) {
    Object.assign(this.video, { autoplay: true, muted: true, playsInline: true });
    // People know themselves from the mirror.
    this.video.style.transform = 'scaleX(-1)';
  }

  async startPreview(place: HTMLElement): Promise<number> {
    this.isWanted = true;
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: { width: 1280, height: 720 } });
      if (!this.isWanted) {
        stop(stream);
        return PREVIEW.STOPPED;
      }
      this.video.srcObject = stream;
      place.append(this.video);
      return PREVIEW.SHOWN;
    } catch (error) {
      this.logger.error('The camera gives no picture:', error);
      return FAILURES[(error as Error).name] ?? PREVIEW.FAILED;
    }
  }

  stopPreview(): void {
    this.isWanted = false;
    stop(this.video.srcObject as MediaStream | null);
    this.video.srcObject = null;
    this.video.remove();
  }

  setBeautyEffectOption(on: boolean, { lighteningLevel, smoothnessLevel, rednessLevel }: BeautyOptions): void {
    const light = `brightness(${1 + lighteningLevel / 3}) saturate(${1 + rednessLevel})`;
    this.video.style.filter = on ? `${light} blur(${2 * smoothnessLevel}px)` : '';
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
    current?.stopPreview();
    current = undefined;
  },
};
