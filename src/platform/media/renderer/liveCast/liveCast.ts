/*
 * Answers the page's calls by handing them on: to the studio for one's own camera, microphone and
 * screen, to the views for showing pictures, and to the current `Stay` for what needs a room.
 * `#join` makes that stay, and `#ask` passes requests to it or answers `UNREACHED` if there has
 * been none. Callbacks of such requests run through `#answer`, which calls back first and tells
 * the notices that came with the answer afterwards. After `release`, neither joining nor a preview
 * is possible.
 */
import type { PageLine } from '@/platform/socket/renderer/connection';
import type { LiveNotice, LiveRequests } from '../../common/liveLine';
import { LIVE_ROLE, type LiveJoinResult, type LiveRole } from '../../common/lives';
import type { Flag } from '../../common/meetings';
import { effectCalls, type EffectCalls } from '../effects/calls';
import { canOpenTracks } from '../trackParts';
import type { CaptureFailure, Device, Devices, MediaLogger, Source, VideoProfile, Views } from '../types';
import { reportVolume } from '../volume';
import { penCalls } from './pen';
import { DONE, UNREACHED, type Answered } from './results';
import type { StageParts } from './stage';
import { Stay, type Asked, type ResultOf } from './stay';
import type { StreamParts } from './streams';
import { Studio, type StudioParts } from './studio';
import { Subscribable } from './subscribable';
import {
  PREVIEW,
  WHOLE,
  type BindResult,
  type Done,
  type ImSendResult,
  type JoinOptions,
  type LiveCastCalls,
  type LiveCastInitInfo,
  type LiveDevice,
} from './types';

/** Everything around the object. */
export interface LiveCastParts extends StreamParts, StageParts, StudioParts {
  /**
   * Without a line or a server, `#join` answers `UNREACHED`, while the preview needs neither.
   */
  line?: PageLine;
  /** The live server's address: `http` or `https`, without a slash at its end. */
  server?: string;
  /** Of the page, which can't show itself. */
  windowId?: number;
  tokenExpired?(): void;
  openDevices(): Devices;
  openViews(): Views;
  log: MediaLogger;
}

const SUCCESS = 0;
const FAILURE = -1;
/** The success of a message. */
const SENT = 1;
/** Oneself, in reports. */
const OWN = 0;

/**
 * A failure that is not listed here, such as `failed`, becomes `PREVIEW.FAILED` in `startPreview`.
 */
const PREVIEW_FAILURES: Partial<Record<CaptureFailure, number>> = { missing: PREVIEW.NO_CAMERA, busy: PREVIEW.BUSY };

/**
 * Before `init` there are no devices yet; the default turns that into an empty list.
 */
const listOf = (devices: readonly Device[] = []): LiveDevice[] =>
  devices.map(({ id, name }) => ({ deviceid: id, devicename: name }));

/** The arguments of a call, without the callback at their end. */
type Given<Name extends keyof LiveCastCalls> = Parameters<LiveCastCalls[Name]>[0];

export class LiveCastObject extends Subscribable implements LiveCastCalls {
  readonly setBeautyEffectOption: EffectCalls['setBeautyEffectOption'];
  readonly setBackgroundBlur: EffectCalls['setBackgroundBlur'];
  readonly setBackgroundReplace: EffectCalls['setBackgroundReplace'];
  readonly #parts: LiveCastParts;
  /**
   * Replaced as a whole by a new token, so whoever needs it has to read it afresh and not keep a
   * copy.
   */
  #info: Partial<LiveCastInitInfo>;
  readonly #studio: Studio;
  readonly #views: Views;
  #devices?: Devices;
  /**
   * The stay of the latest join. One that has ended remains here until the next join replaces it.
   */
  #stay?: Stay;
  #endVolume?: () => void;
  #isReleased = false;

