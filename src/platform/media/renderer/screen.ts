import { Events } from '@/platform/runtime/common/events';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { CAPTURED, LIST_SURFACES, OFFER_WINDOW } from '../common/screens';
import { failureOf } from './capture';
import type { MediaLogger, SharedScreen, VideoProfile } from './types';

/** As browsers know them, and TypeScript not yet. */
type Options = DisplayMediaStreamOptions & { monitorTypeSurfaces: 'include' | 'exclude' };

const constraintsOf = ({ width, height, frameRate }: VideoProfile) => ({
  width: { max: width },
  height: { max: height },
  frameRate: { max: frameRate },
});

export function openScreen(line: Pick<PageRuntime, 'ask' | 'askNow' | 'send'>, log: MediaLogger): SharedScreen {
  const changes = new Events<{ change: [] }>(reportError);
  let track: MediaStreamTrack | undefined;
  let profile: VideoProfile | undefined;
  let tries = 0;

  const show = (next?: MediaStreamTrack) => {
    if (next === track) return;
    track?.stop();
    track = next;
    changes.emit('change');
  };

  const capture = async (isWindow: boolean, id: number, limits: VideoProfile) => {
    if (isWindow && !(await line.ask(OFFER_WINDOW, id))) throw new DOMException('It has been closed', 'NotFoundError');
    const options: Options = {
      video: { displaySurface: isWindow ? 'window' : 'monitor', ...constraintsOf(limits) },
      monitorTypeSurfaces: isWindow ? 'exclude' : 'include',
    };
    try {
      const stream = await navigator.mediaDevices.getDisplayMedia(options);
      return stream.getVideoTracks()[0]!;
    } finally {
      if (isWindow) line.send(CAPTURED);
    }
  };

  return {
    get track() {
      return track;
    },
    get profile() {
      return profile;
    },
    onChange: (listener) => changes.on('change', listener),
    listScreens: () => line.askNow(LIST_SURFACES, 'screen'),
    listWindows: () => line.askNow(LIST_SURFACES, 'window'),

    async share(kind, id, limits) {
      const turn = ++tries;
      try {
        const captured = await capture(kind === 'window', id, limits);
        const [, number] = captured.label.split(':');
        // The browser may have asked the person, and was told something else than this program.
        const isOther = id !== 0 && Number(number) !== id;
        if (isOther) log.error('The browser has captured', captured.label, 'in place of', kind, id);
        if (isOther || turn !== tries) {
          captured.stop();
          return isOther ? 'refused' : undefined;
        }
        captured.addEventListener('ended', () => captured === track && show());
        profile = limits;
        show(captured);
        return undefined;
      } catch (error) {
        const failure = failureOf(error);
        log.error(`No ${kind} (${failure}):`, error);
        return failure;
      }
    },

    stop() {
      tries++;
      show();
    },
  };
}
