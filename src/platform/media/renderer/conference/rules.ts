import type { MeetingRules } from '../../common/hosting';
import type { UserMediaInfo } from '../../common/meetings';
import type { Happening, People } from './people';

/** How the host keeps the meeting, as this device has last heard. Each change answers what there is to tell of it. */
export class Rules {
  #rules?: MeetingRules;
  /** Whom everybody is to see large. */
  #shown?: UserMediaInfo;
  #mediaState?: number;

  /** As the meeting is joined. */
  get state() {
    const { lock, allShare, mic, camera } = this.#rules!;
    return {
      lock,
      allShare,
      enableMic: mic.enable || mic.allowed,
      enableCamera: camera.enable || camera.allowed,
    };
  }

  /** Whether somebody's sound is for the others, whatever their client sends. Films that are shared have some, too. */
  letsBeHeard({ mediaState, role, mic, shareState }: UserMediaInfo): boolean {
    const { enable, allowed } = this.#rules!.mic;
    // Who may unmute does so without the service, too.
    return mediaState === 1 && [role, mic, shareState, enable, allowed].includes(1);
  }

  /** Comes after each change of the people, too: the right to speak is in their records, and who has left isn't shown any more. */
  follow(people: People, own: string, rules = this.#rules!): Happening[] {
    const earlier = this.#rules;
    this.#rules = rules;
    return [
      ...(earlier ? changesOf(earlier, rules) : []),
      ...this.#followRight(people.get(own)),
      ...this.#followShown(people.get(rules.broadcast)),
    ];
  }

  #followRight(self?: UserMediaInfo): Happening[] {
    const earlier = this.#mediaState;
    this.#mediaState = self?.mediaState;
    if (!self || earlier === undefined || earlier === self.mediaState) return [];
    const { userId: targetUserId, deviceId: targetUserDeviceId, mediaState } = self;
    return [['onChangeMediaState', { targetUserId, targetUserDeviceId, mediaState }]];
  }

  #followShown(shown?: UserMediaInfo): Happening[] {
    const earlier = this.#shown;
    this.#shown = shown;
    if (shown?.mediaUid === earlier?.mediaUid) return [];
    const { userId, deviceId, userCombinedId } = (shown ?? earlier)!;
    return [['onLockScreen', { lock: shown ? 1 : 0, userId, deviceId, userCombinedId }]];
  }
}

/** How everybody hears of each rule that has changed. Whom all are to see large is told with their record. */
const TOLD: Record<Exclude<keyof MeetingRules, 'broadcast'>, (rules: MeetingRules, earlier: MeetingRules) => Happening | false> = {
  lock: ({ lock }, earlier) => lock !== earlier.lock && ['onLockConference', lock],
  allShare: ({ allShare }, earlier) => allShare !== earlier.allShare && ['onAllShareEnable', allShare],
  mic: ({ mic: { count, enable, allowed } }, earlier) => count !== earlier.mic.count && ['onAllMute', { enableMic: enable, allowed }],
  camera: ({ camera: { count, enable, allowed } }, earlier) =>
    count !== earlier.camera.count && ['onOpenAllCamera', { enableCamera: enable, allowed }],
};

const changesOf = (earlier: MeetingRules, rules: MeetingRules): Happening[] =>
  Object.values(TOLD).map((tell) => tell(rules, earlier)).filter((happening) => happening !== false);
