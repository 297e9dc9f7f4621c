import type { LineRequests, Outcome } from '@/platform/media/common/meetingLine';
import { MEETING_CODE } from '@/platform/media/common/meetings';
import { flag } from '../checks';
import type { Place, Places } from './places';
import type { Rules } from './rules';

/** Lets one device after the other share its screen. */
export function shareHandler(places: Places, rules: Rules) {
  return (place: Place, { shareState, instead }: Partial<LineRequests['share'][0]>): Outcome => {
    const { conferenceId, invited, record } = place;
    if (flag(shareState)) {
      if (!record.role && !rules.of(conferenceId).allShare && !invited.has('share')) return { code: MEETING_CODE.SHARING_FORBIDDEN };
      const others = places.in(conferenceId).filter((each) => each !== place && each.record.shareState === 1);
      if (others.some(({ uid }) => uid !== instead)) return { code: MEETING_CODE.SHARING_TAKEN };
      invited.delete('share');
      places.changeAll([...others.map((each): [Place, { shareState: 0 }] => [each, { shareState: 0 }]), [place, { shareState: 1 }]]);
    } else {
      places.change(place, { shareState: 0 });
    }
    return { code: MEETING_CODE.OK };
  };
}
