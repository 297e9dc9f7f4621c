import { scopedLogger } from '@/framework/renderer';
import type { Flag } from '@/platform/media/common/meetings';
import type {
  BusinessStates,
  CdnLiveConverter,
  CdnLiveInfo,
  Done,
  JoinOptions,
  LiveCastCalls,
  LiveCastEvents,
  LiveCastInitInfo,
  LiveCastResult,
  LiveJoinResult,
  LiveParticipant,
  LiveUserPage,
} from '@/platform/media/renderer/liveCast';
import type { LogConfig } from '@/platform/media/renderer/types';
import { MediaLogConfig, RtcProvider } from '../../../common/classroomEnums';
import { classroomEventBus } from '../../server/eventBus';
import { LiveCastActions } from './liveCastActions';
import { messageCalls } from './messageCalls';
import { screenCalls } from './screenCalls';
import { STAGE_NOTICES, stageCalls } from './stageCalls';

declare module '../../server/eventBus' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- Adds what is relayed, whatever it is.
  interface ClassroomEvents extends Pick<LiveCastEvents, keyof typeof RELAYED> {}
}

const log = scopedLogger('livecastRTCUtils', 'classroom');

type Action = keyof typeof LiveCastActions;

/** What the tutor's window says of the lesson; the room's own texts are made from it. */
export interface LessonStates extends Omit<BusinessStates, 'enableim' | 'mutemessage'> {
  /** There is a discussion. */
  enableim?: boolean;
  mutemessage?: 'mutemessage' | 'unmutemessage';
}

/** While the tutor shares a screen, `desktopShares` has it. */
interface LiveStateNow {
  businessStates: BusinessStates;
  desktopShare?: { desktopShares: { mediaUid: number }[] };
}

const stateText = (command: string, status: number) => JSON.stringify({ attr: { status }, command });

const isDone = (answer: LiveCastResult) => answer.code === 0;

function logEnd(name: string, action: Action, answer: LiveCastResult): void {
  if (isDone(answer)) log.info(`Succeed to ${name}, action: ${LiveCastActions[action]}.`);
  else log.error(`Failed to ${name}, action: ${LiveCastActions[action]}.`, answer.code);
}

/** What the whole window may want to know. */
const RELAYED = {
  onJoinLiveNotify: 'ON_JOIN_LIVE_NOTIFY',
  onExitLiveNotify: 'ON_EXIT_LIVE_NOTIFY',
  onEndLiveNotify: 'ON_END_LIVE_NOTIFY',
  onKickOffNotify: 'ON_KICK_OFF_NOTIFY',
  onStartCdnLiveNotify: 'ON_START_CDN_LIVE_NOTIFY',
  onStopCdnLiveNotify: 'ON_STOP_CDN_LIVE_NOTIFY',
  onCdnLiveChange: 'ON_CDN_LIVE_CHANGE',
  onReportParticipantStatusNotify: 'ON_REPORT_PARTICIPANT_STATUS_NOTIFY',
  onReportDeskShareStateNotify: 'ON_REPORT_DESK_SHARE_STATE_NOTIFY',
  onWebsocketReconnected: 'ON_WEBSOCKET_RECONNECTED',
  ...STAGE_NOTICES,
} as const;

/** How calls and notices of the current live are made and logged, for the files that hold them. */
export interface LiveWay {
  current(): LiveCastCalls;
  ask<Result>(
    name: string,
    action: Action,
    call: (cast: LiveCastCalls, done: Done<Result>) => void,
  ): Promise<LiveCastResult<Result>>;
  heard<Name extends keyof LiveCastEvents>(name: Name, action: Action): (handler: (...args: LiveCastEvents[Name]) => void) => void;
}

interface Module {
  open(info: LiveCastInitInfo): LiveCastCalls;
  setLogConfig(config: LogConfig): void;
}

/**
 * The lesson's way to the media client module. A window has one live at a time. Calls end with the module's answer, whatever
 * its code, and fail only where there is no live. Logs hold names and codes, never what was sent.
 */
