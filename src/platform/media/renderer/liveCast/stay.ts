import type { PageLine } from '@/platform/socket/renderer/connection';
import {
  LIVE_PLACE_KEPT,
  type LiveJoinRequest,
  type LiveLineNotice,
  type LiveNotice,
  type LiveOutcome,
  type LiveRequests,
} from '../../common/liveLine';
import { LIVE_ROLE, type LiveJoinResult } from '../../common/lives';
import type { Flag } from '../../common/meetings';
import { REPLACED } from '../../common/roomLine';
import { shareUidOf, type StageLineNotice } from '../../common/stage';
import { RoomLine } from '../roomLine';
import type { Views } from '../types';
import { watchQuality } from './quality';
import { DONE, NO_DEVICE, UNREACHED, type Answered } from './results';
import { Sharing, type ShareRequest } from './sharing';
import { Stage, type StageParts } from './stage';
import { Streams, type StreamParts } from './streams';
import type { Studio } from './studio';
import type { CdnLiveConverter, JoinOptions } from './types';

/** Failed tries that nobody hears of. */
const QUIET_TRIES = 2;

export interface Surroundings {
  line: PageLine;
  server: string;
  studio: Studio;
  views: Views;
  parts: StreamParts & StageParts;
  /** Asked anew for each connection: the token changes. */
  introduce(): Partial<LiveJoinRequest>;
  tell(notices: LiveNotice[]): void;
  qualityIs(txQuality: number): void;
  streamChanged(stream: { streamId: number; isOnAir: boolean }): void;
  reconnecting(attempt: number): void;
  reconnected(): void;
  /** The room doesn't take this device back, and doesn't say why. */
  refused(): void;
  tokenExpired(): void;
}

export type Asked = Exclude<keyof LiveRequests, 'join'>;
export type ResultOf<Name extends Asked> = NonNullable<LiveRequests[Name][1]['result']>;

const flag = (on: boolean): Flag => (on ? 1 : 0);

/** One stay in a live room, from joining until `end`. */
export class Stay {
  readonly #surroundings: Surroundings;
  readonly #line: RoomLine<LiveRequests, LiveLineNotice>;
  readonly #streams: Streams;
  readonly #sharing: Sharing;
  /** What the server knows of the shared screen. */
  #shareState: Flag = 0;
  readonly #ends: (() => void)[] = [];
  /** Names the own camera and microphone. */
  #uid?: number;
  #stage?: Stage;
  /** What the server knows of the devices. */
  #told = { mic: 0 as Flag, camera: 0 as Flag };
  #lostAt = 0;
  /** Tries that have failed since, as far as they are counted. */
  #failures = 0;
  /** Calls that are switching a device, and tell of it themselves. */
  #switching = 0;
  /** The room has told of the lesson's end. It does so whenever somebody comes back. */
  #hasEnded = false;
  #isOver = false;

