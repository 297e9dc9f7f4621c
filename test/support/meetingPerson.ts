/*
 * Runs the real conference module in the test's own process against the service, with test doubles
 * for devices, screen, views and mesh. The constructor initialises the module and subscribes to
 * its events, which are kept with their arguments in one list. Requests that answer through a
 * callback go through ask, which turns them into promises; create and leave build on it. Joining
 * is different: its outcome arrives as an event, so join watches the list for it.
 */
import { createConference } from '@/platform/media/renderer/conference/conference';
import type { HttpPoster } from '@/platform/media/renderer/conference/requests';
import type {
  Conference,
  ConferenceEvents,
  ConfJoinParams,
  ConfResponse,
} from '@/platform/media/renderer/conference/types';
import type { ConferenceInfo } from '@/platform/media/common/meetings';
import { testClient, type SignedIn } from '../../service/testing';
import { TestCamera, TestCapture } from './testCapture';
import { TestMesh } from './testMesh';
import { TestPage } from './testPage';
import { TestScreen } from './testScreen';

/**
 * Posts go to the service over real HTTP, whereas a get is refused at once.
 */
const http: HttpPoster = {
  get: () => Promise.reject(new Error('Nobody looks for pictures')),
  async post(url, body, { headers }) {
    const response = await fetch(url, {
      method: 'POST',
      headers: { ...headers, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    // fetch resolves for error statuses too. Throwing here makes a 401 reach the module as a
    // failure that carries status 401.
    if (!response.ok) throw Object.assign(new Error(response.statusText), { status: response.status });
    return { data: await response.json() };
  },
};

/**
 * Maps each member that takes a request and then a callback to the pair of their types, so that
 * ask can check the request and type the answer by name. Members of another shape become never.
 */
type Requests = {
  [Name in keyof Conference]: Conference[Name] extends (
    request: infer Request,
    callback: (response: infer Response) => void,
  ) => void
    ? [Request, Response]
    : never;
};

/** Somebody who uses the meeting client module as the pages do. In place of pictures the pages send each other greetings. */
export class MeetingPerson {
  readonly page = new TestPage();
  readonly conference: Conference;
  readonly userId: string;
  /**
   * A union of tuples, one for each event: comparing the first element with a name narrows the
   * type of the arguments after it.
   */
  readonly events: { [Name in keyof ConferenceEvents]: [name: Name, ...args: ConferenceEvents[Name]] }[keyof ConferenceEvents][] = [];
  readonly camera = new TestCamera();
  readonly microphone = new TestCapture();
  /**
   * Has to stand above greeted, because fields are initialised in order and that one reads from
   * the mesh.
   */
  readonly #mesh = new TestMesh();
  readonly screen = new TestScreen();
  /** From whom a greeting has come. */
  readonly greeted = this.#mesh.greeted;

  constructor(address: string, { userId, accessToken }: SignedIn, { deviceId = 'pc', version = '1.0.9.300' } = {}) {
    this.userId = userId;
    const { conference } = createConference({
      line: this.page.line,
      server: testClient(address).addresses.conferenceUrl,
      http,
      openViews: () => ({ show: () => undefined, setMode: () => undefined, remove: () => undefined, close: () => undefined }),
      openCamera: () => this.camera,
      openDevices: () => ({
        ready: Promise.resolve(),
        cameras: [{ id: 'camera', name: 'Camera' }],
        microphones: [],
        speakers: [],
        onChange: () => () => undefined,
        close: () => undefined,
      }),
      // One microphone for the person's whole life, as with the camera and screen, so a test can
      // change it before or after the module opens it.
      openMicrophone: () => this.microphone,
      windowId: 1,
      openScreen: () => this.screen,
      openComputerSound: () => ({ track: undefined, onChange: () => () => undefined, isThere: async () => false, turn: async () => false }),
      openVoice: (microphone) => ({ track: undefined, onChange: microphone.onChange, close: () => undefined }),
      openMesh: ({ send }) => this.#mesh.open(send),
      openMeter: () => ({ read: () => 0, close: () => undefined }),
      report: () => undefined,
      log: { info: () => undefined, error: console.error },
    });
    this.conference = conference;
    conference.initSdk({
      userInfo: {
        accessToken,
        userId,
        deviceId,
        terminalType: 1,
        devType: '',
        devModel: '',
        siteId: '7',
        nickname: '',
        headImg: '',
        country: 'DE',
      },
      envInfo: { env: 0, appId: '', serviceId: '', appVer: version },
    });
    const names: (keyof ConferenceEvents)[] = [
      'onJoinConf',
      'onJoinWaitingRoom',
      'onAgreeJoinConf',
      'onChairmanJoin',
      'onUserJoinWaitingRoom',
      'onUserLeaveWaitingRoom',
      'onWaitingRoomUserUpdate',
      'onUserJoin',
      'onUserLeave',
      'onUserUpdate',
      'onUserNameChange',
      'onUpdateChairman',
      'onReleaseChairman',
      'onUserOffLine',
      'onUserShare',
      'onStartShareAnnotation',
      'onAnnotationStarted',
      'onEndShareAnnotation',
      'onTransferChairman',
      'onUserKickOut',
      'onMuteUser',
      'onOpenUserCamera',
      'onAllMute',
      'onOpenAllCamera',
      'onChangeMediaState',
      'onLockConference',
      'onAllShareEnable',
      'onLockScreen',
      'onExtendConf',
      'onUserPutDown',
      'onInviteShare',
      'onNotifyAppData',
      'onDevicesFailed',
      'onLeaveConf',
      'onStateChange',
      'onWsReconnecting',
      'onWsReconnected',
      'onServiceTokenExpired',
      'onNetWorkError',
    ];
    // The whole argument list is kept behind the name, so an event without arguments becomes
    // [name]. The cast is needed because the compiler can't match a name from the loop with its
    // own tuple.
    for (const name of names) conference[name]((...args: unknown[]) => void this.events.push([name, ...args] as never));
  }

  ask<Name extends keyof Requests>(name: Name, request: Requests[Name][0]): Promise<Requests[Name][1]> {
    // Nothing rejects on a failing code; the response is handed on as it came, and the caller has
    // to look at its code.
    return new Promise((resolve) => {
      const call = this.conference[name] as (request: unknown, callback: (response: Requests[Name][1]) => void) => void;
      call(request, resolve);
    });
  }

  /** A new meeting, as its host knows it. */
  async create({ topic = 'Tea', joinType = '2', type = 'instant', minutes = 60, start = Date.now(), invited = [] as string[] } = {}) {
    const response = await this.ask('createConference', {
      userId: this.userId,
      ownerNickname: this.userId,
      startTime: start,
      duration: minutes,
      chairmanId: this.userId,
      chairmanNickname: '',
      participants: invited.map((userId) => ({ userId, nickname: '', siteId: '7', extensions: {} })),
      conferenceSettings: {
        topic,
        timeZone: 'GMT+01:00',
        joinType: joinType as '1' | '2',
        type: type as 'instant' | 'schedule',
        mediaType: 0,
        waitingRoomState: 0,
        micState: 1,
        cameraState: 1,
        joinBeforeChairman: 0,
      },
    });
    // Counts on success: a response without a result makes this throw, so the test fails here and
    // not later with an undefined meeting.
    return response.result!.conferenceInfo;
  }

  /** The answer of `onJoinConf`; 2032 for a guest who has to wait. */
  async join(
    { conferenceId, conferenceSettings: { chairmanCode, participantCode } }: ConferenceInfo,
    given: Partial<ConfJoinParams> = {},
  ): Promise<ConfResponse> {
    // Marks where this attempt begins. With 4 events already recorded, the search starts at index
    // 4, so the outcome of an earlier join isn't taken for this one.
    const from = this.events.length;
    // Whoever has a chairman code in the meeting's data joins with it, anybody else with the
    // participant code. A code in the given parameters overrides both, as these are spread last.
    const code = chairmanCode ?? participantCode;
    this.conference.join({ enableMic: 1, enableCamera: 0, code, conferenceInfo: { conferenceId }, cameraId: null, ...given });
    // Looks every 5 milliseconds for whichever of the two events came first. There is no time
    // limit of its own, so if neither comes, the test's limit ends the wait.
    for (;;) {
      const outcome = this.events.slice(from).find(([name]) => name === 'onJoinConf' || name === 'onJoinWaitingRoom');
      if (outcome?.[0] === 'onJoinWaitingRoom') return { code: 2032, msg: '' };
      if (outcome) return outcome[1] as ConfResponse;
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
  }

  leave(endsForAll = false): Promise<ConfResponse> {
    // The request is the bare flag: false leaves the meeting to the others, true ends it for
    // everybody.
    return this.ask('leaveConference', endsForAll);
  }

  /** User ids, in the list's order. */
  get list(): string[] {
    return this.conference.getUserList().map(({ userId }) => userId);
  }

  /**
   * In order of arrival and with repeats, so a test can check both the sequence and how often
   * something was told.
   */
  get names(): string[] {
    return this.events.map(([name]) => name);
  }
}
