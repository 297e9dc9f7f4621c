import type { Dispose } from '@/platform/runtime/common/channel';
import type {
  BusinessStates,
  CdnLiveInfo,
  LiveJoinResult,
  LiveMessages,
  LiveNotices,
  LiveParticipant,
  LiveRole,
  LiveUserPage,
} from '../../common/lives';
import type { Flag } from '../../common/meetings';
import type { StageRequests } from '../../common/stage';
import type { Surface } from '../../common/screens';
import type { EffectCalls } from '../effects/calls';
import type { MediaLogger, VideoProfile } from '../types';
import type { PenCalls } from './pen';
import type { Speaker } from '../volume';
import type { ShareRequest } from './sharing';

/** How a request has ended. Each ends once. */
export interface LiveCastResult<Result = unknown> {
  /** 0: success. Else one of `LIVE_CODE`, another code of the live server, or one of the module's own below. */
  code: number;
  msg?: string;
  result?: Result;
}

/** The live server can't be reached, or was silent for 15 seconds. */
export const LIVE_NOT_REACHED = 100_001;
/** The microphone or camera is missing, busy or refused. */
export const LIVE_DEVICE_FAILED = 100_002;

/** The browser has asked the person, who doesn't want to share. */
export const LIVE_PERSON_REFUSED = 100_004;
/** There is no such stream for this device. */
export const LIVE_STREAM_REFUSED = 100_003;

export type Done<Result = unknown> = (result: LiveCastResult<Result>) => void;

export interface LiveCastInitInfo {
  logger: MediaLogger;
  businessRole: LiveRole;
  accessToken: string;
  liveRoomId: string;
  userId: string;
  userSiteId: string;
  siteId: string;
  country: string;
  /** "Windows"; the person's other devices show it. */
  devType: string;
  terminalType: string;
  serviceId: string;
  appId: string;
  appVer: string;
  /** `clientId` tells this installation from the person's other devices. */
  imConfig: { isEncrypt: boolean; clientId: string; url: string; agent: string };
  env: number;
  extensions: { _nickname_media_service_: string; _imageUrl_media_service_: string };
}

export interface JoinOptions {
  enableCamera: boolean;
  enableMic: boolean;
  /** Pushes out the same person's other device. */
  forceJoin: boolean;
}

/** The `renderMode` in which nothing of a picture is cut off. */
export const WHOLE = 1;

/** One picture or sound of a stream's layout. */
export interface LayoutRegion {
  /** The `mediaUid` of whose camera it is. Without one, or while that is off, the placeholder shows. */
  rtcStreamUid: number | '';
  /**
   * In pixels of the canvas; the higher `zIndex` covers the lower one. Unless
   * `renderMode` is `WHOLE`, the picture fills the region and loses its edges.
   */
  region: { xPos: number; yPos: number; width: number; height: number; zIndex: number; renderMode?: number };
  placeholderImageUrl?: string;
  /** "main": a camera; "desktop": a screen. */
  content: string;
}

export interface TranscodeOptions {
  /** Hertz, and thousand bits a second. The sound is always Opus. */
  audioOptions: { codecProfile: string; sampleRate: number; bitrate: number };
  videoOptions: {
    /** Players see the width as it is, and the height as the even number below. `color`: 0xRRGGBB. */
    canvas: { width: number; height: number; color: number };
    codecProfile: string;
    frameRate: number;
    /** Thousand bits a second. */
    bitrate: number;
    seiExtraInfo: string;
    layout: LayoutRegion[];
  };
}

export interface CdnLiveConverter {
  streamId: number;
  /** Stops the stream; else it starts, or takes the new layout. */
  stopStream: boolean;
  transcodeOptions?: TranscodeOptions;
}

/** What `startPreview` answers; any other number is another failure. */
export const PREVIEW = { SHOWN: 0, STOPPED: 1, FAILED: 2, BUSY: 160, NO_CAMERA: 400 } as const;

export interface LiveDevice {
  deviceid: string;
  devicename: string;
}

/** 0 is success. */
export interface BindResult {
  bindResult: number;
  modeResult: number;
}

export interface VolumeIndication {
  speakers: Speaker[];
  /** `mediaUid`s of those on the stage from whom nothing comes. */
  lost: number[];
}

