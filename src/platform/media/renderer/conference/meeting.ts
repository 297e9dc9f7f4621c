import type { PageLine } from '@/platform/socket/renderer/connection';
import type { MeetingRules } from '../../common/hosting';
import type { DrawingRequests } from '../../common/drawing';
import type { LineNotice, LineRequests, Outcome } from '../../common/meetingLine';
import { MEETING_CODE, type ConferenceInfo, type Flag, type UserMediaInfo, type WaitingUser } from '../../common/meetings';
import { REPLACED } from '../../common/roomLine';
import { SCREEN_DRAWING, type Area } from '../../common/screenDrawing';
import { RoomLine } from '../roomLine';
import type { Camera, Capture, Mesh, MeshOptions, Meter, SharedScreen, Source } from '../types';
import type { Voice } from '../voice';
import { Annotation } from './annotation';
import { Connections, sizeOf, type Wish } from './connections';
import { Entrance, isBeforeEntrance, type EntranceAnswer } from './entrance';
import { People, type Happening } from './people';
import { speakersOf } from './reports';
import { Rules } from './rules';
import { Sharing, type StartShareParams } from './sharing';
import {
  CONNECTION_STATE,
  DEVICE_FAILED,
  END_REASON,
  NOT_REACHED,
  type ConfJoinParams,
  type ConfResponse,
  type ConfSdkInitInfo,
  type JoinResult,
  type OwnDevice,
} from './types';

/** What pages are seen and heard with. */
export interface Studio {
  camera: Camera;
  screen: SharedScreen;
  openMicrophone(): Capture;
  /** What others hear of this device. */
  openVoice(microphone: Source): Voice;
  openMesh(options: Omit<MeshOptions, 'log'>): Mesh;
  openMeter(source: Source): Meter;
}

interface Surroundings {
  line: PageLine;
  server: string;
  studio: Studio;
  /** Asked anew for each connection: the token changes. */
  self(): ConfSdkInitInfo;
  /** Asks whether the meeting can be entered now. */
  waitForEntrance(code: string): Promise<EntranceAnswer>;
  tell(happenings: Happening[]): void;
}

/** How a request has ended, and what there is to tell after it. */
export type Answered = [response: ConfResponse<never>, happenings?: Happening[]];

export const DONE: ConfResponse<never> = { code: MEETING_CODE.OK, msg: '' };
export const UNREACHED: ConfResponse<never> = { code: NOT_REACHED, msg: 'The meeting server is not reached' };

const responseOf = ({ code }: Outcome): ConfResponse<never> => (code ? { code, msg: 'The meeting server refuses' } : DONE);
const flag = (on: boolean): Flag => (on ? 1 : 0);

type OwnDevices = Pick<UserMediaInfo, 'mic' | 'camera'>;

/** Milliseconds that the server has to hear that the person leaves, or ends the meeting for all. */
const LEAVING_TIME = 3_000;
const ENDING_TIME = 15_000;

/** By what the server says to who comes back too late. */
const REASONS: Record<number, number> = {
  [MEETING_CODE.ENDED]: END_REASON.NORMAL,
  [MEETING_CODE.DENIED]: END_REASON.KICKED_OUT,
};

/** One stay in a meeting, from joining until `leave` or the meeting's end. */
export class Meeting {
  /** There once the server has let this device in. */
  info?: ConferenceInfo;
  readonly #surroundings: Surroundings;
  readonly #microphone: Capture;
  readonly #line: RoomLine<LineRequests, LineNotice>;
  readonly #people = new People();
  readonly #rules = new Rules();
  readonly #sharing: Sharing;
  /** Who has shared when the person wanted to. */
  #cutOff?: string;
  readonly annotation: Annotation;
  readonly #subscriptions: (() => void)[] = [];
  #uid = '';
  /** What the server has last said of the own devices: it hears of them late, and may refuse. */
  #granted: OwnDevices = { mic: 0, camera: 0 };
  /** What it was told last, until it answers. */
  #told?: OwnDevices;
  /** There once the server has let this device in. */
  #connections?: Connections;
  #sharesWindow = false;
  /** Calls that are switching a device, and tell of it themselves. */
  #switching = 0;
  #isOver = false;
  /** While the person ends the meeting for all: the line is back, or refused with a code. */
  #lineSettled?: (code?: number) => void;
  #entrance?: Entrance;
  #waiting: WaitingUser[] = [];

