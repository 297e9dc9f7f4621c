import { Events } from '@/platform/runtime/common/events';
import { openMixer } from './mixer';
import type { Mixer, Source } from './types';

export interface Voice extends Source {
  close(): void;
}

/** The microphone, and the computer's sound with it while there is any. */
export function openVoice(microphone: Source, sound: Source): Voice {
  const changes = new Events<{ change: [] }>(reportError);
  let mixer: Mixer | undefined;
  const follow = () => {
    if (sound.track && !mixer) {
      mixer = openMixer();
      mixer.add(microphone);
      mixer.add(sound);
    } else if (!sound.track) {
      mixer?.close();
      mixer = undefined;
    }
    changes.emit('change');
  };
  const ends = [microphone, sound].map((source) => source.onChange(follow));
  follow();
  return {
    get track() {
      return mixer?.track ?? microphone.track;
    },
    onChange: (listener) => changes.on('change', listener),
    close() {
      for (const end of ends) end();
      mixer?.close();
    },
  };
}