/** `result` 1: sent. Any other: not, or nobody knows. */
export interface ImSendResult {
  result: number;
  msgId: string;
}

/** What is told in the room comes as results with code 0; all else as it is. */
export type LiveCastEvents = {
  [Name in keyof LiveNotices]: [notice: LiveCastResult<LiveNotices[Name]>];
} & {
  [Name in keyof LiveMessages]: [message: LiveMessages[Name]];
} & {
  /** 1: the provider. Told while `init` runs. */
  onRtcEventPrepared: [provider: number];
  /** How well this device sends: 1 best, 2, 4, 5, 6 worst. `uid` is 0. */
  onNetworkQuality: [quality: { uid: number; txQuality: number }];
  /** Once `enableAudioVolumeIndication` has switched it on. */
  onGroupAudioVolumeIndication: [report: VolumeIndication];
  /** One of the own streams is on air, or the server gets nothing of it any more. It comes back by itself. */
  onCdnLiveChange: [stream: { streamId: number; isOnAir: boolean }];
  /** Records for the log. */
  onRtcError: [error: object];
  onRemoteVideoChange: [change: object];
  onRemoteAudioChange: [change: object];
  onScreenChangeNotify: [change: object];
  /**
   * This try to get the lost line back has failed, from 1 on. Short breaks aren't told. Students, who leave at the first one,
   * hear 0 for as long as their place is kept.
   */
  onWebsocketReconnecting: [attempt: number];
  /** What has happened meanwhile is told after it. */
  onWebsocketReconnected: [];
  /** The room doesn't take this device back, and doesn't say why. */
  onWebsocketReconnectFailed: [];
};

/** Each takes as many handlers as there are calls. They end with `release`, or by what the call answers. */
export type Subscriptions = {
  [Name in keyof LiveCastEvents]: (handler: (...args: LiveCastEvents[Name]) => void) => Dispose;
};

/**
 * One stay in a live room, and the devices for it. Numbers that calls answer at once are 0 for success. Callbacks are called
 * after the call has returned, and before the events that the request causes.
 */
export interface LiveCastCalls extends Subscriptions, EffectCalls, PenCalls {
  /** Comes before everything else but subscriptions. `provider` is 1. */
  init(provider: number, done: Done): void;
  /** Leaves the room without a word, closes the devices and ends all subscriptions. `caller` is for the log. */
  release(caller: string, done: Done): void;
  updateLiveCastSrvToken(accessToken: string): void;

  /** The tutor's joining: the live begins or goes on. */
  joinAndStartLiveCast(options: JoinOptions, done: Done<LiveJoinResult>): void;
  joinLiveRoom(done: Done<LiveJoinResult>, options: Pick<JoinOptions, 'forceJoin'>): void;
  leaveLiveRoom(done: Done): void;
  pauseLiveCast(done: Done): void;
  resumeLiveCast(done: Done): void;
  /** `endsRoom`: the lesson is over for everybody; else it waits for the tutor. */
  stopLiveCast(endsRoom: boolean, done: Done): void;

  queryLive(
    request: { liveId: string },
    done: Done<{ businessStates: BusinessStates; desktopShare?: { desktopShares: { mediaUid: number }[] } }>,
  ): void;
  queryCDNLive(done: Done<{ cdnLive: { cdnLiveInfos: CdnLiveInfo[] } }>): void;
  /** `cursor`: that of the page before, empty for the first one. */
  getUserList(request: { pageSize: number; cursor: string; liveRoomId: string }, done: Done<LiveUserPage>): void;
  /** Those on the stage, the tutor among them. */
  getLiveUserList(request: { pageSize: number; liveId: string }, done: Done<{ participants: LiveParticipant[] }>): void;
  businessStatesChanged(states: BusinessStates, done: Done): void;

  getMsgUUID(): string;
  /** To everybody else in the chat room `targetId`. Sent again under the same id, it still arrives once. */
  sendImMsg(message: { id: string; targetId: string; content: string }, done: (sent: ImSendResult) => void): void;
  sendImCustomMsg(message: { targetId: string; content: string }, done: (sent: ImSendResult) => void): void;