export function createLivecastRTCUtils({ open, setLogConfig }: Module) {
  let live: LiveCastCalls | undefined;
  const liveConfig: BusinessStates = {
    logindevice: 'pc',
    enableim: stateText('enableim', 1),
    mutemessage: stateText('mutemessage', 1),
    room_start_time: null,
    muteAllStatus: 1,
  };

  function current(): LiveCastCalls {
    if (!live) throw new Error('There is no live');
    return live;
  }

  async function ask<Result>(
    name: string,
    action: Action,
    call: (cast: LiveCastCalls, done: Done<Result>) => void,
  ): Promise<LiveCastResult<Result>> {
    log.info(`Start to ${name}, action: ${LiveCastActions[action]}`);
    try {
      const cast = current();
      const answer = await new Promise<LiveCastResult<Result>>((resolve) => call(cast, resolve));
      logEnd(name, action, answer);
      return answer;
    } catch (error) {
      log.error(`Failed to ${name}, action: ${LiveCastActions[action]}, error:`, error);
      throw error;
    }
  }

  /** Hears what the current live tells, until that is released. */
  const heard =
    <Name extends keyof LiveCastEvents>(name: Name, action: Action) =>
    (handler: (...args: LiveCastEvents[Name]) => void): void => {
      log.info(`Start to ${name}, action: ${LiveCastActions[action]}`);
      const hear = current()[name] as (each: typeof handler) => void;
      hear(handler);
    };

  /** Whoever in the window wants to know hears it on the bus, also from the next live. */
  function relay(name: keyof typeof RELAYED): void {
    const action = RELAYED[name];
    heard(name, action)((...notice) => {
      log.info(`Receive an ${name} event, action: ${LiveCastActions[action]}`);
      // The notice's type belongs to the name.
      classroomEventBus.emit(name, ...(notice as never));
    });
  }

  function release(): Promise<void> {
    if (!live) return Promise.resolve();
    log.info('Start to release livecastInstance.');
    const released = live;
    return new Promise((resolve) => {
      released.release('classroom', (answer) => {
        if (!isDone(answer)) {
          log.error('Failed to release livecastInstance.');
          return;
        }
        if (live === released) live = undefined;
        log.info('Succeed to release livecastInstance.');
        resolve();
      });
    });
  }

  const way: LiveWay = { current, ask, heard };
  return {
    ...messageCalls(way),
    ...stageCalls(way),
    ...screenCalls(way),

    getMediaLogger(): void {
      const { FILE_NAME, MAX_SINGLE_FILE_SIZE, BACKUPS_NUMBERS, LOG_LEVEL } = MediaLogConfig;
      setLogConfig({ filePath: '', fileName: FILE_NAME, fileSize: MAX_SINGLE_FILE_SIZE, backUps: BACKUPS_NUMBERS, level: LOG_LEVEL });
    },

    /** Takes the place of an earlier live. */
    init(info: LiveCastInitInfo): void {
      void release();
      live = open(info);
    },

    async initRtc(): Promise<LiveCastResult> {
      const answer = await ask('initRtc', 'ON_RTC_EVENT_PREPARED', (cast, done) => cast.init(RtcProvider.QUANDOR_RTC, done));
      for (const name of Object.keys(RELAYED)) relay(name as keyof typeof RELAYED);
      return answer;
    },

    /** Ends with the devices free; never, where the module refuses. */
    release,

    joinAndStartLiveCast: (options: JoinOptions) =>
      ask<LiveJoinResult>('joinAndStartLiveCast', 'JOIN_LIVE', (cast, done) => cast.joinAndStartLiveCast(options, done)),
    joinLiveRoom: (options: Pick<JoinOptions, 'forceJoin'>) =>
      ask<LiveJoinResult>('joinLiveRoom', 'JOIN_LIVE_ROOM', (cast, done) => cast.joinLiveRoom(done, options)),
    leaveLiveRoom: () => ask('leaveLiveRoom', 'LEAVE_LIVE_ROOM', (cast, done) => cast.leaveLiveRoom(done)),
    stopLiveCast: (isEndLiveRoom: boolean) =>
      ask('stopLiveCast', 'STOP_LIVE_CAST', (cast, done) => cast.stopLiveCast(isEndLiveRoom, done)),
    pauseLiveCast: () => ask('pauseLiveCast', 'PAUSE_LIVE_CAST', (cast, done) => cast.pauseLiveCast(done)),
    resumeLiveCast: () => ask('resumeLiveCast', 'RESUME_LIVE_CAST', (cast, done) => cast.resumeLiveCast(done)),
    queryLive: (request: { liveId: string }) =>
      ask<LiveStateNow>('queryLive', 'QUERY_LIVE', (cast, done) => cast.queryLive(request, done)),
    queryCDNLive: () =>
      ask<{ cdnLive: { cdnLiveInfos: CdnLiveInfo[] } }>('queryCDNLive', 'QUERY_CDN_LIVE', (cast, done) => cast.queryCDNLive(done)),
    getUserList: (request: { pageSize: number; cursor: string; liveRoomId: string }) =>
      ask<LiveUserPage>('getUserList', 'GET_USER_LIST', (cast, done) => cast.getUserList(request, done)),
    getLiveUserList: (request: { pageSize: number; liveId: string }) =>
      ask<{ participants: LiveParticipant[] }>('getLiveUserList', 'GET_LIVE_USER_LIST', (cast, done) =>
        cast.getLiveUserList(request, done),
      ),

    /** What the room knows of the lesson already; changes begin with it. */
    adoptStates(states: BusinessStates): void {
      Object.assign(liveConfig, states);
    },

    /** Changes what is given and sends all, because the room knows the lesson by it. What is refused changes nothing. */
    async businessStatesChanged({ enableim, mutemessage, ...others }: LessonStates): Promise<LiveCastResult> {
      const change: BusinessStates = {
        ...others,
        ...(enableim !== undefined && { enableim: stateText('enableim', enableim ? 1 : 0) }),
        ...(mutemessage && { mutemessage: stateText('mutemessage', mutemessage === 'mutemessage' ? 2 : 1) }),
      };
      const before = Object.fromEntries(Object.keys(change).map((name) => [name, liveConfig[name as keyof BusinessStates]]));
      Object.assign(liveConfig, change);
      const answer = await ask('businessStatesChanged', 'BUSINESS_STATES_CHANGED', (cast, done) =>
        cast.businessStatesChanged({ ...liveConfig }, done),
      );
      if (!isDone(answer)) Object.assign(liveConfig, before);
      return answer;
    },

    updateLiveCastSrvToken({ accessToken }: { accessToken: string }): void {
      if (accessToken) live?.updateLiveCastSrvToken(accessToken);
    },

    updateCdnLive: (request: { cdnLiveConverter: CdnLiveConverter }) =>
      ask('updateCdnLive', 'UPDATE_CDN_LIVE', (cast, done) => cast.updateCdnLive(request, done)),
    startCdnLiveCastNotify: (request: { streamIds: number[] }) =>
      ask('startCdnLiveCastNotify', 'START_CDN_LIVE_CAST', (cast, done) => cast.startCdnLiveCast(request, done)),
    stopCdnLiveCastNotify: (request: { streamIds: number[] }) =>
      ask('stopCdnLiveCastNotify', 'STOP_CDN_LIVE_CAST', (cast, done) => cast.stopCdnLiveCast(request, done)),

    getVideoDevices: () => current().getVideoDevices(),
    getAudioRecordingDevices: () => current().getAudioRecordingDevices(),
    enableLocalAudioStream: (enable: Flag) =>
      ask('enableLocalAudioStream', 'ENABLE_LOCAL_AUDIO_STREAM', (cast, done) => cast.enableLocalAudioStream(enable, done)),
    enableLocalVideoStream: (enable: Flag) =>
      ask('enableLocalVideoStream', 'ENABLE_LOCAL_VIDEO_STREAM', (cast, done) => cast.enableLocalVideoStream(enable, done)),
    enableAudioVolumeIndication: (interval: number, smoothing: number, findsVoices: boolean) =>
      current().enableAudioVolumeIndication(interval, smoothing, findsVoices),
    bindLocalRenderView(place: HTMLElement): boolean {
      const { bindResult, modeResult } = current().bindLocalRenderView(place, 0);
      return bindResult === 0 && modeResult === 0;
    },

    onJoinLiveRoomNotify: heard('onJoinLiveRoomNotify', 'ON_JOIN_LIVE_ROOM_NOTIFY'),
    onExitLiveRoomNotify: heard('onExitLiveRoomNotify', 'ON_EXIT_LIVE_ROOM_NOTIFY'),
    onPauseLiveNotify: heard('onPauseLiveNotify', 'ON_PAUSE_LIVE_NOTIFY'),
    onBusinessStatesChangedNotify: heard('onBusinessStatesChangedNotify', 'ON_BUSINESS_STATES_CHANGED_NOTIFY'),
    onWebsocketReconnecting: heard('onWebsocketReconnecting', 'ON_WEBSOCKET_RECONNECTING'),
    onWebsocketReconnectFailed: heard('onWebsocketReconnectFailed', 'ON_WEBSOCKET_RECONNECT_FAILED'),
    onRtcEventPrepared: heard('onRtcEventPrepared', 'ON_RTC_EVENT_PREPARED'),
    onRtcError: heard('onRtcError', 'ON_RTC_ERROR'),
    onNetworkQuality: heard('onNetworkQuality', 'ON_NETWORK_QUALITY'),
    onGroupAudioVolumeIndication: heard('onGroupAudioVolumeIndication', 'ON_GROUP_AUDIO_VOLUME_INDICATION'),
  };
}

export type LivecastRTCUtils = ReturnType<typeof createLivecastRTCUtils>;
