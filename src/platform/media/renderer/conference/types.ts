import type { Dispose } from '@/platform/runtime/common/channel';
import type { ConferenceInfo, Flag, MeetingRequests, UserMediaInfo, WaitingUser } from '../../common/meetings';
import type { EffectCalls } from '../effects/calls';
import type { VideoProfile } from '../types';
import type { HostCalls, HostEvents } from './hosting';
import type { AnnotationCalls, AnnotationEvents } from './annotation';
import type { ShareCalls, ShareEvents } from './sharing';

/** How a request has ended. Each ends once. */
export interface ConfResponse<Result = unknown> {
  /**
   * 0: success. Else a code of the meeting server, an HTTP status such as 401, or `NOT_REACHED`: the server can't be reached,
   * or was silent for 15 seconds.
   */
  code: number | string;
  msg: string;
  /** With success only. */
  result?: Result;
}

export const NOT_REACHED = '100001';
/** The microphone or camera is missing, busy or refused. */
export const DEVICE_FAILED = '100002';
/** The person has told the browser that nothing is to be shared. */
export const PERSON_REFUSED = '100003';

export type Callback<Result = unknown> = (response: ConfResponse<Result>) => void;

export interface ConfSdkInitInfo {
  userInfo: {
    accessToken: string;
    devType: string;
    devModel: string;
    deviceId: string;
    terminalType: number;
    userId: string;
    siteId: string;
    nickname: string;
    headImg: string;
    country: string;
  };
  envInfo: { env: number; appId: string; serviceId: string; appVer: string };
  dataPath?: string;
}

export interface ConfJoinParams {
  enableMic: Flag;
  enableCamera: Flag;
  /** The host's or the participants'. */
  code: string;
  conferenceInfo: Pick<ConferenceInfo, 'conferenceId'>;
  /** None: the default camera. */
  cameraId: string | null;
}

/** The joined meeting's state at the time of joining. */
export interface JoinResult {
  conferenceId: string;
  mediaDataEncrypt: Flag;
  /** 1: everybody may share. */
  allShare: Flag;
  /** 0: sizes count by their `rotation`, and each report of the own picture by itself. */
  mediaProvider: Flag;
  /** Both are empty while there is no host. */
  chairmanId: string;
  chairmanDeviceId: string;
  /** 0: the host has switched all off, and nobody may switch it on. */
  enableMic: Flag;
  enableCamera: Flag;
  lock: Flag;
}

export type OwnDevice = 'microphone' | 'camera';

/** Why a meeting is over for this device. */
export const END_REASON = {
  NORMAL: 0,
  NETWORK: 3,
  /** The host has removed the person. */
  KICKED_OUT: 4,
  /** The server can't say. */
  UNKNOWN: 5,
} as const;

export const CONNECTION_STATE = {
  /** The line to the meeting server; people see and hear each other without it, too. */
  LINKED: 1,
  /** At least one other person can be seen and heard. */
  MEDIA_LINKED: 2,
  UNLINKED: 3,
  /** Nothing comes from anybody any more. */
  MEDIA_UNLINKED: 4,
  /** For good: the same person and device have joined anew. */
  CLOSED: 6,
} as const;

export interface Speaker {
  userId: string;
  deviceId: string;
  nickname: string;
  volume: number;
}

/** Bitrates are in thousands a second, losses in percent, delays in milliseconds. */
export interface LocalAudioStats {
  sentSampleRate: number;
  sentBitrate: number;
}

export interface LocalVideoStats {
  sentBitrate: number;
  encodedFrameWidth: number;
  encodedFrameHeight: number;
  sentFrameRate: number;
}

export interface RemoteAudioStats {
  /** The `mediaUid` as a number. */
  uid: number;
  receivedSampleRate: number;
  receivedBitrate: number;
  audioLossRate: number;
  networkTransportDelay: number;
}

export interface RemoteVideoStats {
  uid: number;
  receivedBitrate: number;
  width: number;
  height: number;
  decoderOutputFrameRate: number;
  packetLossRate: number;
  delay: number;
}

/**
 * What a meeting tells. The records are copies, and while a handler runs the lists show the new state already. What has
 * changed while the line was lost comes after `onWsReconnected`.
 */
