import type { Surface } from '../../common/screens';
import { shareUidOf } from '../../common/stage';
import type { Flag } from '../../common/meetings';
import { OwnShare } from '../ownShare';
import type { SharedScreen, VideoProfile } from '../types';
import { DONE, NO_DEVICE, type Answered } from './results';
import { LIVE_PERSON_REFUSED, type LiveCastResult } from './types';

/** A screen of the first list, or a window of the second. */
export type ShareSource = Pick<Surface, 'id' | 'width' | 'height'>;

export interface ShareRequest {
  shareObject: ShareSource;
  shareType: 'screen' | 'windows';
  encodeParams: VideoProfile;
}

/** The tutor's shared screen. */
export class Sharing extends OwnShare<Answered> {
  constructor(screen: SharedScreen, report: (shareState: Flag) => Promise<Answered>) {
    const refused: LiveCastResult<never> = { code: LIVE_PERSON_REFUSED, msg: 'The person has refused it' };
    super({ screen, report, failure: (_kind, reason) => [reason === 'refused' ? refused : NO_DEVICE] });
  }

  /** Answers the name under which others see the screen. */
  async begin({ shareObject, shareType, encodeParams }: ShareRequest, uid: number): Promise<Answered<{ mediaUid: number }>> {
    const [result, notices] = await this.start(shareType === 'windows' ? 'window' : 'screen', shareObject.id, encodeParams);
    return [result.code === DONE.code ? { ...result, result: { mediaUid: shareUidOf(uid) } } : result, notices];
  }
}