  /**
   * Fields are filled before the constructor's body runs, so `#parts` is not set at this point.
   * The function puts off reading it until a call needs the line.
   */
  readonly #pen = penCalls(() => this.#parts.line);
  readonly startShareAnnotation = this.#pen.startShareAnnotation;
  readonly endShareAnnotation = this.#pen.endShareAnnotation;
  readonly drawAnnotation = this.#pen.drawAnnotation;
  readonly clearAnnotation = this.#pen.clearAnnotation;
  readonly clearAnnotations = this.#pen.clearAnnotations;
  readonly setMouseTransparent = this.#pen.setMouseTransparent;
  readonly setWndToTop = this.#pen.setWndToTop;
  readonly releaseAnnotationResource = this.#pen.releaseAnnotationResource;

  /**
   * Private methods exist before the fields are filled, so `#passedOn` can be used here. It only
   * builds the functions; the stay is looked up at each call.
   */
  readonly queryLive = this.#passedOn('queryLive');
  readonly getUserList = this.#passedOn('getUserList');
  readonly getLiveUserList = this.#passedOn('getLiveUserList');
  readonly businessStatesChanged = this.#passedOn('businessStatesChanged');
  readonly sendAppDataReq = this.#passedOn('sendAppDataReq');
  readonly startCdnLiveCast = this.#passedOn('startCdnLiveCast');
  readonly stopCdnLiveCast = this.#passedOn('stopCdnLiveCast');
  readonly applyLinkMic = this.#passedOn('applyLinkMic');
  readonly cancelApplyLinkMic = this.#passedOn('cancelApplyLinkMic');
  readonly applyLinkMicAnswer = this.#passedOn('applyLinkMicAnswer');
  readonly inviteLinkMic = this.#passedOn('inviteLinkMic');
  readonly inviteLinkMicAnswer = this.#passedOn('inviteLinkMicAnswer');
  readonly abortLinkMic = this.#passedOn('abortLinkMic');
  readonly muteAll = this.#passedOn('muteAll');
  readonly muteRemote = this.#passedOn('muteRemote');

