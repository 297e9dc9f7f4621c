import { Events } from '@/platform/runtime/common/events';
import type { BusinessStates } from '../../common/lives';
import type { Flag } from '../../common/meetings';
import type { Camera, Capture, Device, Devices, MediaLogger, Views } from '../types';
import { Preview } from './preview';
import {
  LIVE_DEVICE_FAILED,
  LIVE_NOT_REACHED,
  PREVIEW,
  type BeautyOptions,
  type BindResult,
  type Done,
  type LiveCastCalls,
  type LiveCastEvents,
  type LiveCastResult,
  type LiveDevice,
} from './types';

/** Everything around the object. */
export interface LiveCastParts {
  openCamera(): Camera;
  openDevices(): Devices;
  openMicrophone(): Capture;
  openViews(): Views;
  log: MediaLogger;
}

const SUCCESS = 0;
const FAILURE = -1;
const DONE: LiveCastResult<never> = { code: SUCCESS };
const UNREACHED: LiveCastResult<never> = { code: LIVE_NOT_REACHED, msg: 'The live server is not reached' };

const listOf = (devices: readonly Device[] = []): LiveDevice[] =>
  devices.map(({ id, name }) => ({ deviceid: id, devicename: name }));

export class LiveCastObject implements LiveCastCalls {
  readonly #parts: LiveCastParts;
  readonly #events: Events<LiveCastEvents>;
  readonly #camera: Camera;
  readonly #views: Views;
  #microphone?: Capture;
  #devices?: Devices;
  #preview?: Preview;
  #isReleased = false;

  constructor(parts: LiveCastParts) {
    this.#parts = parts;
    this.#events = new Events((error) => parts.log.error('A handler has failed:', error));
    this.#camera = parts.openCamera();
    this.#views = parts.openViews();
  }

  init(provider: number, done: Done): void {
    this.#microphone = this.#parts.openMicrophone();
    this.#devices = this.#parts.openDevices();
    this.#answer(done, async () => {
      this.#tell('onRtcEventPrepared', provider);
      await this.#devices!.ready;
      return DONE;
    });
  }

  release(caller: string, done: Done): void {
    this.#parts.log.info('Released by', caller);
    this.#isReleased = true;
    this.#preview?.stop();
    this.#camera.close();
    this.#microphone?.close();
    this.#devices?.close();
    this.#views.close();
    this.#answer(done, async () => DONE);
  }

  updateLiveCastSrvToken(): void {}

  joinAndStartLiveCast(_options: object, done: Done<never>): void {
    this.#ask(done);
  }
  joinLiveRoom(done: Done<never>): void {
    this.#ask(done);
  }
  leaveLiveRoom(done: Done): void {
    this.#ask(done);
  }
  pauseLiveCast(done: Done): void {
    this.#ask(done);
  }
  resumeLiveCast(done: Done): void {
    this.#ask(done);
  }
  stopLiveCast(_endsRoom: boolean, done: Done): void {
    this.#ask(done);
  }
  queryLive(_request: object, done: Done<never>): void {
    this.#ask(done);
  }
  queryCDNLive(done: Done<never>): void {
    this.#ask(done);
  }
  getLiveUserList(_request: object, done: Done<never>): void {
    this.#ask(done);
  }
  businessStatesChanged(_states: BusinessStates, done: Done): void {
    this.#ask(done);
  }
  updateCdnLive(_request: object, done: Done): void {
    this.#ask(done);
  }
  startCdnLiveCast(_request: object, done: Done): void {
    this.#ask(done);
  }
  stopCdnLiveCast(_request: object, done: Done): void {
    this.#ask(done);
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

  enableLocalAudioStream(enable: Flag, done: Done): void {
    this.#answer(done, () => this.#turn(this.#microphone, enable));
  }

  enableLocalVideoStream(enable: Flag, done: Done): void {
    this.#answer(done, () => this.#turn(this.#camera, enable));
  }

  enableAudioVolumeIndication(): number {
    return FAILURE;
  }

  bindLocalRenderView(place: HTMLElement): BindResult {
    this.#views.show(this.#camera, place, { isMirrored: true });
    return { bindResult: SUCCESS, modeResult: SUCCESS };
  }

  bindRemoteRenderView(): BindResult {
    return { bindResult: FAILURE, modeResult: FAILURE };
  }

  async startPreview(place: HTMLElement): Promise<number> {
    if (this.#isReleased) return PREVIEW.STOPPED;
    return this.#previewed.start(place);
  }

  stopPreview(): number {
    this.#preview?.stop();
    return SUCCESS;
  }

  setBeautyEffectOption(enable: boolean, options: BeautyOptions): number {
    this.#previewed.setBeauty(enable, options);
    return SUCCESS;
  }

  readonly onJoinLiveRoomNotify = this.#on('onJoinLiveRoomNotify');
  readonly onExitLiveRoomNotify = this.#on('onExitLiveRoomNotify');
  readonly onJoinLiveNotify = this.#on('onJoinLiveNotify');
  readonly onExitLiveNotify = this.#on('onExitLiveNotify');
  readonly onKickOffNotify = this.#on('onKickOffNotify');
  readonly onPauseLiveNotify = this.#on('onPauseLiveNotify');
  readonly onEndLiveNotify = this.#on('onEndLiveNotify');
  readonly onBusinessStatesChangedNotify = this.#on('onBusinessStatesChangedNotify');
  readonly onStartCdnLiveNotify = this.#on('onStartCdnLiveNotify');
  readonly onStopCdnLiveNotify = this.#on('onStopCdnLiveNotify');
  readonly onReportParticipantStatusNotify = this.#on('onReportParticipantStatusNotify');
  readonly onRtcEventPrepared = this.#on('onRtcEventPrepared');
  readonly onNetworkQuality = this.#on('onNetworkQuality');
  readonly onGroupAudioVolumeIndication = this.#on('onGroupAudioVolumeIndication');
  readonly onRtcError = this.#on('onRtcError');
  readonly onRemoteVideoChange = this.#on('onRemoteVideoChange');
  readonly onRemoteAudioChange = this.#on('onRemoteAudioChange');
  readonly onScreenChangeNotify = this.#on('onScreenChangeNotify');
  readonly onWebsocketReconnecting = this.#on('onWebsocketReconnecting');
  readonly onWebsocketReconnected = this.#on('onWebsocketReconnected');
  readonly onWebsocketReconnectFailed = this.#on('onWebsocketReconnectFailed');

  get #previewed(): Preview {
    return (this.#preview ??= new Preview(this.#camera, this.#views));
  }

  #on<Name extends keyof LiveCastEvents>(name: Name) {
    return (handler: (...args: LiveCastEvents[Name]) => void) => this.#events.on(name, handler);
  }

  #tell<Name extends keyof LiveCastEvents>(name: Name, ...args: LiveCastEvents[Name]): void {
    if (!this.#isReleased) this.#events.emit(name, ...args);
  }

  #ask(done: Done<never>): void {
    this.#answer(done, async () => UNREACHED);
  }

  /** What the page does with an answer is its own affair. */
  async #answer<Result>(done: Done<Result>, work: () => Promise<LiveCastResult<Result>>): Promise<void> {
    await Promise.resolve();
    const result = await work();
    try {
      done(result);
    } catch (error) {
      this.#parts.log.error('A callback has failed:', error);
    }
  }

  async #turn(device: Capture | undefined, enable: Flag): Promise<LiveCastResult<never>> {
    if (!enable) device?.turnOff();
    else if (!device || (await device.turnOn())) return { code: LIVE_DEVICE_FAILED, msg: 'The device gives nothing' };
    return DONE;
  }
}