  constructor(conferenceId: string, surroundings: Surroundings) {
    this.#surroundings = surroundings;
    this.#microphone = surroundings.studio.openMicrophone();
    this.#sharing = new Sharing(surroundings.studio.screen, (shareState) =>
      this.request('share', { shareState, instead: this.#cutOff }),
    );
    const { line, server, self, tell } = surroundings;
    this.annotation = new Annotation({
      line,
      self: () => this.self,
      nameOf: (uid) => this.#people.get(uid)?.nickname ?? '',
      ask: (name, request) => this.request(name, request as never),
    });
    const introduce = () => {
      const { userInfo, envInfo } = self();
      const { accessToken, deviceId, terminalType } = userInfo;
      return { accessToken, conferenceId, deviceId, terminalType, version: envInfo.appVer, ...this.#devices };
    };
    this.#line = new RoomLine(
      { line, purpose: 'meeting', server, introduce },
      {
        notice: (notice) => {
          if (!this.#isOver) tell(this.#take(notice));
        },
        lost: () => tell([['onStateChange', CONNECTION_STATE.UNLINKED], ['onNetWorkError']]),
        failed: (attempt) => tell([['onWsReconnecting', attempt]]),
        resumed: ({ users, waiting, rules, drawing, conferenceInfo }, { notices = [] }) => {
          this.#lineSettled?.();
          if (this.#isOver) return;
          const changes = [
            ...this.#connect(this.#people.replace(this.#asHere(users)), rules),
            ...this.#extend(conferenceInfo.endTime),
            ...this.#note(waiting),
            ...this.annotation.replace(drawing),
            ...notices.flatMap((notice) => this.#take(notice)),
          ];
          this.#connections?.resume();
          tell([['onStateChange', CONNECTION_STATE.LINKED], ['onWsReconnected'], ...changes]);
          void this.#followDevices();
        },
        refused: (code) => {
          this.#lineSettled?.(code);
          this.#end();
          if (code === REPLACED) tell([['onStateChange', CONNECTION_STATE.CLOSED]]);
          else tell([['onLeaveConf', REASONS[code] ?? END_REASON.NETWORK]]);
        },
        tokenExpired: () => tell([['onServiceTokenExpired']]),
      },
    );
  }

  get users(): UserMediaInfo[] {
    return this.#people.all;
  }

  get waitingUsers(): WaitingUser[] {
    return this.#waiting.map((user) => ({ ...user }));
  }

  get self(): UserMediaInfo | undefined {
    return this.users.find(({ mediaUid }) => mediaUid === this.#uid);
  }

  /** Somebody else's camera or shared screen. */
  picture(uid: string): Source | undefined {
    return this.#connections?.picture(uid);
  }

  /** How this picture is to come: not at all, or as good as its sender has it. */
  want(uid: string, change: Partial<Wish>): void {
    this.#connections?.want(uid, change);
  }

  /** Tells who speaks, in this interval. */
  tellSpeakers(interval: number): void {
    if (this.#isOver) return;
    let meter: Meter | undefined;
    const end = () => {
      meter?.close();
      meter = undefined;
    };
    this.#subscriptions.push(end);
    this.#connections?.watch(interval, (figures) => {
      // Whoever is alone sees that the microphone works. Later the connections tell.
      if (figures.size || !this.#microphone.isOn) end();
      else meter ??= this.#surroundings.studio.openMeter(this.#microphone);
      const heard = this.users.filter((user) => this.#rules.letsBeHeard(user));
      return [['onAudioVolumeIndication', { speakers: speakersOf(figures, heard, this.#uid, meter?.read()) }]];
    });
  }

  async join({ enableMic, enableCamera, cameraId, code }: ConfJoinParams): Promise<void> {
    const { studio, tell, waitForEntrance } = this.#surroundings;
    // The devices take their time, and so does the server.
    void studio.camera.choose(cameraId ?? undefined);
    this.#switching++;
    const devices = Promise.all([enableMic && this.#microphone.turnOn(), enableCamera && studio.camera.turnOn()]);
    const answer = await this.#line.join({ code }).catch(() => undefined);
    if (this.#isOver) return;
    if (!answer?.result) {
      this.#end();
      this.#line.end();
      if (answer && isBeforeEntrance(answer.code)) this.#entrance = new Entrance(answer.code, () => waitForEntrance(code), tell);
      if (answer?.code === MEETING_CODE.WAITING_ROOM) tell([['onJoinWaitingRoom']]);
      else tell([['onJoinConf', answer ? responseOf(answer) : UNREACHED]]);
      return;
    }
    const { mediaUid, mediaProvider, users, waiting, rules, drawing, conferenceInfo } = answer.result;
    this.#note(waiting);
    this.info = conferenceInfo;
    this.#uid = mediaUid;
    this.#granted = users.find((user) => user.mediaUid === mediaUid)!;
    this.#obey(this.#devices);
    const changes = this.#people.replace(this.#asHere(users));
    this.#open();
    const found = this.#connect(changes, rules);
    tell([
      ['onRtcInit'],
      ['onJoinConf', { ...DONE, result: { ...this.#describe(), mediaProvider } }],
      ['onStateChange', CONNECTION_STATE.LINKED],
      // The others have been there before.
      ...found.filter(([name]) => name === 'onUserShare' || name === 'onLockScreen' || (name === 'onUpdateChairman' && this.self?.role === 1)),
      ...this.annotation.replace(drawing),
    ]);
    const [microphone, camera] = await devices;
    this.#switching--;
    this.#tellFailed({ microphone, camera });
    this.#show();
    await this.#followDevices();
  }

  /** At once, and without the server, too: it hears of it as soon as the line is back. */
  async turn(device: 'microphone' | 'camera', on: boolean): Promise<Answered> {
    if (this.#isOver) return [UNREACHED];
    const capture = device === 'camera' ? this.#surroundings.studio.camera : this.#microphone;
    this.#switching++;
    try {
      if (!on) capture.turnOff();
      else if (await capture.turnOn()) return [{ code: DEVICE_FAILED, msg: `No ${device} gives anything` }];
    } finally {
      this.#switching--;
    }
    // The server may take its time to hear of it, and the device may go meanwhile.
    return this.#tellDevices();
  }

  async startShare(params: StartShareParams): Promise<Answered> {
    this.#sharesWindow = params.shareType === 'windows';
    this.#cutOff = this.users.find(({ shareState, mediaUid }) => shareState && mediaUid !== this.#uid)?.mediaUid;
    const answer = await this.#sharing.begin(params);
    // It may have been closed while the server was told of it.
    void this.#followShare();
    return answer;
  }

  stopShare(): Promise<Answered> {
    return this.#sharing.stop();
  }

  /** The others may draw on what this device shares, which is at this place of its screen. */
  async annotate(request: Omit<DrawingRequests['beginDrawing'][0], 'isInPicture'>, area: Area): Promise<Answered> {
    this.annotation.area = area;
    const isInPicture = !this.#sharesWindow && (await this.#surroundings.line.ask(SCREEN_DRAWING.CHECK));
    return this.request('beginDrawing', { ...request, isInPicture: flag(isInPicture) });
  }

  async request<Name extends Exclude<keyof LineRequests, 'join'>>(
    name: Name,
    request: LineRequests[Name][0],
  ): Promise<Answered> {
    try {
      const answer = await this.#line.request(name, request);
      return [responseOf(answer), answer.notices?.flatMap((notice) => this.#take(notice))];
    } catch {
      return [UNREACHED];
    }
  }

  renewToken(): void {
    this.#line.renew();
  }

  /** Nothing is seen, heard or told any more, whatever the server answers. */
  async leave(endsForAll: boolean): Promise<Answered> {
    this.#entrance?.end();
    const answer = this.info && !this.#isOver ? this.#tellLeaving(endsForAll) : DONE;
    this.#end();
    const response = await answer;
    this.#line.end();
    return [response];
  }

  /** Who ends the meeting for all asks again when a lost line is back: the others would sit on. */
  #tellLeaving(endsForAll: boolean): Promise<ConfResponse<never>> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, endsForAll ? ENDING_TIME : LEAVING_TIME, UNREACHED);
      const settle = (response: ConfResponse<never>) => {
        clearTimeout(timer);
        resolve(response);
      };
      const ask = async () => {
        const [response] = await this.request('leave', { endsForAll });
        if (response !== UNREACHED || !endsForAll) settle(response);
      };
      // The answer alone may have been lost.
      this.#lineSettled = (code) => (code ? settle(code === MEETING_CODE.ENDED ? DONE : responseOf({ code })) : void ask());
      void ask();
    });
  }

  get #devices() {
    return { mic: flag(this.#microphone.isOn), camera: flag(this.#surroundings.studio.camera.isOn) };
  }

  /** A device may be pulled out, or give nothing. */
  async #followDevices(): Promise<void> {
    if (this.#switching) return;
    const { mic, camera } = this.#devices;
    const shown = this.#people.get(this.#uid);
    this.#tellFailed({ microphone: shown?.mic && !mic, camera: shown?.camera && !camera });
    const [, happenings = []] = await this.#tellDevices();
    this.#surroundings.tell(happenings);
  }

  /** Others may end the sharing, and the person may close what is shared. */
  async #followShare(): Promise<void> {
    if (this.#isOver) return;
    const [, happenings = []] = (await this.#sharing.follow(this.self?.shareState)) ?? [];
    this.#surroundings.tell(happenings);
  }

  #tellFailed(failed: Record<OwnDevice, unknown>): void {
    const devices = (Object.keys(failed) as OwnDevice[]).filter((device) => failed[device]);
    if (devices.length && !this.#isOver) this.#surroundings.tell([['onDevicesFailed', devices]]);
  }

  async #tellDevices(): Promise<Answered> {
    if (this.#isOver) return [DONE];
    this.#show();
    const devices = this.#devices;
    const known = this.#told ?? this.#granted;
    if (known.mic === devices.mic && known.camera === devices.camera) return [DONE];
    this.#told = devices;
    const [response, happenings] = await this.request('media', devices);
    // Who has pressed again meanwhile waits for a later answer.
    const isLatest = this.#told === devices;
    if (isLatest) this.#told = undefined;
    if (response === UNREACHED) return [DONE];
    if (isLatest) this.#obey(devices);
    return [response, happenings];
  }

  /** What the server was told is on, and doesn't let this person have on, goes off. */
  #obey({ mic, camera }: OwnDevices): void {
    this.#switching++;
    if (mic && !this.#granted.mic) this.#microphone.turnOff();
    if (camera && !this.#granted.camera) this.#surroundings.studio.camera.turnOff();
    this.#switching--;
    this.#show();
  }

  /** The own record always says what is on here. */
  #show(): void {
    const own = this.#people.get(this.#uid);
    if (own) this.#surroundings.tell(this.#people.change({ users: [{ ...own, ...this.#devices }] }));
  }

  /** What the server says of this device may be out of date. */
  #asHere(users: UserMediaInfo[]): UserMediaInfo[] {
    return users.map((user) => {
      if (user.mediaUid !== this.#uid) return user;
      this.#granted = user;
      return { ...user, ...this.#devices };
    });
  }

  #open(): void {
    const { studio, tell } = this.#surroundings;
    const { camera, screen } = studio;
    const voice = studio.openVoice(this.#microphone);
    const mesh = studio.openMesh({
      uid: this.#uid,
      sources: { microphone: voice, camera, screen },
      // What is lost with the line is made up for by `resume`.
      send: (to, signal) => void this.#line.request('signal', { to, signal }).catch(() => undefined),
      iceServers: this.#line.iceServers,
    });
    this.#connections = new Connections(mesh, this.#uid, () => this.users, tell);
    const follow = () => void this.#followDevices();
    this.#subscriptions.push(
      () => voice.close(),
      screen.onChange(() => void this.#followShare()),
      camera.onChange(() => {
        if (!camera.track) return;
        const { width, height } = { ...camera.profile, ...camera.track.getSettings() };
        tell([sizeOf(0, width, height)]);
      }),
      this.#microphone.onChange(follow),
      camera.onChange(follow),
    );
  }

  #take(notice: LineNotice): Happening[] {
    if ('signal' in notice) {
      this.#connections?.receive(notice.from, notice.signal);
      return [];
    }
    if ('waiting' in notice) return this.#note(notice.waiting);
    if ('rules' in notice) return this.#followRules(notice.rules);
    if ('endTime' in notice) return this.#extend(notice.endTime);
    if ('personal' in notice) return [notice.personal];
    if ('drawing' in notice) return this.annotation.take(notice.drawing);
    const happenings: Happening[] =
      'ended' in notice ? [['onLeaveConf', notice.ended]] : this.#connect(this.#people.change({ ...notice, users: notice.users && this.#asHere(notice.users) }));
    // The host may have removed this device.
    if ('ended' in notice || !this.self) {
      this.#end();
      this.#line.end();
    }
    return happenings;
  }

  #extend(endTime: number): Happening[] {
    if (this.info!.endTime === endTime) return [];
    this.info = { ...this.info!, endTime };
    return [['onExtendConf', { conference: this.info }]];
  }

  /** Who is waiting now. */
  #note(waiting: WaitingUser[] = []): Happening[] {
    const earlier = this.#waiting;
    this.#waiting = waiting;
    if (waiting.length === earlier.length) return waiting.length ? [['onWaitingRoomUserUpdate']] : [];
    return [[waiting.length > earlier.length ? 'onUserJoinWaitingRoom' : 'onUserLeaveWaitingRoom']];
  }

  /** The connections follow the list. */
  #connect(happenings: Happening[], rules?: MeetingRules): Happening[] {
    this.#connections?.follow(happenings);
    void this.#followShare();
    // Whom the host has removed the rest doesn't concern.
    const drawing = this.annotation.follow(this.users);
    if (!this.self) return happenings;
    const silent = this.#connections?.stillSilent(happenings) ?? [];
    return [...happenings, ...silent, ...drawing, ...this.#followRules(rules)];
  }

  #followRules(rules?: MeetingRules): Happening[] {
    const happenings = this.#rules.follow(this.#people, this.#uid, rules);
    for (const user of this.users) this.#connections?.hear(user.mediaUid, this.#rules.letsBeHeard(user));
    return happenings;
  }

  #describe(): Omit<JoinResult, 'mediaProvider'> {
    const host = this.users.find(({ role }) => role === 1);
    return {
      conferenceId: this.info!.conferenceId,
      mediaDataEncrypt: 1,
      chairmanId: host?.userId ?? '',
      chairmanDeviceId: host?.deviceId ?? '',
      ...this.#rules.state,
    };
  }

  #end(): void {
    if (this.#isOver) return;
    this.#isOver = true;
    for (const end of this.#subscriptions) end();
    this.#connections?.close();
    this.#microphone.close();
    this.#surroundings.studio.camera.turnOff();
    this.#surroundings.studio.screen.stop();
    this.annotation.end();
  }
}
