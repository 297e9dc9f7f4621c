import type { Source, Views } from './types';

interface View {
  video: HTMLVideoElement;
  remove(): void;
}

function addView(source: Source, place: HTMLElement): View {
  const video = document.createElement('video');
  Object.assign(video, { autoplay: true, muted: true, playsInline: true });
  Object.assign(video.style, { display: 'block', width: '100%', height: '100%' });
  let shown: MediaStreamTrack | undefined;
  const follow = () => {
    if (shown === source.track) return;
    shown = source.track;
    video.srcObject = shown ? new MediaStream([shown]) : null;
  };
  const end = source.onChange(follow);
  follow();
  place.append(video);
  return {
    video,
    remove() {
      end();
      video.srcObject = null;
      video.remove();
    },
  };
}

export function openViews(): Views {
  const views = new Map<Source, Map<HTMLElement, View>>();

  const remove: Views['remove'] = (source, place) => {
    const shown = views.get(source);
    for (const [each, view] of shown ?? []) {
      if (place && place !== each) continue;
      view.remove();
      shown!.delete(each);
    }
    if (!shown?.size) views.delete(source);
  };

  return {
    show(source, place, { mode = 'cover', isMirrored = false } = {}) {
      let view = views.get(source)?.get(place);
      // Whoever owns the place may have emptied it.
      if (view?.video.parentNode !== place) {
        remove(source, place);
        view = addView(source, place);
        if (!views.has(source)) views.set(source, new Map());
        views.get(source)!.set(place, view);
      }
      view.video.style.objectFit = mode;
      view.video.style.transform = isMirrored ? 'scaleX(-1)' : '';
    },
    setMode(source, mode) {
      for (const { video } of views.get(source)?.values() ?? []) video.style.objectFit = mode;
    },
    remove,
    close() {
      for (const source of [...views.keys()]) remove(source);
    },
  };
}