  /** A student's raised hand, and what the tutor answers. `STAGE_FULL` of `LIVE_CODE`: nobody more can come up. */
  applyLinkMic(request: StageRequests['applyLinkMic'][0], done: Done): void;
  cancelApplyLinkMic(request: object, done: Done): void;
  applyLinkMicAnswer(request: StageRequests['applyLinkMicAnswer'][0], done: Done): void;
  /** The tutor calls a student, who answers. */
  inviteLinkMic(request: StageRequests['inviteLinkMic'][0], done: Done): void;
  inviteLinkMicAnswer(request: StageRequests['inviteLinkMicAnswer'][0], done: Done): void;
  /** Onto the stage, once the tutor has accepted the hand or the student the invitation; and off it. */
  startLinkMic(request: StageRequests['startLinkMic'][0], done: Done): void;
  stopLinkMic(done: Done): void;
  /** The tutor takes students off the stage, or switches microphones off and on. */
  abortLinkMic(request: StageRequests['abortLinkMic'][0], done: Done): void;
  muteAll(request: StageRequests['muteAll'][0], done: Done): void;
  muteRemote(request: StageRequests['muteRemote'][0], done: Done): void;
  /** Students reach their tutor only. Fails where nobody of them is there. Sent again under the same id, it arrives once. */
  sendAppDataReq(
    request: { msgId: string; targetParticipants: Pick<LiveParticipant, 'participantId'>[]; data: string },
    done: Done,
  ): void;

  /** Answers 0 when the stream is on air with this layout, or off. */
  updateCdnLive(request: { cdnLiveConverter: CdnLiveConverter }, done: Done): void;
  /** Tell everybody that these streams have begun or ended. */
  startCdnLiveCast(request: { streamIds: number[] }, done: Done): void;
  stopCdnLiveCast(request: { streamIds: number[] }, done: Done): void;

  /** What can be shared just now, at once. Without the page's own window. */
  getShareScreenList(): Surface[];
  getShareWindowsList(): Surface[];
  /** Comes right after a person's click. Whoever watches sees the screen once a stream shows it. */
  startShare(request: ShareRequest, done: Done<{ mediaUid: number }>): void;
  /**
   * Nothing is seen any more, whatever the server answers. A share that ends by itself is told by
   * `onReportDeskShareStateNotify`, which only the others hear otherwise.
   */
  stopShare(done: Done): void;
  /** Whether others can hear what this computer plays. */
  hasLoopback(): Promise<boolean>;
  /** Everybody hears what this computer plays, too. Answers 0 when they do, or no longer. */
  enableLoopbackRecording(on: boolean, reserved: null): Promise<number>;

  /** The lists follow what is plugged in and out. */
  getVideoDevices(): LiveDevice[];
  getAudioPlaybackDevices(): LiveDevice[];
  getAudioRecordingDevices(): LiveDevice[];
  /** Fail with `LIVE_DEVICE_FAILED` when the device gives nothing. Everybody hears of the change. */
  enableLocalAudioStream(enable: Flag, done: Done): void;
  enableLocalVideoStream(enable: Flag, done: Done): void;
  /** Reports every `interval` milliseconds. */
  enableAudioVolumeIndication(interval: number, smoothing: number, findsVoices: boolean): number;

  /** The camera's picture becomes the element's last child, and is there again whenever the camera is. */
  bindLocalRenderView(place: HTMLElement, renderMode: number): BindResult;
  /** For people on the stage, who see each other. `renderMode` 0 fills the place and cuts the edges, 1 shows the whole picture. */
  bindRemoteRenderView(mediaUid: number, place: HTMLElement, renderMode: number, isShare: boolean): BindResult;
  /** In full quality from now on. */
  enableRemoteVideoStream(mediaUid: number, enable: Flag, isLarge: boolean): number;

  /** Shows the camera without any room. Answers one of `PREVIEW`. */
  startPreview(place: HTMLElement): Promise<number>;
  stopPreview(): number;

  /** The camera's picture from now on. `bitrate` in thousands a second. */
  setVideoProfile(profile: VideoProfile): number;
  /** Whether effects can be laid over the camera's picture here. */
  isSupportBackgroundReplace(done: (answer: { code: number; enable: boolean }) => void): void;
}
