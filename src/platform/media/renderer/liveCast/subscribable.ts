import { Events } from '@/platform/runtime/common/events';
import type { MediaLogger } from '../types';
import type { LiveCastEvents, Subscriptions } from './types';

/** Who wants to hear of what. */
export class Subscribable implements Subscriptions {
  readonly #events: Events<LiveCastEvents>;
  #isOver = false;

  constructor(log: MediaLogger) {
    this.#events = new Events((error) => log.error('A handler has failed:', error));
  }

  readonly onJoinLiveRoomNotify = this.#on('onJoinLiveRoomNotify');
  readonly onExitLiveRoomNotify = this.#on('onExitLiveRoomNotify');
  readonly onJoinLiveNotify = this.#on('onJoinLiveNotify');
  readonly onExitLiveNotify = this.#on('onExitLiveNotify');
  readonly onKickOffNotify = this.#on('onKickOffNotify');
  readonly onPauseLiveNotify = this.#on('onPauseLiveNotify');
  readonly onEndLiveNotify = this.#on('onEndLiveNotify');
  readonly onBusinessStatesChangedNotify = this.#on('onBusinessStatesChangedNotify');
  readonly onReportDeskShareStateNotify = this.#on('onReportDeskShareStateNotify');
  readonly onStartCdnLiveNotify = this.#on('onStartCdnLiveNotify');
  readonly onStopCdnLiveNotify = this.#on('onStopCdnLiveNotify');
  readonly onReportParticipantStatusNotify = this.#on('onReportParticipantStatusNotify');
  readonly onAppDataNotify = this.#on('onAppDataNotify');
  readonly onImTextMessage = this.#on('onImTextMessage');
  readonly onImCustomMessage = this.#on('onImCustomMessage');
  readonly onReportLinkMicStatusNotify = this.#on('onReportLinkMicStatusNotify');
  readonly onApplyLinkMicNotify = this.#on('onApplyLinkMicNotify');
  readonly onCancelApplyLinkMicNotify = this.#on('onCancelApplyLinkMicNotify');
  readonly onApplyLinkMicResultNotify = this.#on('onApplyLinkMicResultNotify');
  readonly onInviteLinkMicNotify = this.#on('onInviteLinkMicNotify');
  readonly onInviteLinkMicResultNotify = this.#on('onInviteLinkMicResultNotify');
  readonly onAbortLinkMicNotify = this.#on('onAbortLinkMicNotify');
  readonly onControlLiveMicNotify = this.#on('onControlLiveMicNotify');
  readonly onControlParticipantMicNotify = this.#on('onControlParticipantMicNotify');
  readonly onRtcEventPrepared = this.#on('onRtcEventPrepared');
  readonly onNetworkQuality = this.#on('onNetworkQuality');
  readonly onGroupAudioVolumeIndication = this.#on('onGroupAudioVolumeIndication');
  readonly onRtcError = this.#on('onRtcError');
  readonly onRemoteVideoChange = this.#on('onRemoteVideoChange');
  readonly onRemoteAudioChange = this.#on('onRemoteAudioChange');
  readonly onScreenChangeNotify = this.#on('onScreenChangeNotify');
  readonly onCdnLiveChange = this.#on('onCdnLiveChange');
  readonly onWebsocketReconnecting = this.#on('onWebsocketReconnecting');
  readonly onWebsocketReconnected = this.#on('onWebsocketReconnected');
  readonly onWebsocketReconnectFailed = this.#on('onWebsocketReconnectFailed');

  protected tell<Name extends keyof LiveCastEvents>(name: Name, ...args: LiveCastEvents[Name]): void {
    if (!this.#isOver) this.#events.emit(name, ...args);
  }

  protected endSubscriptions(): void {
    this.#isOver = true;
  }

  #on<Name extends keyof LiveCastEvents>(name: Name) {
    return (handler: (...args: LiveCastEvents[Name]) => void) => this.#events.on(name, handler);
  }
}
