import type { Medium, Participant, PersonalEvents } from '../../common/hosting';
import type { LineRequests } from '../../common/meetingLine';
import type { ConferenceInfo, Flag, UserMediaInfo } from '../../common/meetings';
import type { Answered, Meeting } from './meeting';
import type { Callback, MediumTarget } from './types';

/** What is told of the host. */
export interface HostEvents extends PersonalEvents {
  /** The host has made somebody else host, perhaps this device. */
  onTransferChairman: [host: { chairmanId: string; chairmanDeviceId: string; userCombinedId: string }];
  /** In place of `onUserLeave`: the host has removed them, perhaps this device, for which the meeting is over then. */
  onUserKickOut: [users: UserMediaInfo[]];
  /** For everybody. With 0 and not `allowed` nobody may switch it on again without being asked. */
  onAllMute: [notice: { enableMic: Flag; allowed: Flag }];
  onOpenAllCamera: [notice: { enableCamera: Flag; allowed: Flag }];
  /** The own right to be heard and seen: the page switches off by itself. */
  onChangeMediaState: [notice: { targetUserId: string; targetUserDeviceId: string; mediaState: Flag }];
  onLockConference: [lock: Flag];
  /** 0: only the host may share. */
  onAllShareEnable: [enable: Flag];
  /** 1: everybody is to see this person large. Whoever joins later hears of it after `onJoinConf`. */
  onLockScreen: [notice: Participant & { lock: Flag; userCombinedId: string }];
  /** The meeting ends later. */
  onExtendConf: [notice: { conference: ConferenceInfo }];
}

type Target = [userId: string, deviceId: string];

/** Those before `applyChairman` are the host's alone: 403 for all others. 2004: that device isn't in the meeting. */
export interface HostCalls {
  setUserMediaState(...request: [...Target, mediaState: Flag, callback: Callback]): void;
  /** The right to be heard and seen moves too, if the new host hasn't got it. */
  transferChairman(...request: [...Target, callback: Callback]): void;
  /** Without a device: all of that person. */
  kickOutUser(userId: string, deviceId: string | undefined, callback: Callback): void;
  lockConference(lock: boolean, callback: Callback): void;
  enableAllShare(enable: Flag, callback: Callback): void;
  /** "1": everybody sees this person large. */
  lockScreen(...request: [...Target, lock: '0' | '1', callback: Callback]): void;
  extendConference(minutes: number, callback: Callback): void;
  inviteUserShare(...request: [...Target, enable: 1, callback: Callback]): void;
  stopUserShare(...request: [...Target, callback: Callback]): void;
  putDownUserHand(...request: [...Target, callback: Callback]): void;

  /** Who is host now; empty while there is none. */
  queryInConfernceInfo(callback: Callback<{ inConferenceInfo: { chairmanId: string } }>): void;
  /** With the host's code, while there is no host. */
  applyChairman(code: string, callback: Callback): void;
  raiseHand(raiseHands: Flag, callback: Callback): void;
  notifyAppData(targets: Participant[], data: string, callback: Callback): void;
}

const flag = (on?: boolean | Flag): Flag => (on ? 1 : 0);

type Ask = <Name extends Exclude<keyof LineRequests, 'join'>>(name: Name, request: LineRequests[Name][0], callback: Callback) => void;

export const hostCalls = (ask: Ask): Omit<HostCalls, 'queryInConfernceInfo'> => ({
  setUserMediaState: (userId, deviceId, mediaState, callback) => ask('setUserMediaState', { userId, deviceId, mediaState }, callback),
  transferChairman: (userId, deviceId, callback) => ask('transferChairman', { userId, deviceId }, callback),
  kickOutUser: (userId, deviceId, callback) => ask('kickOutUser', { userId, deviceId }, callback),
  lockConference: (lock, callback) => ask('lockConference', { lock: flag(lock) }, callback),
  enableAllShare: (allShare, callback) => ask('enableAllShare', { allShare }, callback),
  lockScreen: (userId, deviceId, lock, callback) => ask('lockScreen', { userId, deviceId, lock: flag(lock === '1') }, callback),
  extendConference: (minutes, callback) => ask('extendConference', { minutes }, callback),
  inviteUserShare: (userId, deviceId, _enable, callback) => ask('inviteUserShare', { userId, deviceId }, callback),
  stopUserShare: (userId, deviceId, callback) => ask('stopUserShare', { userId, deviceId }, callback),
  putDownUserHand: (userId, deviceId, callback) => ask('putDownUserHand', { userId, deviceId }, callback),
  applyChairman: (code, callback) => ask('applyChairman', { code }, callback),
  raiseHand: (raiseHands, callback) => ask('raiseHand', { raiseHands }, callback),
  notifyAppData: (targets, data, callback) => ask('notifyAppData', { targets, data }, callback),
});

/** The own device, or what the host wants of others. */
export function switchMedium(
  meeting: Meeting,
  medium: Medium,
  on: boolean | Flag,
  { targetUserId, targetUserDeviceId: deviceId, allowed }: MediumTarget,
): Promise<Answered> {
  if (targetUserId === 'self') return meeting.turn(medium === 'mic' ? 'microphone' : 'camera', Boolean(on));
  const target = targetUserId === 'all' ? { allowed: flag(allowed) } : { userId: targetUserId, deviceId };
  return meeting.request('switchMedium', { medium, enable: flag(on), ...target });
}
