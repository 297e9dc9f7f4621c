import { Events } from '@/platform/runtime/common/events';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { CAPTURED, LIST_SURFACES, OFFER_WINDOW, type SurfaceKind } from '../common/screens';
import { failureOf } from './capture';
import type { MediaLogger, SharedScreen, VideoProfile } from './types';

/** As browsers know them, and TypeScript not yet. */
type Options = DisplayMediaStreamOptions & { monitorTypeSurfaces: 'include' | 'exclude' };

const constraintsOf = ({ width, height, frameRate }: VideoProfile) => ({
  width: { max: width },
  height: { max: height },
  frameRate: { max: frameRate },
});

/** What is captured is limited already. The same limit on its way would drop each picture that comes a little early. */
export const sentAs = (captured: VideoProfile): VideoProfile => ({ ...captured, frameRate: 2 * captured.frameRate });

export function openScreen(line: Pick<PageRuntime, 'ask' | 'askNow' | 'send'>, log: MediaLogger): SharedScreen {
  const changes = new Events<{ change: [] }>(reportError);
  let track: MediaStreamTrack | undefined;
  let profile: VideoProfile | undefined;
  let tries = 0;

  const list = (kind: SurfaceKind) => line.askNow(LIST_SURFACES, kind);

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
    listScreens: () => list('screen'),
    listWindows: () => list('window'),

    async share(kind, id, limits) {
      const turn = ++tries;
      try {
        const captured = await capture(kind === 'window', id, limits);
        const taken = Number(captured.label.split(':')[1]);
        // The browser may have asked the person, and was told something else than this program.
        const others = kind === 'window' ? [taken] : list('screen').map((each) => each.id);
        const isOther = taken !== id && others.includes(taken);
        if (isOther) log.error('The browser has captured', captured.label, 'in place of', kind, id);
        if (isOther || turn !== tries) {
          captured.stop();
          return isOther ? 'failed' : undefined;
        }
        captured.addEventListener('ended', () => captured === track && show());
        profile = sentAs(limits);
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
