import type { Camera, CameraEffects } from '../types';

/** How pages give the strengths of `Beauty`. */
export interface BeautyOptions {
  lighteningContrastLevel: number;
  lighteningLevel: number;
  smoothnessLevel: number;
  rednessLevel: number;
}

/** How the calls end; any other number is another failure. */
export const EFFECT = { DONE: 0, NO_PICTURE: 105 } as const;
const FAILED = -1;

/** What pages ask of the effects over the own camera. A call answers when its effect can be seen, or would be if the camera were on. */
export interface EffectCalls {
  setBeautyEffectOption(enable: boolean, options: BeautyOptions): Promise<number>;
  /** `radius`: pixels of a picture of 360 lines. */
  setBackgroundBlur(enable: boolean, radius: number): Promise<number>;
  /** Puts the picture at this address in the place of the room. */
  setBackgroundReplace(enable: boolean, address: string): Promise<number>;
}

async function fetchPicture(address: string): Promise<ImageBitmap | undefined> {
  try {
    const response = await fetch(address);
    return response.ok ? await createImageBitmap(await response.blob()) : undefined;
  } catch {
    return undefined;
  }
}

export function effectCalls(camera: Camera): EffectCalls {
  let choices = 0;
  const change = async (effects: CameraEffects) => ((await camera.setEffects(effects)) ? EFFECT.DONE : FAILED);
  /** Ending one kind leaves the other. */
  const endBackground = async (kind: 'blur' | 'picture') => {
    const { background } = camera.effects;
    return background && kind in background ? change({ background: undefined }) : EFFECT.DONE;
  };

  return {
    async setBeautyEffectOption(enable, { lighteningContrastLevel, lighteningLevel, smoothnessLevel, rednessLevel }) {
      const levels = { lightening: lighteningLevel, smoothness: smoothnessLevel, redness: rednessLevel };
      return change({ beauty: enable ? { ...levels, contrast: lighteningContrastLevel } : undefined });
    },
    async setBackgroundBlur(enable, radius) {
      choices++;
      return enable ? change({ background: { blur: radius } }) : endBackground('blur');
    },
    async setBackgroundReplace(enable, address) {
      const choice = ++choices;
      if (!enable) return endBackground('picture');
      const picture = await fetchPicture(address);
      if (!picture) return EFFECT.NO_PICTURE;
      // The person may have chosen otherwise meanwhile.
      return choice === choices ? change({ background: { picture } }) : FAILED;
    },
  };
}
