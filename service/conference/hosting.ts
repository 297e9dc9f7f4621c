import type { HostRequests, Medium, Participant, PersonalNotice } from '@/platform/media/common/hosting';
import type { Outcome } from '@/platform/media/common/meetingLine';
import { MEETING_CODE, type Flag } from '@/platform/media/common/meetings';
import { flag, number, text, texts, WrongRequest } from '../checks';
import type { ConferenceOptions } from './control';
import type { Meetings } from './meetings';
import type { Place, Places } from './places';
import type { Rules } from './rules';
import type { WaitingRooms } from './waitingRooms';

const { PLACE_LOST, FULL, LOCKED } = MEETING_CODE;
const MOST_MINUTES = 24 * 60;

interface Surroundings {
  meetings: Meetings;
  places: Places;
  rules: Rules;
  waitingRooms: WaitingRooms;
  options: ConferenceOptions;
  /** There is another host than before. */
  hostChanged(conferenceId: string): void;
}

type Handler<Name extends keyof HostRequests> = (place: Place, request: Partial<HostRequests[Name][0]>) => Outcome | void;
type Handlers = { [Name in keyof HostRequests]: Handler<Name> };

const refused = (code: number): Outcome => ({ code });

const wanted = (medium: Medium, enable: Flag): PersonalNotice =>
  medium === 'mic' ? ['onMuteUser', { enableMic: enable }] : ['onOpenUserCamera', { enableCamera: enable }];

/** Whether one more may be heard and seen. */
export const hasRoomToSpeak = (others: Place[], { speakers }: ConferenceOptions): boolean =>
  others.filter(({ record }) => record.mediaState === 1).length < speakers;

export const isHost = ({ record }: Place): boolean => record.role === 1;

/** What only the host of a meeting is served. */
export function hostHandlers({ meetings, places, rules, waitingRooms, options, hostChanged }: Surroundings): Handlers {
  const find = ({ conferenceId }: Place, { userId, deviceId }: Partial<Participant>) =>
    places.ofDevice(conferenceId, text(userId), text(deviceId));

  /** Does something with the device that the host has named. */
  const withDevice =
    <Request extends Participant>(handler: (target: Place, request: Partial<Request>, place: Place) => Outcome | void) =>
    (place: Place, request: Partial<Request>): Outcome | void => {
      const target = find(place, request);
      return target ? handler(target, request, place) : refused(PLACE_LOST);
    };

  /** A client may go on sending, but nobody takes it for on any more. */
  const switchOff = (medium: Medium, targets: Place[]) =>
    places.changeAll(targets.map((target) => [target, medium === 'mic' ? { mic: 0 } : { camera: 0 }]));

  return {
    switchMedium(place, request) {
      const { conferenceId } = place;
      const medium = request.medium === 'camera' ? 'camera' : 'mic';
      const enable = flag(request.enable);
      if (request.userId === undefined) {
        for (const { invited } of places.in(conferenceId)) invited.delete(medium);
        rules.say(conferenceId, medium, enable, flag(request.allowed));
        if (!enable) switchOff(medium, places.in(conferenceId).filter((each) => !isHost(each)));
        return;
      }
      const target = find(place, request);
      if (!target) return refused(PLACE_LOST);
      if (enable) target.invited.add(medium);
      else target.invited.delete(medium);
      target.hear({ personal: wanted(medium, enable) });
      if (!enable) switchOff(medium, [target]);
    },

    setUserMediaState: withDevice((target, { mediaState }) => {
      const others = places.in(target.conferenceId).filter((each) => each !== target);
      if (flag(mediaState) && !hasRoomToSpeak(others, options)) return refused(FULL);
      places.change(target, { mediaState: flag(mediaState) });
    }),

    transferChairman: withDevice((target, _request, place) => {
      if (target === place) return;
      const { mediaState } = target.record;
      places.changeAll(
        [
          [place, { role: 0, ...(!mediaState && { mediaState: 0 }) }],
          [target, { role: 1, mediaState: 1, raiseHands: 0 }],
        ],
        true,
      );
      hostChanged(place.conferenceId);
    }),

    kickOutUser(place, { userId, deviceId }) {
      const wantedUser = text(userId);
      const isMeant = ({ record }: Place) => record.userId === wantedUser && (deviceId === undefined || record.deviceId === deviceId);
      const targets = places.in(place.conferenceId).filter((each) => each !== place && isMeant(each));
      if (!targets.length) return refused(PLACE_LOST);
      places.expel(place.conferenceId, targets);
    },

    lockConference: ({ conferenceId }, { lock }) => rules.change(conferenceId, { lock: flag(lock) }),
    enableAllShare({ conferenceId }, { allShare }) {
      for (const { invited } of places.in(conferenceId)) invited.delete('share');
      rules.change(conferenceId, { allShare: flag(allShare) });
    },
    lockScreen: withDevice(({ conferenceId, uid }, { lock }) => rules.change(conferenceId, { broadcast: flag(lock) ? uid : '' })),

    extendConference({ conferenceId }, request) {
      const minutes = number(request.minutes);
      if (minutes < 1 || minutes > MOST_MINUTES) throw new WrongRequest('The duration is impossible');
      places.tell(conferenceId, { endTime: meetings.extend(conferenceId, minutes) });
    },

    inviteUserShare: withDevice((target) => {
      const { userId, deviceId } = target.record;
      target.invited.add('share');
      target.hear({ personal: ['onInviteShare', { userId, deviceId }] });
    }),
    stopUserShare: withDevice((target) => {
      target.invited.delete('share');
      places.change(target, { shareState: 0 });
    }),

    putDownUserHand: withDevice((target) => {
      const { userId, deviceId } = target.record;
      places.change(target, { raiseHands: 0 });
      target.hear({ personal: ['onUserPutDown', { users: [{ userId, deviceId }] }] });
    }),

    invite({ conferenceId }, { userIds }) {
      if (rules.of(conferenceId).lock) return refused(LOCKED);
      meetings.invite(conferenceId, texts(userIds));
    },

    admit({ conferenceId }, { userIds, isAdmitted }) {
      if (isAdmitted && rules.of(conferenceId).lock) return refused(LOCKED);
      waitingRooms.decide(conferenceId, texts(userIds), isAdmitted === true);
    },
  };
}
