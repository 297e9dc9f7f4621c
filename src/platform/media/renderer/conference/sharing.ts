import type { Surface } from '../../common/screens';
import type { Flag, UserMediaInfo } from '../../common/meetings';
import type { SharedScreen, VideoProfile } from '../types';
import type { Answered } from './meeting';
import { DEVICE_FAILED, PERSON_REFUSED, type Callback } from './types';

export interface ShareEvents {
  /** Somebody's screen is shown to all, or no longer; perhaps the own one. Whoever joins later hears of it after `onJoinConf`. */
  onUserShare: [notice: Pick<UserMediaInfo, 'shareMediaUid' | 'shareState' | 'mediaUid' | 'userId' | 'deviceId' | 'userCombinedId'>];
}

type Place = Pick<Surface, 'x' | 'y' | 'width' | 'height'>;

export interface ScreenDisplayInfo extends Place {
  /** Address of a small picture, as below. */
  imageUrl: string;
  displayId: Place;
}

export interface ScreenWindowInfo extends Place {
  imageUrl: string;
  name: string;
  id: number;
  windowId: number;
  originWidth: number;
  originHeight: number;
}

export type StartShareParams = { encodeParams: VideoProfile } & (
  | { shareType: 'screen'; shareObject: Pick<ScreenDisplayInfo, 'displayId' | 'width' | 'height'> }
  | { shareType: 'windows'; shareObject: Pick<ScreenWindowInfo, 'id' | 'windowId' | 'width' | 'height'> }
);

export interface ShareCalls {
  getScreenDisplaysInfo(): ScreenDisplayInfo[];
  /** Without the page's own window. */
  getScreenWindowsInfo(): ScreenWindowInfo[];
  /**
   * Comes right after a person's click, and ends what others share. `DEVICE_FAILED`: nothing is to be seen of it; 2014: only the host may share; 2027: somebody else has begun this moment.
   */
  startShare(params: StartShareParams, callback: Callback): void;
  /** Nothing is seen any more, whatever the server answers. */
  stopShare(callback: Callback): void;
  /** The others hear what this computer plays, too. */
  enableLoopbackRecording(on: boolean, reserved: null): number;
}

const placeOf = ({ x, y, width, height }: Place): Place => ({ x, y, width, height });

export const displaysOf = (screens: Surface[]): ScreenDisplayInfo[] =>
  screens.map(({ imageUrl, ...surface }) => ({ imageUrl, displayId: placeOf(surface), ...placeOf(surface) }));

export const windowsOf = (windows: Surface[], own: number): ScreenWindowInfo[] =>
  windows
    .filter(({ windowId }) => windowId !== own)
    .map(({ id, name, imageUrl, ...surface }) => {
      const { width: originWidth, height: originHeight } = surface;
      return { id, windowId: id, name, imageUrl, ...placeOf(surface), originWidth, originHeight };
    });

const isSame = (one: Place, other: Place) => one.x === other.x && one.y === other.y;

/** The own shared screen, in step with what the server says of it. */
export class Sharing {
  /** A call is under way, which sees to both. */
  #isBusy = false;

  constructor(
    private readonly screen: SharedScreen,
    private readonly report: (shareState: Flag) => Promise<Answered>,
  ) {}

  start({ shareType, shareObject, encodeParams }: StartShareParams): Promise<Answered> {
    return this.#do(async () => {
      const id =
        shareType === 'windows'
          ? shareObject.windowId
          : this.screen.listScreens().find((each) => isSame(each, shareObject.displayId))?.id;
      const kind = shareType === 'windows' ? 'window' : 'screen';
      const failure = id === undefined ? 'missing' : await this.screen.share(kind, id, encodeParams);
      if (failure) return [{ code: failure === 'refused' ? PERSON_REFUSED : DEVICE_FAILED, msg: `No ${kind} is captured (${failure})` }];
      const answered = await this.report(1);
      if (answered[0].code) this.screen.stop();
      return answered;
    });
  }

  stop(): Promise<Answered> {
    return this.#do(() => {
      this.screen.stop();
      return this.report(0);
    });
  }

  /** After each change of either: others end the sharing, and so does who closes the window that is shown. */
  async follow(shareState: Flag = 0): Promise<Answered | undefined> {
    if (this.#isBusy) return undefined;
    if (this.screen.track && !shareState) this.screen.stop();
    return !this.screen.track && shareState ? this.#do(() => this.report(0)) : undefined;
  }

  async #do(work: () => Promise<Answered>): Promise<Answered> {
    this.#isBusy = true;
    try {
      return await work();
    } finally {
      this.#isBusy = false;
    }
  }
}
