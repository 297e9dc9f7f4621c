import { MEETING_CODE, type EntranceRequests } from '../../common/meetings';
import type { Happening } from './people';
import { END_REASON, type ConfResponse } from './types';

const { OK, NO_HOST, TOO_EARLY, WAITING_ROOM, DENIED, LOCKED } = MEETING_CODE;

/** Milliseconds between two questions; more while a new token is fetched. */
const PAUSE = 1_000;
const RENEWAL = 10_000;
const UNAUTHORISED = 401;

/** Whether it helps to wait after this answer to joining. */
export const isBeforeEntrance = (code: number): boolean => [NO_HOST, TOO_EARLY, WAITING_ROOM].some((each) => each === code);

export type EntranceAnswer = ConfResponse<EntranceRequests['waitForEntrance'][1]>;

/** Stands before a meeting until it can be entered, or never will be. A lost connection changes nothing. */
export class Entrance {
  readonly #isGuest: boolean;
  readonly #ask: () => Promise<EntranceAnswer>;
  readonly #tell: (happenings: Happening[]) => void;
  #timer?: ReturnType<typeof setTimeout>;
  #isOver = false;

  constructor(code: number, ask: () => Promise<EntranceAnswer>, tell: (happenings: Happening[]) => void) {
    this.#isGuest = code === WAITING_ROOM;
    this.#ask = ask;
    this.#tell = tell;
    void this.#look();
  }

  end(): void {
    this.#isOver = true;
    clearTimeout(this.#timer);
  }

  async #look(): Promise<void> {
    const answer = await this.#ask();
    if (this.#isOver) return;
    const isExpired = answer.code === UNAUTHORISED;
    const news = this.#newsOf(answer);
    if (news) this.end();
    else this.#timer = setTimeout(() => void this.#look(), isExpired ? RENEWAL : PAUSE);
    if (isExpired) this.#tell([['onServiceTokenExpired']]);
    else if (news) this.#tell([news]);
  }

  /** Nothing: the wait goes on. */
  #newsOf({ result }: EntranceAnswer): Happening | undefined {
    if (!result) return undefined;
    const { outcome, chairmanId, chairmanDeviceId } = result;
    if (outcome === DENIED) return ['onAgreeJoinConf', { agree: false }];
    if (this.#isGuest && outcome === OK) return ['onAgreeJoinConf', { agree: true }];
    // The host is there, and may still let this guest wait.
    if (!this.#isGuest && [OK, WAITING_ROOM].some((each) => each === outcome))
      return ['onChairmanJoin', { result: { conference: { chairmanId, chairmanDeviceId } } }];
    // A locked meeting may be unlocked.
    return isBeforeEntrance(outcome) || outcome === LOCKED ? undefined : ['onLeaveConf', END_REASON.NORMAL];
  }
}
