import mpegts from 'mpegts.js';
import { Events } from '@/platform/runtime/common/events';
import type { LivePlayer, LivePlayerEvents, MediaLogger } from './types';

/** Seconds behind the sender: what a player may wait for at most, and what it tries to reach. */
const DELAY = { liveSyncMaxLatency: 0.5, liveSyncTargetLatency: 0.25, liveSyncPlaybackRate: 1.2 };

mpegts.LoggingControl.enableAll = false;

export function openLivePlayer(video: HTMLVideoElement, log: MediaLogger): LivePlayer {
  const events = new Events<LivePlayerEvents>(reportError);
  let engine: mpegts.Player | undefined;
  let decodedFrames = 0;

  const reset = () => {
    engine?.destroy();
    engine = undefined;
    decodedFrames = 0;
  };

  function load(url: string): void {
    reset();
    const started = mpegts.createPlayer({ type: 'flv', isLive: true, url }, { enableStashBuffer: false, liveSync: true, ...DELAY });
    engine = started;
    const broken = (reason: string) => {
      if (engine !== started) return;
      log.info('A live stream has ended:', reason);
      events.emit('broken', reason);
    };
    started.on(mpegts.Events.ERROR, (type: string, detail: string) => broken(`${type}: ${detail}`));
    started.on(mpegts.Events.LOADING_COMPLETE, () => broken('ended'));
    started.on(mpegts.Events.STATISTICS_INFO, (statistics: { decodedFrames?: number }) => {
      if (engine === started) decodedFrames = statistics.decodedFrames ?? 0;
    });
    started.attachMediaElement(video);
    started.load();
  }

  const resized = () => {
    if (video.videoWidth) events.emit('size', video.videoWidth, video.videoHeight);
  };
  video.addEventListener('resize', resized);

  return {
    load,
    reset,
    get decodedFrames() {
      return decodedFrames;
    },
    on: (event, listener) => events.on(event, listener),
    close() {
      reset();
      video.removeEventListener('resize', resized);
    },
  };
}
