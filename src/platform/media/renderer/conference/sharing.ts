import type { Surface, SurfaceKind } from '../../common/screens';
import type { Flag, UserMediaInfo } from '../../common/meetings';
import { OwnShare } from '../ownShare';
import type { CaptureFailure, SharedScreen, VideoProfile } from '../types';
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
   * Comes right after a person's click, and ends what others share. `DEVICE_FAILED`: nothing is to be seen of it; 2014: only
   * the host may share; 2027: somebody else has begun this moment.
   */
  startShare(params: StartShareParams, callback: Callback): void;
  /** Nothing is seen any more, whatever the server answers. */
  stopShare(callback: Callback): void;
  /** Whether others can hear what this computer plays. */
  hasLoopback(): Promise<boolean>;
  /** The others hear what this computer plays, too. Answers 0 when they do, or no longer. */
  enableLoopbackRecording(on: boolean, reserved: null): Promise<number>;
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

/** The own shared screen in a meeting. */
export class Sharing extends OwnShare<Answered> {
  constructor(
    private readonly screen: SharedScreen,
    report: (shareState: Flag) => Promise<Answered>,
  ) {
    const failure = (kind: SurfaceKind, reason: CaptureFailure): Answered => [
      { code: reason === 'refused' ? PERSON_REFUSED : DEVICE_FAILED, msg: `No ${kind} is captured (${reason})` },
    ];
    super({ screen, report, failure });
  }

  begin({ shareType, shareObject, encodeParams }: StartShareParams): Promise<Answered> {
    if (shareType === 'windows') return this.start('window', shareObject.windowId, encodeParams);
    const id = this.screen.listScreens().find((each) => isSame(each, shareObject.displayId))?.id;
    return this.start('screen', id, encodeParams);
  }
}
