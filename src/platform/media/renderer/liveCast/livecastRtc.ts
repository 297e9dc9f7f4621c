import { LiveCast, type BeautyOptions, type LiveCastInitInfo, type LiveCastResult } from './index';

type Description = Pick<LiveCastInitInfo, 'logger'> | LiveCastInitInfo;

const PROVIDER = 1;

/** A window's way to see the own camera, with its effects, outside any meeting or lesson: one picture at a time. */
function createLivecastRtc(open: (info: Description) => LiveCast) {
  let instance: LiveCast | undefined;
  let log: LiveCastInitInfo['logger'];

  function current(): LiveCast {
    if (!instance) throw new Error('`init` comes first');
    return instance;
  }

  /** Calls back when the camera is free, and never where there is nothing to release or the module refuses. */
  function release(done: (answer: LiveCastResult) => void): void {
    const released = instance;
    released?.release('settings', (answer) => {
      log.info('release', answer.code);
      if (answer.code !== 0) return;
      if (instance === released) instance = undefined;
      done(answer);
    });
  }

  return {
    /** Takes the place of an earlier one. */
    init(info: Description): LiveCast {
      log = info.logger;
      release(() => undefined);
      return (instance = open(info));
    },
    release,
    async initSettingRtc(): Promise<LiveCastResult> {
      const cast = current();
      const answer = await new Promise<LiveCastResult>((resolve) => cast.init(PROVIDER, resolve));
      cast.onRtcError((error) => log.error('Receive onRtcError event.', error));
      return answer;
    },
    setBeautyEffectOption: (enable: boolean, options: BeautyOptions) => current().setBeautyEffectOption(enable, options),
    /** Answers one of `PREVIEW`. */
    startPreview: (place: HTMLElement) => current().startPreview(place),
    stopPreview: () => current().stopPreview(),
  };
}

export const livecastRtc = createLivecastRtc((info) => new LiveCast(info));
