/*
 * Runs one meeting's window from opening to closing. The constructor records the live activity and
 * starts opening the window without waiting for it, so `window` is empty for a while and `close`
 * has to cope with that. When the person closes a visible window, the event is stopped and the
 * page gets an exit notice instead; its answer comes back through `close`. `#isActive` ties these
 * together: once it is false, the window's close event is let through.
 */
import { endLiveActivity, LIVE_ACTIVITY } from '@/common/liveActivity';
import { WINDOW_KIND } from '@/framework/common/windows';
import { scopedLogger, stateStore } from '@/framework/main';
import type { Application } from '@/main/application';
import { openFeatureWindow } from '@/main/featureWindow';
import type { AppWindow } from '@/platform/runtime/main';
import { ConferenceConstants } from '../common/constants';
import { CONFERENCE_EVENTS, type ConfWinCloseRequest, type JoinFailure } from '../common/messages';

const logger = scopedLogger('index', 'conference');

const JOIN_FAILURES: Record<JoinFailure, string> = {
  [ConferenceConstants.CONF_JOIN_FAIL]: 'failed to join',
  [ConferenceConstants.CONF_JOIN_PASSWORD_WRONG]: 'input invalid psw',
  [ConferenceConstants.CONF_JOIN_LOCKED]: 'the meeting is locked',
};

/**
 * Looks at own keys only, so that a text such as "toString" doesn't pass for a failure.
 */
const isJoinFailure = (value: string): value is JoinFailure => Object.hasOwn(JOIN_FAILURES, value);

/** One meeting and its window. */
export class Meeting {
  /** There once the browser has opened it. */
  window?: AppWindow;
  #isActive = true;

  constructor(app: Application, conferenceData: string, ended: () => void) {
    stateStore().setItem(LIVE_ACTIVITY, 'conference');
    void this.#open(app, conferenceData, ended);
  }

  /** Until a request to close it is carried out, or its page has failed. */
  get isActive(): boolean {
    return this.#isActive;
  }

  close({ closeType, value }: ConfWinCloseRequest): void {
    switch (closeType) {
      case ConferenceConstants.CLOSE_WIN_TYPE_DIRECTLY:
        // Ended before the window goes, so that another meeting can be opened during the second
        // that the page gets to stop sharing its screen.
        this.#end();
        this.window?.page.send(CONFERENCE_EVENTS.OPEN_BAND, { bandValue: 0, bandFlag: 1 });
        setTimeout(() => this.window?.destroy(), ConferenceConstants.TIMER_INTERVAL_1000_MS);
        break;
      case ConferenceConstants.CLOSE_WIN_TYPE_DELAY:
        // The value is text: "3000" waits three seconds. The meeting stays active until then.
        setTimeout(() => {
          this.#end();
          this.window?.destroy();
        }, Number(value));
        break;
      case ConferenceConstants.CLOSE_WIN_TYPE_WAIT:
        if (isJoinFailure(value)) {
          logger.info(JOIN_FAILURES[value]);
          this.window?.page.send(CONFERENCE_EVENTS.JOIN_RESULT, value);
        } else {
          logger.info('normal close');
          this.window?.page.send(CONFERENCE_EVENTS.BEFORE_CLOSE, value);
        }
    }
  }

  async #open(app: Application, conferenceData: string, ended: () => void): Promise<void> {
    const window = await openFeatureWindow(app, {
      kind: WINDOW_KIND.CONFERENCE,
      route: ConferenceConstants.ROUTE_CONFROOM,
      width: 1200,
      height: 675,
      minWidth: 1200,
      minHeight: 675,
      keepsDisplayAwake: true,
      handed: () => ({ conferenceData }),
      logger,
      ended: () => {
        this.#end();
        ended();
      },
    });
    if (!window) return;
    // A request to close may have been carried out while the window was being opened. It found no
    // window to destroy, so that is made up for here.
    if (!this.#isActive) return window.destroy();
    this.window = window;
    window.once('ready', () => {
      window.show();
      window.maximise();
    });
    const endWatching = app.runtime.onScreenLock((isLocked) => window.page.send(CONFERENCE_EVENTS.SCREEN_LOCKED, isLocked));
    // The screen lock is watched through the runtime, not the window, so the watching has to be
    // ended with the window.
    window.once('closed', endWatching);
    window.on('focus', () => window.page.send(CONFERENCE_EVENTS.FOCUSED));
    window.on('close', (event) => {
      // Nobody could ask in a window that doesn't show its page yet.
      if (!this.#isActive || !window.isVisible) return;
      event.preventDefault();
      window.focus();
      window.page.send(CONFERENCE_EVENTS.EXIT);
    });
  }

  #end(): void {
    // A request to close and the window's own end both lead here. Only the first may end the live
    // activity, since a newer meeting may have set it again by the second.
    if (!this.#isActive) return;
    this.#isActive = false;
    endLiveActivity('conference');
  }
}