export interface ConferenceEvents extends HostEvents, ShareEvents, AnnotationEvents {
  /** Pictures and sound can come now; before `onJoinConf`. */
  onRtcInit: [];
  /** The outcome of `join`. */
  onJoinConf: [notice: ConfResponse<JoinResult>];
  /** In place of `onJoinConf`: the host has to let this guest in. */
  onJoinWaitingRoom: [];
  /** What the host has said of the waiting guest, who joins again then. */
  onAgreeJoinConf: [answer: { agree: boolean }];
  /** After `onJoinConf` with 2007 or 2060: there is a host now. Joining again helps. */
  onChairmanJoin: [notice: { result: { conference: { chairmanId: string; chairmanDeviceId: string } } }];
  /** The host's list of waiting guests has changed. */
  onUserJoinWaitingRoom: [];
  onUserLeaveWaitingRoom: [];
  onWaitingRoomUserUpdate: [];
  onUserJoin: [users: UserMediaInfo[]];
  onUserLeave: [users: UserMediaInfo[]];
  /** Something of a record has changed, the own one included. */
  onUserUpdate: [users: UserMediaInfo[]];
  /** Comes before `onUserUpdate`. */
  onUserNameChange: [users: UserMediaInfo[]];
  /** Somebody has become host, perhaps this device. */
  onUpdateChairman: [host: { chairmanId: string; chairmanDeviceId: string; userCombinedId: string }];
  /** The host has left, and the meeting goes on. */
  onReleaseChairman: [host: { userCombinedId: string }];
  /** Nothing comes from somebody who is still listed, until the next `onUserUpdate`. `uid` is the `mediaUid` as a number. */
  onUserOffLine: [user: { uid: number }];
  /** Who speaks, the loudest first; empty in silence. `volume` from 0 to 255. */
  onAudioVolumeIndication: [notice: { speakers: Speaker[] }];
  /** Every two seconds, as the next three. */
  onLocalAudioStats: [notice: { states: LocalAudioStats }];
  /** Of the picture in small and then in large, as others have asked for it. `type` 0: the camera. */
  onLocalVideoStats: [notice: { states: LocalVideoStats; type: 0 | 1 }];
  onRemoteAudioStats: [notice: { states: RemoteAudioStats }];
  onRemoteVideoStats: [notice: { states: RemoteVideoStats; type: 0 | 1 }];
  /** With a stream's first picture and each change. `uid` 0 is the own camera. */
  onVideoSizeChanged: [video: { uid: number; width: number; height: number; rotation: number }];
  /** These were on, or were to be on from the beginning, and give nothing: they are missing, taken or refused. */
  onDevicesFailed: [devices: OwnDevice[]];
  /** The meeting is over for this device: one of `END_REASON`. Not after the own `leaveConference`. */
  onLeaveConf: [reason: number];
  /** One of `CONNECTION_STATE`. */
  onStateChange: [state: number];
  /** This try to get the lost line back has failed. The server keeps the place for as long as six of them take. */
  onWsReconnecting: [attempt: number];
  onWsReconnected: [];
  /** `updateServiceToken` with a new one lets the meeting go on. */
  onServiceTokenExpired: [];
  onNetWorkError: [];
}

/** One handler an event; a later one takes its place. */
type Registrations = {
  [Name in keyof ConferenceEvents]: (handler: (...args: ConferenceEvents[Name]) => void) => void;
};

/** `initSdk` comes first. */
type Requests = {
  [Name in keyof MeetingRequests]: (
    request: MeetingRequests[Name][0],
    callback: Callback<MeetingRequests[Name][1]>,
  ) => void;
};

export interface Previewer {
  getVideoDevices(): VideoDevice[];
  /** Told whenever the list has become another. */
  onVideoDevicesChange(listener: () => void): Dispose;
  /** 0: the camera is there. */
  setVideoDevice(deviceId: string): number;
  /** The camera's picture becomes the element's last child. 0: there is one, or the preview was stopped meanwhile. */
  startPreview(place: HTMLElement): Promise<number>;
  stopPreview(): number;
}

export interface VideoDevice {
  deviceid: string;
  devicename: string;
}