  /**
   * The effect calls are set here and not as field values because they need the studio's camera,
   * which exists only once `parts` has been given.
   */
  constructor(info: Partial<LiveCastInitInfo>, parts: LiveCastParts) {
    super(parts.log);
    this.#info = info;
    this.#parts = parts;
    this.#studio = new Studio(parts);
    this.#views = parts.openViews();
    const effects = effectCalls(this.#studio.camera);
    this.setBeautyEffectOption = effects.setBeautyEffectOption;
    this.setBackgroundBlur = effects.setBackgroundBlur;
    this.setBackgroundReplace = effects.setBackgroundReplace;
  }

  /**
   * A second call keeps the devices already open. The event is told before the devices are ready,
   * the callback comes after.
   */
  init(provider: number, done: Done): void {
    this.#devices ??= this.#parts.openDevices();
    this.#answer(done, async () => {
      this.tell('onRtcEventPrepared', provider);
      await this.#devices!.ready;
      return [DONE];
    });
  }

  /**
   * The flag is set first: from then on `#join` answers `UNREACHED` and `startPreview` returns
   * `PREVIEW.STOPPED`. The stay ends before the studio it uses is closed. `done` is still called,
   * since it does not depend on the subscriptions.
   */
  release(caller: string, done: Done): void {
    this.#parts.log.info('Released by', caller);
    this.#isReleased = true;
    this.endSubscriptions();
    this.#endVolume?.();
    this.#stay?.end();
    this.#studio.close();
    this.#devices?.close();
    this.#views.close();
    this.releaseAnnotationResource();
    this.#answer(done, async () => [DONE]);
  }

  /**
   * `introduce` in `#join` reads `#info` each time it is called and so finds the new token; a stay
   * that exists is told of it as well.
   */
  updateLiveCastSrvToken(accessToken: string): void {
    this.#info = { ...this.#info, accessToken };
    this.#stay?.renewToken();
  }

  joinAndStartLiveCast(options: JoinOptions, done: Done<LiveJoinResult>): void {
    this.#answer(done, () => this.#join(LIVE_ROLE.ANCHOR, options));
  }

  /**
   * The callback comes first here, unlike in the other calls with options. A viewer joins with
   * camera and microphone off.
   */
  joinLiveRoom(done: Done<LiveJoinResult>, { forceJoin }: Pick<JoinOptions, 'forceJoin'>): void {
    this.#answer(done, () => this.#join(LIVE_ROLE.CDN_AUDIENCE, { forceJoin, enableCamera: false, enableMic: false }));
  }

  /**
   * The request has to go out before the stay ends. The stay then ends whatever code the answer
   * has.
   */
  leaveLiveRoom(done: Done): void {
    this.#ask(done, async (stay) => {
      const answer = await stay.request('leaveLiveRoom', {});
      stay.end();
      return answer;
    });
  }

  pauseLiveCast(done: Done): void {
    this.#ask(done, (stay) => stay.request('pauseLiveCast', {}));
  }

  resumeLiveCast(done: Done): void {
    this.#ask(done, (stay) => stay.request('resumeLiveCast', {}));
  }

  stopLiveCast(endsRoom: boolean, done: Done): void {
    this.#ask(done, (stay) => stay.stop(endsRoom));
  }

  /**
   * The callback is the only argument of this call, so `Given` stands for the callback's type
   * here.
   */
  queryCDNLive(done: Given<'queryCDNLive'>): void {
    this.#ask(done, (stay) => stay.request('queryCDNLive', {}));
  }

  getMsgUUID(): string {
    return crypto.randomUUID();
  }

  sendImMsg(message: Given<'sendImMsg'>, done: (sent: ImSendResult) => void): void {
    this.#send('sendImMsg', message, done);
  }

  /**
   * The id is made here, unlike in `sendImMsg`, where the page brings its own. The page learns it
   * as `msgId` in the answer.
   */
  sendImCustomMsg(message: Given<'sendImCustomMsg'>, done: (sent: ImSendResult) => void): void {
    this.#send('sendImCustomMsg', { ...message, id: this.getMsgUUID() }, done);
  }

  startLinkMic(request: Given<'startLinkMic'>, done: Done): void {
    this.#ask(done, (stay) => stay.enterStage(request));
  }

  stopLinkMic(done: Done): void {
    this.#ask(done, (stay) => stay.leaveStage());
  }

  updateCdnLive({ cdnLiveConverter }: Given<'updateCdnLive'>, done: Done): void {
    this.#ask(done, (stay) => stay.updateStream(cdnLiveConverter));
  }

  getShareScreenList() {
    return this.#studio.screen.listScreens();
  }

  /**
   * Leaves out the page's own window. Windows without an id are kept explicitly: if the page's id
   * were unknown too, the comparison alone would drop them all.
   */
  getShareWindowsList() {
    const own = this.#parts.windowId;
    return this.#studio.screen.listWindows().filter(({ windowId }) => windowId === undefined || windowId !== own);
  }

  startShare(request: Given<'startShare'>, done: Done<{ mediaUid: number }>): void {
    this.#ask(done, (stay) => stay.startShare(request));
  }

  stopShare(done: Done): void {
    this.#ask(done, (stay) => stay.stopShare());
  }

  hasLoopback(): Promise<boolean> {
    return this.#studio.sound.isThere();
  }

  /**
   * Gives 0 if the sound could be turned as wished and -1 if not.
   */
  async enableLoopbackRecording(on: boolean): Promise<number> {
    return (await this.#studio.sound.turn(on)) ? SUCCESS : FAILURE;
  }

  getVideoDevices(): LiveDevice[] {
    return listOf(this.#devices?.cameras);
  }

  getAudioPlaybackDevices(): LiveDevice[] {
    return listOf(this.#devices?.speakers);
  }

  getAudioRecordingDevices(): LiveDevice[] {
    return listOf(this.#devices?.microphones);
  }

  /**
   * Only 1 turns the microphone on; any other value turns it off. The same holds for the camera
   * below.
   */
  enableLocalAudioStream(enable: Flag, done: Done): void {
    this.#ask(done, (stay) => stay.turn('microphone', enable === 1));
  }

  enableLocalVideoStream(enable: Flag, done: Done): void {
    this.#ask(done, (stay) => stay.turn('camera', enable === 1));
  }

  /**
   * A second call ends the earlier reports first, so that two never run side by side.
   */
  enableAudioVolumeIndication(interval: number): number {
    this.#endVolume?.();
    const { mixer, microphone } = this.#studio;
    // A function and not a list, so that people of a stay joined later are heard too. Without a
    // stage it gives oneself alone, under the number 0.
    const sounds = (): [number, Source][] => [[OWN, microphone], ...(this.#stay?.stage?.sounds ?? [])];
    this.#endVolume = reportVolume(mixer, sounds, interval, (speakers) =>
      this.tell('onGroupAudioVolumeIndication', { speakers, lost: [...(this.#stay?.stage?.lost ?? [])] }),
    );
    return SUCCESS;
  }

  /**
   * Succeeds even while the camera is off, as it only ties the camera to the place.
   */
  bindLocalRenderView(place: HTMLElement): BindResult {
    this.#views.show(this.#studio.camera, place, { isMirrored: true });
    return { bindResult: SUCCESS, modeResult: SUCCESS };
  }

  /**
   * Only a picture that is on the stage can be bound; for an unknown `mediaUid`, or without a
   * stay, both results are -1. Any `renderMode` other than `WHOLE` fills the place and may cut the
   * edges.
   */
  bindRemoteRenderView(mediaUid: number, place: HTMLElement, renderMode: number): BindResult {
    const picture = this.#stay?.stage?.picture(mediaUid);
    if (picture) this.#views.show(picture, place, { mode: renderMode === WHOLE ? 'contain' : 'cover' });
    const result = picture ? SUCCESS : FAILURE;
    return { bindResult: result, modeResult: result };
  }

  /**
   * Returns 0 even if there is no stage on which to enlarge anything.
   */
  enableRemoteVideoStream(mediaUid: number): number {
    this.#stay?.stage?.enlarge(mediaUid);
    return SUCCESS;
  }

  async startPreview(place: HTMLElement): Promise<number> {
    const { camera } = this.#studio;
    if (this.#isReleased) return PREVIEW.STOPPED;
    const failure = await camera.turnOn();
    if (failure) return PREVIEW_FAILURES[failure] ?? PREVIEW.FAILED;
    // `stopPreview` may have been called while the camera was being turned on. Binding the view
    // then would show a camera that is off.
    if (!camera.isOn) return PREVIEW.STOPPED;
    this.bindLocalRenderView(place);
    return PREVIEW.SHOWN;
  }

  /**
   * The stay works with the same studio, so this turns off the camera for the room as well, not
   * just for the preview.
   */
  stopPreview(): number {
    this.#studio.camera.turnOff();
    this.#views.remove(this.#studio.camera);
    return SUCCESS;
  }

  setVideoProfile(profile: VideoProfile): number {
    this.#studio.camera.setProfile(profile);
    return SUCCESS;
  }

  isSupportBackgroundReplace(done: (answer: { code: number; enable: boolean }) => void): void {
    // Put off so that `done` runs after this call has returned, as it does with the calls that use
    // `#answer`.
    queueMicrotask(() => done({ code: SUCCESS, enable: canOpenTracks }));
  }

  /**
   * Ends an earlier stay before the new one is made, as both would use the same studio and views.
   * The role is fixed for the whole stay.
   */
  async #join(businessRole: LiveRole, options: JoinOptions): Promise<Answered<LiveJoinResult>> {
    const { line, server } = this.#parts;
    if (!line || !server || this.#isReleased) return [UNREACHED];
    this.#stay?.end();
    const stay: Stay = new Stay({
      line,
      server,
      studio: this.#studio,
      views: this.#views,
      parts: this.#parts,
      // Builds the introduction anew at each call, so that it carries the latest access token.
      introduce: () => {
        const { accessToken, liveRoomId, imConfig, devType, terminalType, appVer } = this.#info;
        const device = { deviceId: imConfig?.clientId, deviceType: devType, terminalType };
        return { accessToken, liveRoomId, businessRole, ...device, version: appVer };
      },
      tell: (notices) => this.#tellAll(notices),
      qualityIs: (txQuality) => this.tell('onNetworkQuality', { uid: OWN, txQuality }),
      streamChanged: (stream) => this.tell('onCdnLiveChange', stream),
      reconnecting: (attempt) => this.tell('onWebsocketReconnecting', attempt),
      reconnected: () => this.tell('onWebsocketReconnected'),
      refused: () => this.tell('onWebsocketReconnectFailed'),
      tokenExpired: () => this.#parts.tokenExpired?.(),
    });
    // Set before the join is awaited, so that `release`, a new token or another join can reach a
    // stay that is still joining.
    this.#stay = stay;
    const answer = await stay.join(options);
    // A failed join leaves nothing running, but its answer still goes to the page.
    if (answer[0].code !== SUCCESS) stay.end();
    return answer;
  }

  /** A call that does nothing but ask the room. */
  #passedOn<Name extends Asked & keyof LiveCastCalls>(name: Name) {
    return (request: LiveRequests[Name][0], done: Done<ResultOf<Name>>): void =>
      this.#ask(done, (stay) => stay.request(name, request));
  }

  /**
   * Messages have a success code of their own: 0 from the room becomes 1 for the page, while any
   * other code is passed on as it is. For example, code 0 for the message `a` gives `{ result: 1,
   * msgId: 'a' }`.
   */
  #send(name: 'sendImMsg' | 'sendImCustomMsg', message: Given<'sendImMsg'>, done: (sent: ImSendResult) => void): void {
    const told: Done = ({ code }) => done({ result: code === SUCCESS ? SENT : code, msgId: message.id });
    this.#ask(told, (stay) => stay.request(name, message));
  }

  /** What only somebody in a room can ask. */
  #ask<Result>(done: Done<Result>, request: (stay: Stay) => Promise<Answered<Result>>): void {
    // Taken at the moment of the call, before `#answer` waits. A request made right after a join,
    // in the same run of the page's code, therefore still goes to the earlier stay, or gets
    // `UNREACHED` if there was none.
    const stay = this.#stay;
    this.#answer(done, async () => (stay ? request(stay) : [UNREACHED]));
  }

  async #answer<Result>(done: Done<Result>, work: () => Promise<Answered<Result>>): Promise<void> {
    // Lets the caller finish first, so that `done` is never called before the call itself has
    // returned, even if there is nothing to wait for.
    await Promise.resolve();
    const [result, notices = []] = await work();
    try {
      done(result);
    } catch (error) {
      // What the page does with an answer is its own affair.
      this.#parts.log.error('A callback has failed:', error);
    }
    // Comes after the callback, so the page knows the outcome before it hears of events that
    // follow from it. A callback that throws does not hold them back.
    this.#tellAll(notices);
  }

  /**
   * Messages reach the page as they are; other notices are wrapped, so that a result `r` arrives
   * as `{ code: 0, result: r }`.
   */
  #tellAll(notices: LiveNotice[]): void {
    for (const [name, result] of notices) {
      this.#parts.log.info(name);
      const isMessage = name === 'onImTextMessage' || name === 'onImCustomMessage';
      // The result's type belongs to the name.
      this.tell(name, (isMessage ? result : { code: SUCCESS, result }) as never);
    }
  }
}
