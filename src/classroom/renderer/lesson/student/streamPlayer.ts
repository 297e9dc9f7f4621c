import { onScopeDispose, reactive } from 'vue';
import type { LivePlayer } from '@/platform/media/renderer/types';
import { onClassroomEvent } from '../../server/eventBus';

/** Milliseconds before a stream is loaded for the first time; and until a broken one is tried again. */
const LOAD_DELAY = 3000;
const RETRY_PAUSE = 2000;
const RETRIES = 3;
/** Milliseconds between two looks for a new picture, and how many of them without any make a frozen one. */
const LOOK_PAUSE = 3000;
const FROZEN_LOOKS = 3;

interface Parts {
  player: LivePlayer;
  /** Where the stream is now; nothing while it can't be found. */
  findUrl(): Promise<string | undefined>;
  /** A picture has stood still, or all tries have failed. */
  failed(error: string): void;
}

const FROZEN = 'retry pull Stream after playing 3 times fail.';
const GIVEN_UP = 'retry pull Stream 3 times fail, neeed to manual pull stream.';

/** Plays one of the tutor's streams and brings it back after breaks, for as long as the component that calls this is there. */
export function createStreamPlayer({ player, findUrl, failed }: Parts) {
  const state = reactive({
    /** No picture has come yet, or none any more. */
    isLoading: false,
    /** All tries have failed: the person may begin anew. */
    isBroken: false,
  });
  let retries = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let looks: ReturnType<typeof setInterval> | undefined;
  /** Counts loads: an address that comes late belongs to an earlier one. */
  let load = 0;

  function reset(): void {
    load++;
    clearTimeout(timer);
    clearInterval(looks);
    player.reset();
  }

  function loadAfter(delay: number): void {
    reset();
    const own = load;
    timer = setTimeout(async () => {
      const url = await findUrl();
      if (own !== load) return;
      if (!url) return retry();
      player.load(url);
      lookForFrozen();
    }, delay);
  }

  function retry(): void {
    reset();
    if (retries === RETRIES) {
      Object.assign(state, { isLoading: false, isBroken: true });
      failed(GIVEN_UP);
      return;
    }
    retries++;
    state.isLoading = true;
    loadAfter(RETRY_PAUSE);
  }

  function lookForFrozen(): void {
    let seen = 0;
    let still = 0;
    looks = setInterval(() => {
      const { decodedFrames } = player;
      still = decodedFrames === seen ? still + 1 : 0;
      seen = decodedFrames;
      if (still < FROZEN_LOOKS) return;
      failed(FROZEN);
      retry();
    }, LOOK_PAUSE);
  }

  function stop(): void {
    reset();
    Object.assign(state, { isLoading: false, isBroken: false });
  }

  function play(): void {
    retries = 0;
    Object.assign(state, { isLoading: true, isBroken: false });
    loadAfter(LOAD_DELAY);
  }

  // One that has ended without a word has only broken, too.
  onScopeDispose(player.on('broken', retry));
  onScopeDispose(stop);
  // What has kept the page from the service has kept it from the stream.
  onClassroomEvent('onWebsocketReconnected', () => {
    if (state.isBroken) play();
  });

  return Object.assign(state, {
    play,
    /** The first picture of a load is there. */
    loaded(): void {
      retries = 0;
      Object.assign(state, { isLoading: false, isBroken: false });
    },
    stop,
  });
}
