import { ACCOUNT } from '@/framework/common/account';
import { injector, scopedLogger } from '@/framework/renderer';
import { LIVE_STATE, type BusinessStates, type LiveCastResult, type VolumeIndication } from '@/platform/media/renderer/liveCast';
import { LiveRole, WebsocketState, type RtcProvider, type ValueOf } from '../../../common/classroomEnums';
import { classroomEventBus, onClassroomEvent } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';
import { fieldsOf } from './fieldsOf';
import type { LivecastRTCUtils } from './livecastRTCUtils';
import { createMembers } from './members';
import { createMessages } from './messages';
import { followStage } from './stage';
import { createToollets } from './toollets';

declare module '../../server/eventBus' {
  interface ClassroomEvents {
    onGroupAudioVolumeIndication: [report: VolumeIndication];
  }
}

const log = scopedLogger('imHandler', 'classroom');

/** The own `uid` in reports. */
const OWN = 0;

/** The failed try to come back with which a tutor gives up hope. A student is out with the first that counts. */
const LAST_HOPE = 12;

/** Turns what the live room tells into what the window's store holds, for as long as the page that calls this is there. */
export function createImHandler(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  const members = createMembers(live);
  const { takeText, takeCustom, takeData, ...messages } = createMessages(live);
  followStage();
  const { takeMessage, sendToolletMessage } = createToollets(live, members);
  let isTeacher = false;
  let isDisconnected = false;

  /** Logs a notice that tells of a failure, and takes all others. */
  const told =
    <Result>(name: string, take: (result: Result) => void) =>
    ({ code, result }: LiveCastResult<Result>): void => {
      if (code === 0 && result) take(result);
      else log.error(`${name} tells of a failure:`, code);
    };

  function disconnect(): void {
    store.websocketState = WebsocketState.DISCONNECTED;
    isDisconnected = true;
  }

  function reconnecting(attempt: number): void {
    if (isDisconnected) return;
    if (attempt === 0) {
      store.websocketState = WebsocketState.RECONNECTING;
    } else if (!isTeacher) {
      if (attempt !== 1) return;
      log.error('The connection is lost: the student leaves the live room.');
      disconnect();
      live.leaveLiveRoom().catch(() => undefined);
    } else if (attempt >= LAST_HOPE) {
      log.error(`The tutor's connection is lost after ${attempt} tries.`);
      disconnect();
    } else {
      store.websocketState = WebsocketState.RECONNECTING;
    }
  }

  function takeStates({ businessStates }: { businessStates: BusinessStates }): void {
    const { logindevice, room_start_time: startTime, mutemessage, enableim, muteAllStatus } = businessStates;
    const isOn = (state: string) => Object(fieldsOf(state).attr).status === 1;
    if (logindevice) store.teacherLoginDevice = logindevice;
    if (muteAllStatus !== undefined) store.stuAudiomuteallStatus = Number(muteAllStatus) === 0;
    if (startTime) {
      store.roomLiveStatus = { ...store.roomLiveStatus, startTime };
      // Whoever comes between the tutor and their first states has heard of neither.
      store.teacherIsInLive = true;
    }
    if (mutemessage) store.updateOrderContainer({ cmdType: isOn(mutemessage) ? 'unmutemessage' : 'mutemessage' });
    if (enableim) store.imStatus = isOn(enableim);
  }

  onClassroomEvent(
    'onJoinLiveNotify',
    told('onJoinLiveNotify', ({ businessRole, liveId }) => {
      if (businessRole !== LiveRole.ANCHOR) return;
      store.liveId = liveId;
      store.liveCastState ??= LIVE_STATE.ON_AIR;
      store.teacherIsInLive = true;
    }),
  );
  onClassroomEvent(
    'onExitLiveNotify',
    told('onExitLiveNotify', ({ businessRole, participant }) => {
      if (businessRole === LiveRole.ANCHOR && participant.participantId === store.creatorId) store.teacherIsInLive = false;
    }),
  );
  onClassroomEvent('onEndLiveNotify', ({ code, result }) => {
    if (code !== 0) return;
    store.endLiveReason = result?.endMessage ?? '';
    store.endLiveStatus = true;
    store.liveCastState = LIVE_STATE.ENDED;
  });
  onClassroomEvent('onWebsocketReconnected', () => {
    store.websocketState = WebsocketState.RECONNECTED;
    isDisconnected = false;
  });

  return {
    /** Before the live is made ready. */
    registerRtcEventPrepared(): void {
      live.onRtcEventPrepared((provider) => {
        log.info('The media are ready, by', provider);
        store.provider = provider as ValueOf<typeof RtcProvider>;
        live.onNetworkQuality(({ uid, txQuality }) => {
          if (uid === OWN) store.txQuality = txQuality;
        });
        live.onRtcError((error) => log.error('The media have failed:', error));
        live.onGroupAudioVolumeIndication((report) => classroomEventBus.emit('onGroupAudioVolumeIndication', report));
      });
    },

    /** For the live that has just been made ready, once the store knows who teaches. */
    initListener(): void {
      isTeacher = store.creatorId === injector.get(ACCOUNT)!.getAccountInfo().userInfo.userId;
      log.info('Is this the tutor?', isTeacher);
      live.onImTextMessage(takeText);
      live.onCustomMessage(takeCustom);
      live.onAppDataNotify(
        told('onAppDataNotify', (notice) => {
          takeData(notice);
          takeMessage(notice, isTeacher);
        }),
      );
      live.onJoinLiveRoomNotify(told('onJoinLiveRoomNotify', members.join));
      live.onExitLiveRoomNotify(told('onExitLiveRoomNotify', members.leave));
      live.onPauseLiveNotify(told('onPauseLiveNotify', ({ state }) => (store.liveCastState = state)));
      live.onBusinessStatesChangedNotify(told('onBusinessStatesChangedNotify', takeStates));
      live.onWebsocketReconnecting(reconnecting);
      live.onWebsocketReconnectFailed(disconnect);
    },

    ...messages,
    sendToolletMessage,
    takeStates,
    loadMembers: members.load,
  };
}

export type ImHandler = ReturnType<typeof createImHandler>;