export interface MediumTarget {
  /** "self", "all" or an id. All but "self" are for the host. */
  targetUserId: string;
  targetUserDeviceId?: string;
  /** With "all": people may switch it on again. */
  allowed?: boolean | Flag;
}

/** What a server offers, in its own words. */
export interface BackgroundImages {
  backImage?: { backGround?: { url: string }[] };
  blur?: { radius?: number | string };
}

export interface RenderOptions {
  /** "local", or a `mediaUid`; with `isShare` a `shareMediaUid`. */
  uid: string | number;
  renderView: HTMLElement;
  /** As in `setupViewContentMode`. Without one, what was set there last holds. */
  renderMode?: number;
  isShare?: boolean | Flag;
}

/**
 * Meetings in this window: one object. Numbers that calls answer at once are 0 for success. A callback is called after the
 * call has returned, and before the events that the request causes.
 */
export interface Conference extends Registrations, Requests, HostCalls, EffectCalls, ShareCalls, AnnotationCalls {
  /** Again with every new user. */
  initSdk(info: ConfSdkInitInfo): void;
  updateServiceToken(accessToken: string): void;

  getPreviewer(): Previewer;
  /** The list follows what is plugged in and out. Empty until the first cameras are found, a moment after `initSdk`. */
  getVideoDevices(): VideoDevice[];

  /** The outcome comes through `onJoinConf`. */
  join(params: ConfJoinParams): void;
  /** Also ends a wait. Media and events end at once, whatever the answer. `endsForAll` is the host's alone; anybody else gets 403 and leaves. */
  leaveConference(endsForAll: boolean, callback: Callback): void;

  /** The own record; none outside a meeting. */
  getLocalUser(): UserMediaInfo | undefined;
  /** All records, the own one included, in the order of joining. */
  getUserList(): UserMediaInfo[];
  /** For the host; empty for all others. */
  getWaitingRoomUsers(): WaitingUser[];

  mute(request: MediumTarget & { enableMic: boolean | Flag }, callback: Callback): void;
  /**
   * For "self" it fails with `DEVICE_FAILED` when no camera gives a picture, and the own record changes at once, however long
   * the server takes for the answer; likewise `mute`.
   */
  muteCamera(request: MediumTarget & { enableCamera: boolean | Flag }, callback: Callback): void;
  changeNickName(nickname: string, callback: Callback): void;
  /** "1" lets them in, "0" refuses them for good. */
  agreeWaitingUsers(users: Pick<WaitingUser, 'userId'>[], decision: '0' | '1', callback: Callback): void;
  /** Lets them join, and puts the meeting on their lists. */
  inviteParticipants(participants: { userId: string }[], callback: Callback): void;

  /** Reads the list of pictures to put behind people that lies at this address. */
  getBackgroundImages(address: string, callback: Callback<BackgroundImages>): void;
  /** `bitrate` in thousands a second. */
  setVideoEncoderConfiguration(profile: VideoProfile): number;
  /** Tells who speaks, in this interval. The rest is for engines that measure otherwise. */
  enableAudioVolumeIndication(interval: number, smooth: number, reportVad: boolean, most: number): number;
  /** The name for the media engine; the others learn it by `changeNickName`. */
  setNickname(nickname: string): void;
  biReport(eventId: string, stage: string, report: { properties: Record<string, unknown> }): void;

  /** The picture becomes the element's last child, and is there again whenever the camera is. */
  renderVideo(options: RenderOptions): number;
  /** 0 (so it is at first) fills the place and cuts the edges, 1 and -1 show the whole picture. `uid` 0 is the own camera. */
  setupViewContentMode(uid: string | number, mode: number): number;
  /** 0: nothing of this picture is sent to this device. */
  enableRemoteVideoStream(uid: string | number, enable: Flag, isShare?: boolean | Flag): number;
  /** 0: large, 1: small; so it is at first. */
  setRemoteVideoStreamType(uid: string | number, type: 0 | 1): number;
  /** Takes the stream's pictures out of all elements, or out of this one. */
  destroyRender(uid: string | number, isShare?: boolean | Flag, renderView?: HTMLElement): number;
}
