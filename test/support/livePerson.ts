/*
 * Puts a real LiveCastObject before the service at a given address and replaces the parts that
 * would need devices, a screen or peer connections. The constructor hands these replacements over
 * as openers and then subscribes to the names in EVENTS, so what the cast tells gathers in one
 * list, in order of arrival. A test joins as tutor or attendee, makes further calls through ask
 * and compares what heard returns. Closing comes last: it releases the cast and then closes the
 * page whose line the cast uses.
 */
import type { LiveJoinResult, LiveMessages, LiveNotices } from '@/platform/media/common/lives';
import { LiveCastObject } from '@/platform/media/renderer/liveCast/liveCast';
import type { JoinOptions, LiveCastEvents, LiveCastInitInfo, LiveCastResult } from '@/platform/media/renderer/liveCast/types';
import { testClient, type SignedIn } from '../../service/testing';
import { TestCamera, TestCapture } from './testCapture';
import { TestMesh } from './testMesh';
import { TestPage } from './testPage';
import { TestScreen } from './testScreen';

/**
 * The type admits only keys of the two notice types and the three reconnect names beside them, so
 * a misspelt entry fails type checking. An event left out here is not recorded, and heard gives an
 * empty list for it.
 */
const EVENTS: (keyof (LiveNotices & LiveMessages) | 'onWebsocketReconnecting' | 'onWebsocketReconnected' | 'onWebsocketReconnectFailed')[] = [
  'onJoinLiveRoomNotify',
  'onExitLiveRoomNotify',
  'onJoinLiveNotify',
  'onExitLiveNotify',
  'onKickOffNotify',
  'onPauseLiveNotify',
  'onEndLiveNotify',
  'onBusinessStatesChangedNotify',
  'onReportDeskShareStateNotify',
  'onStartCdnLiveNotify',
  'onStopCdnLiveNotify',
  'onReportParticipantStatusNotify',
  'onAppDataNotify',
  'onImTextMessage',
  'onImCustomMessage',
  'onReportLinkMicStatusNotify',
  'onApplyLinkMicNotify',
  'onCancelApplyLinkMicNotify',
  'onApplyLinkMicResultNotify',
  'onInviteLinkMicNotify',
  'onInviteLinkMicResultNotify',
  'onAbortLinkMicNotify',
  'onControlLiveMicNotify',
  'onControlParticipantMicNotify',
  'onWebsocketReconnecting',
  'onWebsocketReconnected',
  'onWebsocketReconnectFailed',
];

/** Somebody who uses the live cast as the lesson's pages do, without pictures and sounds. */
export class LivePerson {
  readonly page = new TestPage();
  readonly cast: LiveCastObject;
  readonly userId: string;
  /** The names of what was told, with the results. */
  readonly events: [name: string, result?: unknown][] = [];
  readonly mesh = new TestMesh();
  readonly screen = new TestScreen();
  readonly camera = new TestCamera();

  constructor(address: string, { userId, accessToken }: SignedIn, liveRoomId: string, { clientId = 'pc', appVer = '1.0.9.300' } = {}) {
    this.userId = userId;
    const info = { userId, accessToken, liveRoomId, appVer, devType: 'Windows', terminalType: '1', imConfig: { clientId } };
    this.cast = new LiveCastObject(info as LiveCastInitInfo, {
      line: this.page.line,
      server: testClient(address).addresses.liveUrl,
      // The same camera at each opening, so a test steers through the field what the cast uses.
      // The microphone below is a new one each time and can't be reached from outside.
      openCamera: () => this.camera,
      openMicrophone: () => new TestCapture(),
      openDevices: () => ({
        ready: Promise.resolve(),
        cameras: [],
        microphones: [],
        speakers: [],
        onChange: () => () => undefined,
        close: () => undefined,
      }),
      openMesh: ({ send }) => this.mesh.open(send),
      openScreen: () => this.screen,
      openComputerSound: () => Object.assign(new TestCapture(), { isThere: async () => true, turn: async () => true }),
      openVoice: (microphone) => Object.assign(microphone, { close: () => undefined }),
      openMixer: () => ({ track: {} as MediaStreamTrack, add: () => () => undefined, levelOf: () => 0, close: () => undefined }),
      openViews: () => ({ show: () => undefined, setMode: () => undefined, remove: () => undefined, close: () => undefined }),
      openBroadcast: () => ({ show: async () => true, stop: async () => undefined, close: () => undefined }),
      log: { info: () => undefined, error: console.error },
    });
    for (const name of EVENTS) {
      this.cast[name]((...[notice]: LiveCastEvents[typeof name]) => {
        // A notice with a code is stored as its result alone, any other one whole: { code: 0,
        // result: 'x' } and a plain 'x' both give [name, 'x'].
        this.events.push([name, typeof notice === 'object' && 'code' in notice ? notice.result : notice]);
      });
    }
  }

  /** As its tutor. */
  teach(options: Partial<JoinOptions> = {}): Promise<LiveCastResult<LiveJoinResult>> {
    const { cast } = this;
    return new Promise((resolve) => {
      // The caller's options come last and win over the defaults: { enableMic: true } leaves the
      // camera off and does not force the join.
      cast.joinAndStartLiveCast({ enableCamera: false, enableMic: false, forceJoin: false, ...options }, resolve);
    });
  }

  attend(forceJoin = false): Promise<LiveCastResult<LiveJoinResult>> {
    return new Promise((resolve) => this.cast.joinLiveRoom(resolve, { forceJoin }));
  }

  /** The answer of a call that takes its callback last. */
  ask<Result>(call: (cast: LiveCastObject, done: (result: LiveCastResult<Result>) => void) => void): Promise<LiveCastResult<Result>> {
    // Resolves with whatever the callback gets, a failing code included, so callers check the code
    // themselves. It stays pending for as long as the callback isn't called.
    return new Promise((resolve) => call(this.cast, resolve));
  }

  heard(name: string): unknown[] {
    return this.events.filter(([event]) => event === name).map(([, result]) => result);
  }

  close(): void {
    this.cast.release('test', () => undefined);
    this.page.close();
  }
}
