import type { SurfaceKind } from '../common/screens';
import type { Flag } from '../common/meetings';
import type { CaptureFailure, SharedScreen, VideoProfile } from './types';

interface Parts<Answer> {
  screen: SharedScreen;
  /** Tells the server that the screen is shown, or no longer. */
  report(shareState: Flag): Promise<Answer>;
  /** The answer where nothing is captured. */
  failure(kind: SurfaceKind, failure: CaptureFailure): Answer;
}

/** The own shared screen, in step with what the server says of it. */
export class OwnShare<Answer extends readonly [result: { code: number | string }, ...rest: unknown[]]> {
  /** A call is under way, which sees to both. */
  #isBusy = false;

  constructor(private readonly parts: Parts<Answer>) {}

  /** Without an id there is no such thing any more. */
  start(kind: SurfaceKind, id: number | undefined, profile: VideoProfile): Promise<Answer> {
    return this.#do(async () => {
      const { screen, report, failure } = this.parts;
      const failed = id === undefined ? 'missing' : await screen.share(kind, id, profile);
      if (failed) return failure(kind, failed);
      const answered = await report(1);
      if (answered[0].code) screen.stop();
      return answered;
    });
  }

  stop(): Promise<Answer> {
    return this.#do(() => {
      this.parts.screen.stop();
      return this.parts.report(0);
    });
  }

  /** After each change of either: others end the sharing, and so does who closes the window that is shown. */
  async follow(shareState: Flag = 0): Promise<Answer | undefined> {
    const { screen, report } = this.parts;
    if (this.#isBusy) return undefined;
    if (screen.track && !shareState) screen.stop();
    return !screen.track && shareState ? this.#do(() => report(0)) : undefined;
  }

  async #do(work: () => Promise<Answer>): Promise<Answer> {
    this.#isBusy = true;
    try {
      return await work();
    } finally {
      this.#isBusy = false;
    }
  }
}
