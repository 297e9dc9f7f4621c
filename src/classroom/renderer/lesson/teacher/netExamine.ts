/*
 * Checks the tutor's microphone, loudspeaker and screen size in turn and keeps the progress in one
 * reactive state for a component to show. start listens for seven seconds and then stops at the
 * loudspeaker step, because only a person can say whether they hear something. answerSpeaker
 * records that answer and goes on to the screen. The steps share one timer and one open
 * microphone, and both are given up with the calling scope.
 */
import { onScopeDispose, reactive } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { openMeter } from '@/platform/media/renderer/meter';
import { openMicrophone } from '@/platform/media/renderer/microphone';
import { volumeOf } from '@/platform/media/renderer/volume';

const log = scopedLogger('netExamine', 'classroom');

export const STEP = { MICROPHONE: 1, SPEAKER: 2, RESOLUTION: 3 } as const;

/** Milliseconds. */
const LISTENING = 7000;
const REPORT = 500;
const SCREEN_PAUSE = 500;
const LAST_LOOK = 2000;

const LOUDEST = 255;
/** What all reports together have at least when somebody has spoken. */
const HEARD = 60;

/**
 * Sizes are compared exactly, and their order is the order in which they are ticked off.
 */
const SCREENS: readonly [width: number, height: number][] = [
  [160, 120],
  [320, 180],
  [320, 240],
  [640, 360],
  [640, 480],
  [1024, 768],
  [1280, 720],
  [1280, 1024],
  [1360, 768],
  [1366, 768],
  [1600, 900],
  [1440, 1050],
  [1680, 1050],
  [1920, 1080],
];

interface Listening {
  /** How loud it was since the last reading, from 0 to 255. */
  read(): number;
  close(): void;
}

/** Nobody else hears it. */
function listen(): Listening {
  const microphone = openMicrophone(log);
  const meter = openMeter(microphone);
  // Not awaited: the readings start at once, whether or not the microphone is on yet.
  void microphone.turnOn();
  return {
    read: () => volumeOf(meter.read()),
    close() {
      meter.close();
      microphone.close();
    },
  };
}

/**
 * A function, so that each check gets its own objects and none shares results with an earlier one.
 */
const atFirst = () => ({
  /** 0 before the first step. */
  currentTestSuite: 0,
  /** -1 before a run, 0 during it, 1 after it. */
  checkEnd: -1,
  /** From 0 to 100. */
  inputVolume: 0,
  testSuites: [
    { id: STEP.MICROPHONE, label: 'KVT_Microphone', notError: true, extra: '' },
    { id: STEP.SPEAKER, label: 'KVT_Speaker', notError: true, extra: '' },
    { id: STEP.RESOLUTION, label: 'KVT_Resolution', notError: true, extra: '' },
  ],
  profiles: SCREENS.map(([width, height]) => ({ width, height, status: 'pending' as 'pending' | 'resolve' | 'reject' })),
});

/** Looks at the tutor's microphone, loudspeaker and screen, one after the other, until the component that calls this is gone. */
export function createNetExamine(openListening = listen) {
  const state = reactive(atFirst());
  let listening: Listening | undefined;
  // One variable is enough because the steps follow each other; a second pause at the same time
  // would hide the first from the cleanup.
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** Never ends when the run is given up. */
  const pause = (duration: number) => new Promise((resolve) => (timer = setTimeout(resolve, duration)));

  // Clearing the timer leaves the awaited pause pending for good, so no later line of the run
  // touches the state. After a finished listening this closes it a second time.
  onScopeDispose(() => {
    clearTimeout(timer);
    listening?.close();
  });

  // Steps count from 1 and the list from 0. After the last step currentTestSuite is 4, which
  // matches no step.
  function end(step: number, notError: boolean, extra: string): void {
    Object.assign(state.testSuites[step - 1]!, { notError, extra });
    state.currentTestSuite = step + 1;
  }

  async function lookAtScreen(): Promise<void> {
    // Browsers report CSS pixels, so display scaling counts: a 1920 by 1080 screen at 125 percent
    // reads as 1536 by 864 and fits no entry.
    const { width, height } = screen;
    for (const profile of state.profiles) {
      await pause(SCREEN_PAUSE);
      profile.status = profile.width === width && profile.height === height ? 'resolve' : 'reject';
    }
    await pause(LAST_LOOK);
    const isKnown = state.profiles.some(({ status }) => status === 'resolve');
    end(STEP.RESOLUTION, isKnown, isKnown ? i18n.t('KVT_Liveportal_teaSUP', [`${width} * ${height}`]) : '');
    state.checkEnd = 1;
  }

  return {
    state,

    async start(): Promise<void> {
      Object.assign(state, { checkEnd: 0, currentTestSuite: STEP.MICROPHONE });
      listening = openListening();
      let totalVolume = 0;
      // Fourteen rounds, 7000 / 500, each waiting before it reads.
      for (let time = 0; time < LISTENING; time += REPORT) {
        await pause(REPORT);
        // Rounded down before it is added up, so quiet sound loses its fraction: 12 of 255 counts
        // as 4, not 4.7.
        state.inputVolume = Math.floor((listening.read() / LOUDEST) * 100);
        totalVolume += state.inputVolume;
      }
      // The microphone is released before the result shows, not held until the component goes.
      listening.close();
      const isHeard = totalVolume >= HEARD;
      end(STEP.MICROPHONE, isHeard, i18n.t(isHeard ? 'KVT_Liveportal_teaMKFZC' : 'KVT_Liveportal_teaNoTalk'));
    },

    /** Whether the person hears the music. */
    answerSpeaker(isHeard: boolean): Promise<void> {
      end(STEP.SPEAKER, isHeard, i18n.t(isHeard ? 'KVT_Liveportal_teaYSQZC' : 'KVT_Liveportal_teaYSQBZC'));
      // The promise resolves when the whole check is over, with checkEnd at 1.
      return lookAtScreen();
    },
  };
}