  constructor(surroundings: Surroundings) {
    this.#surroundings = surroundings;
    const { line, server, studio, parts, introduce, tell, reconnecting, reconnected, refused, tokenExpired } = surroundings;
    this.#line = new RoomLine(
      { line, purpose: 'lesson', server, introduce: () => ({ ...introduce(), ...(this.#told = this.#devices) }) },
      {
        notice: (notice) => tell(this.#heed([notice])),
        lost: () => {
          this.#lostAt = performance.now();
          this.#failures = 0;
        },
        failed: (attempt) => {
          if (attempt <= QUIET_TRIES) return;
          const hasHope = introduce().businessRole !== LIVE_ROLE.ANCHOR && performance.now() - this.#lostAt < LIVE_PLACE_KEPT;
          reconnecting(hasHope ? 0 : ++this.#failures);
        },
        resumed: (_joined, { notices = [] }) => {
          reconnected();
          tell(this.#heed(notices));
          this.#stage?.resume();
          void this.#followDevices();
          // The service may have been started anew, and the person may have closed what was shown.
          if (this.#shareState) void this.#tellShare(studio.screen.track ? 1 : 0);
        },
        refused: (code, answer) => {
          this.end();
          const notices = this.#heed(answer?.notices ?? []);
          tell(notices);
          // Else they say why, or another window of this device has taken the place.
          if (code !== REPLACED && !notices.length) refused();
        },
        tokenExpired,
      },
    );
    this.#streams = new Streams({
      ...parts,
      ask: async (request) => (await this.request('updateCdnLive', request))[0],
      changed: surroundings.streamChanged,
      sound: () => studio.mixer.track,
      sourceOf: (uid) => this.#own(uid) ?? this.#stage?.picture(uid),
    });
    this.#sharing = new Sharing(studio.screen, (shareState) => this.#tellShare(shareState));
  }

  async join({ enableCamera, enableMic, forceJoin }: JoinOptions): Promise<Answered<LiveJoinResult>> {
    const { studio, views, parts, qualityIs } = this.#surroundings;
    try {
      const answer = await this.#line.join({ forceJoin });
      if (this.#isOver) return [UNREACHED];
      if (!answer.result) return this.#read<LiveJoinResult>(answer);
      const uid = (this.#uid = answer.result.mediaUid);
      const left = () => {
        studio.turnOff();
        views.remove(studio.camera);
      };
      const send = (to: number, signal: string) => void this.request('signal', { to, signal });
      this.#stage = new Stage({ ...parts, uid, studio, views, send, left, iceServers: this.#line.iceServers });
      this.#streams.learn(answer.result.cdnLive.cdnLiveInfos);
      const follow = () => void this.#followDevices();
      this.#ends.push(
        studio.camera.onChange(follow),
        studio.microphone.onChange(follow),
        studio.screen.onChange(() => void this.#followShare()),
        watchQuality(async () => (await this.request('here', {}))[0] !== UNREACHED, qualityIs),
      );
      this.#turnOn({ enableCamera, enableMic });
      return this.#read<LiveJoinResult>(answer);
    } catch {
      return [UNREACHED];
    }
  }

  /** The answer's type belongs to the request's name. */
  async request<Name extends Asked>(name: Name, request: LiveRequests[Name][0]): Promise<Answered<ResultOf<Name>>> {
    try {
      return this.#read((await this.#line.request(name, request)) as LiveOutcome<ResultOf<Name>>);
    } catch {
      return [UNREACHED];
    }
  }

  get stage(): Stage | undefined {
    return this.#stage;
  }

  async enterStage(request: LiveRequests['startLinkMic'][0]): Promise<Answered> {
    const answer = await this.request('startLinkMic', request);
    if (answer[0].code !== DONE.code) return answer;
    this.#told = { mic: flag(request.enableMic), camera: flag(request.enableCamera) };
    this.#turnOn(request);
    return answer;
  }

  /** Nothing of this device is seen or heard from now on, whatever the server answers. */
  leaveStage(): Promise<Answered> {
    this.#surroundings.studio.turnOff();
    return this.request('stopLinkMic', {});
  }

  /** Without the server, too: it hears of it as soon as the line is back. */
  async turn(device: 'camera' | 'microphone', on: boolean): Promise<Answered> {
    const capture = this.#surroundings.studio[device];
    this.#switching++;
    try {
      if (!on) capture.turnOff();
      else if (await capture.turnOn()) return [NO_DEVICE];
      return [DONE, await this.#tellDevices()];
    } finally {
      this.#switching--;
    }
  }

  async startShare(request: ShareRequest): Promise<Answered<{ mediaUid: number }>> {
    const answer = await this.#sharing.begin(request, this.#uid!);
    // It may have been closed while the server was told of it.
    void this.#followShare();
    return answer;
  }

  stopShare(): Promise<Answered> {
    return this.#sharing.stop();
  }

  /** The lesson ends, for everybody with `endsRoom`. */
  async stop(endsRoom: boolean): Promise<Answered> {
    const answer = await this.request('stopLiveCast', { endsRoom });
    if (answer[0].code === DONE.code) this.#silence();
    return answer;
  }

  async updateStream(converter: CdnLiveConverter): Promise<Answered> {
    return [await this.#streams.update(converter)];
  }

  renewToken(): void {
    this.#line.renew();
  }

  /** Nothing is sent or told any more. */
  end(): void {
    if (this.#isOver) return;
    this.#isOver = true;
    for (const end of this.#ends) end();
    this.#silence();
    this.#line.end();
  }

  get #devices() {
    const { camera, microphone } = this.#surroundings.studio;
    return { mic: flag(microphone.isOn), camera: flag(camera.isOn) };
  }

  #own(uid: number) {
    const { camera, screen } = this.#surroundings.studio;
    if (uid === this.#uid) return camera;
    return this.#uid !== undefined && uid === shareUidOf(this.#uid) ? screen : undefined;
  }

  async #tellShare(shareState: Flag): Promise<Answered> {
    const answer = await this.request('share', { shareState });
    if (answer[0].code === DONE.code) this.#shareState = shareState;
    return answer;
  }

  /** The person may close what is shared. */
  async #followShare(): Promise<void> {
    if (!(await this.#sharing.follow(this.#shareState))) return;
    this.#surroundings.tell([['onReportDeskShareStateNotify', { shareState: 0, shareMediaUid: shareUidOf(this.#uid!) }]]);
  }

  #turnOn({ enableCamera, enableMic }: Pick<JoinOptions, 'enableCamera' | 'enableMic'>): void {
    const { camera, microphone } = this.#surroundings.studio;
    if (enableCamera) void camera.turnOn();
    if (enableMic) void microphone.turnOn();
  }

  /** A device may be pulled out, or give nothing. */
  async #followDevices(): Promise<void> {
    if (!this.#switching) this.#surroundings.tell(await this.#tellDevices());
  }

  async #tellDevices(): Promise<LiveNotice[]> {
    const devices = this.#devices;
    if (this.#isOver || (devices.mic === this.#told.mic && devices.camera === this.#told.camera)) return [];
    this.#told = devices;
    const [, notices = []] = await this.request('media', devices);
    return notices;
  }

  #read<Result>({ notices = [], ...result }: LiveOutcome<Result>): Answered<Result> {
    return [result, this.#heed(notices)];
  }

  /** Answers what pages are to hear. Who is pushed out, or whose lesson is over, sends nothing more. */
  #heed(notices: LiveLineNotice[]): LiveNotice[] {
    return notices.filter((notice): notice is LiveNotice => {
      const [name] = notice;
      if (name === 'onKickOffNotify' || name === 'onEndLiveNotify') this.#silence();
      if (name === 'onEndLiveNotify') return !this.#hasEnded && (this.#hasEnded = true);
      if (name !== 'stage' && name !== 'signal') return true;
      this.#stage?.take(notice as StageLineNotice);
      return false;
    });
  }

  #silence(): void {
    this.#streams.close();
    this.#stage?.close();
    this.#surroundings.studio.turnOff();
  }
}
