import type { PageLine } from '@/platform/socket/renderer/connection';
import type { ConferenceInfo, MeetingRequests, UserMediaInfo } from '../../common/meetings';
import type { Tool } from '../drawing/board';
import { effectCalls, type EffectCalls } from '../effects/calls';
import type { Camera, ComputerSound, ContentMode, Devices, MediaLogger, SharedScreen, Source, Views } from '../types';
import type { Voice } from '../voice';
import { hostCalls, switchMedium } from './hosting';
import { DONE, Meeting, UNREACHED, type Answered, type Studio } from './meeting';
import type { Happening } from './people';
import { ask, read, type HttpPoster } from './requests';
import { displaysOf, windowsOf } from './sharing';
import type { BackgroundImages, Callback, Conference, ConferenceEvents, ConfSdkInitInfo, Previewer, VideoDevice } from './types';

/** Everything around the object. */
export interface ConferenceParts extends Omit<Studio, 'camera' | 'screen' | 'openVoice'> {
  line: PageLine;
  /** Of the page's window. */
  windowId: number;
  /** The meeting server's address: `http` or `https`, without a slash at its end. */
  server: string;
  http: HttpPoster;
  openDevices(): Devices;
  openCamera(): Camera;
  openScreen(): SharedScreen;
  openComputerSound(): ComputerSound;
  openVoice(microphone: Source, sound: Source): Voice;
  openViews(): Views;
  report(eventId: string, label: string, body: Record<string, unknown>): void;
  log: MediaLogger;
}

const SUCCESS = 0;
const FAILURE = -1;

const OWN = 'local';

/** Events that come all the time. */
const REPORTS = /(Stats|Indication)$/;

const modeOf = (renderMode = 0): ContentMode => (renderMode === 0 ? 'cover' : 'contain');

type Handlers = { [Name in keyof ConferenceEvents]?: (...args: ConferenceEvents[Name]) => void };

/** What is known of the meetings that were created and joined in this window. */
export interface ConferenceMemory {
  created?: ConferenceInfo;
  readonly joined: ConferenceInfo | undefined;
}

export function createConference(parts: ConferenceParts): { conference: Conference; memory: ConferenceMemory } {
  const { log } = parts;
  const handlers: Handlers = {};
  let info: ConfSdkInitInfo | undefined;
  let meeting: Meeting | undefined;
  /** There from `initSdk` on: most windows have no meeting. */
  let gear:
    | { camera: Camera; screen: SharedScreen; sound: ComputerSound; devices: Devices; views: Views; effects: EffectCalls }
    | undefined;
  /** What is shown, by stream: somebody who has left has no picture any more. */
  const shown = new Map<string, Source>();
  const modes = new Map<string, number>();
  const memory: ConferenceMemory = {
    get joined() {
      return meeting?.info;
    },
  };

  /** What the page does with an answer or event is its own affair. */
  const attempt = (call: () => void) => {
    try {
      call();
    } catch (error) {
      log.error('A handler has failed:', error);
    }
  };
  const tell = (happenings: Happening[]) => {
    for (const [name, ...args] of happenings) {
      if (!REPORTS.test(name)) log.info(name);
      const handler = handlers[name] as ((...args: unknown[]) => void) | undefined;
      attempt(() => handler?.(...args));
      if (name !== 'onUserLeave' && name !== 'onUserKickOut') continue;
      for (const { mediaUid, shareMediaUid } of args[0] as UserMediaInfo[]) for (const uid of [mediaUid, shareMediaUid]) hide(uid);
    }
  };
  /** The own camera goes by three names. */
  const streamOf = (uid: string | number) => ([meeting?.self?.mediaUid, '0'].includes(String(uid)) ? OWN : String(uid));
  const sourceOf = (stream: string) => {
    if (stream === OWN) return gear?.camera;
    return stream === meeting?.self?.shareMediaUid ? gear?.screen : meeting?.picture(stream);
  };
  const hide = (uid: string | number, place?: HTMLElement) => {
    const stream = streamOf(uid);
    meeting?.annotation.leave(stream, place);
    const source = shown.get(stream);
    if (source) gear?.views.remove(source, place);
    if (!place) shown.delete(stream);
  };
  const answer = async (answered: Answered | Promise<Answered>, callback: Callback) => {
    const [response, happenings = []] = await answered;
    attempt(() => callback(response));
    tell(happenings);
  };
  /** Without a meeting there is nobody to ask. */
  const inMeeting = (call: (meeting: Meeting) => Promise<Answered>, callback: Callback) =>
    void answer(meeting ? call(meeting) : [UNREACHED], callback);

  const on =
    <Name extends keyof ConferenceEvents>(name: Name) =>
    (handler: (...args: ConferenceEvents[Name]) => void) =>
      void ((handlers as Record<string, unknown>)[name] = handler);

  const access = () => ({ http: parts.http, server: parts.server, accessToken: info?.userInfo.accessToken ?? '' });
  const request =
    <Name extends keyof MeetingRequests>(name: Name) =>
    async (content: MeetingRequests[Name][0], callback: Callback<MeetingRequests[Name][1]>) => {
      const response = await ask(name, content, access());
      attempt(() => callback(response));
    };

  const use = (tool?: Tool) => (meeting?.annotation.use(tool) ? SUCCESS : FAILURE);

  const cameras = () => gear?.devices.cameras ?? [];
  const listCameras = (): VideoDevice[] => cameras().map(({ id, name }) => ({ deviceid: id, devicename: name }));

  /** A camera of its own, so that a preview disturbs no meeting. */
  let preview: Camera | undefined;
  const previewer: Previewer = {
    getVideoDevices: listCameras,
    onVideoDevicesChange: (listener) => gear?.devices.onChange(listener) ?? (() => undefined),
    setVideoDevice(deviceId) {
      if (!cameras().some(({ id }) => id === deviceId)) return FAILURE;
      preview ??= parts.openCamera();
      void preview.choose(deviceId);
      return SUCCESS;
    },
    async startPreview(place) {
      if (!gear) return FAILURE;
      preview ??= parts.openCamera();
      gear.views.remove(preview);
      gear.views.show(preview, place, { isMirrored: true });
      return (await preview.turnOn()) ? FAILURE : SUCCESS;
    },
    stopPreview() {
      if (preview) gear?.views.remove(preview);
      preview?.turnOff();
      return SUCCESS;
    },
  };

  const conference: Conference = {
    initSdk(given) {
      info = given;
      if (gear) return;
      const camera = parts.openCamera();
      gear = {
        camera,
        screen: parts.openScreen(),
        sound: parts.openComputerSound(),
        devices: parts.openDevices(),
        views: parts.openViews(),
        effects: effectCalls(camera),
      };
    },
    updateServiceToken(accessToken) {
      if (info) info = { ...info, userInfo: { ...info.userInfo, accessToken } };
      meeting?.renewToken();
    },

    getPreviewer: () => previewer,
    getVideoDevices: listCameras,

    getConferenceConfig: request('getConferenceConfig'),
    createConference: (content, callback) =>
      void request('createConference')(content, (response) => {
        memory.created = response.result?.conferenceInfo ?? memory.created;
        callback(response);
      }),
    updateConference: request('updateConference'),
    removeConference: request('removeConference'),
    queryLocalUserInfo: request('queryLocalUserInfo'),
    getConferenceList: request('getConferenceList'),
    checkRelations: request('checkRelations'),
    queryConferenceInfo: request('queryConferenceInfo'),
    queryConferenceInfoByCode: request('queryConferenceInfoByCode'),

    join(params) {
      if (!info || !gear) throw new Error('`initSdk` comes before `join`');
      void meeting?.leave(false);
      const { line, server, openMesh, openMeter, openMicrophone } = parts;
      const { camera, screen, sound } = gear;
      const openVoice = (microphone: Source) => parts.openVoice(microphone, sound);
      const studio = { camera, screen, openMesh, openMeter, openMicrophone, openVoice };
      const { conferenceId } = params.conferenceInfo;
      const joining: Meeting = new Meeting(conferenceId, {
        line,
        server,
        studio,
        self: () => info!,
        waitForEntrance: (code) =>
          ask('waitForEntrance', { conferenceId, deviceId: info!.userInfo.deviceId, code }, access()),
        tell: (happenings) => {
          if (meeting === joining) tell(happenings);
        },
      });
      meeting = joining;
      void joining.join(params);
    },
    leaveConference(endsForAll, callback) {
      void answer(meeting ? meeting.leave(endsForAll) : [DONE], callback);
      meeting = undefined;
    },

    getLocalUser: () => meeting?.self,
    getUserList: () => meeting?.users ?? [],
    getWaitingRoomUsers: () => meeting?.waitingUsers ?? [],

    mute: ({ enableMic, ...target }, callback) => inMeeting((each) => switchMedium(each, 'mic', enableMic, target), callback),
    muteCamera: ({ enableCamera, ...target }, callback) =>
      inMeeting((each) => switchMedium(each, 'camera', enableCamera, target), callback),
    async queryInConfernceInfo(callback) {
      const chairmanId = meeting?.users.find(({ role }) => role === 1)?.userId ?? '';
      const response = await Promise.resolve(meeting ? { ...DONE, result: { inConferenceInfo: { chairmanId } } } : UNREACHED);
      attempt(() => callback(response));
    },
    ...hostCalls((name, content, callback) => inMeeting((each) => each.request(name, content), callback)),
    getScreenDisplaysInfo: () => displaysOf(gear?.screen.listScreens() ?? []),
    getScreenWindowsInfo: () => windowsOf(gear?.screen.listWindows() ?? [], parts.windowId),
    startShare: (params, callback) => inMeeting((each) => each.startShare(params), callback),
    stopShare: (callback) => inMeeting((each) => each.stopShare(), callback),
    startShareAnnotation({ shareScreenId, ...request }, callback) {
      inMeeting(
        (each) => each.annotate(request, shareScreenId),
        ({ code, msg }) => {
          const annotatePermission = code ? undefined : meeting?.annotation.permission;
          callback({ code, msg, ...(annotatePermission && { result: { annotatePermission } }) });
        },
      );
    },
    endShareAnnotation: (_request, callback) => inMeeting((each) => each.request('endDrawing', {}), callback),
    clearAnnotations: (request, callback) => inMeeting((each) => each.request('clearLines', request), callback),
    drawAnnotation: (colour) => use({ kind: 'pen', colour }),
    clearAnnotation: (userId) => use({ kind: 'eraser', isForOwn: userId !== '' }),
    setMouseTransparent: () => use(),
    setNicknameTip(...tip) {
      meeting?.annotation.setTip(...tip);
      return SUCCESS;
    },
    // They stand beside the drawing, not below it.
    setWndToTop: () => SUCCESS,
    releaseAnnotationResource() {
      meeting?.annotation.end();
      return SUCCESS;
    },
    hasLoopback: async () => gear?.sound.isThere() ?? false,
    enableLoopbackRecording: async (on) => ((await gear?.sound.turn(on)) ? SUCCESS : FAILURE),

    changeNickName: (nickname, callback) => inMeeting((each) => each.request('rename', { nickname }), callback),
    inviteParticipants: (participants, callback) =>
      inMeeting((each) => each.request('invite', { userIds: participants.map(({ userId }) => userId) }), callback),

    agreeWaitingUsers(users, decision, callback) {
      const userIds = users.map(({ userId }) => userId);
      inMeeting((each) => each.request('admit', { userIds, isAdmitted: decision === '1' }), callback);
    },

    setVideoEncoderConfiguration(profile) {
      gear?.camera.setProfile(profile);
      return gear ? SUCCESS : FAILURE;
    },
    setBeautyEffectOption: async (...choice) => gear?.effects.setBeautyEffectOption(...choice) ?? FAILURE,
    setBackgroundBlur: async (...choice) => gear?.effects.setBackgroundBlur(...choice) ?? FAILURE,
    setBackgroundReplace: async (...choice) => gear?.effects.setBackgroundReplace(...choice) ?? FAILURE,
    async getBackgroundImages(address, callback) {
      const response = await read<BackgroundImages>(address, parts.http);
      attempt(() => callback(response));
    },
    enableAudioVolumeIndication(interval) {
      meeting?.tellSpeakers(interval);
      return SUCCESS;
    },
    // Pages tell each other no names.
    setNickname: () => undefined,
    biReport: (eventId, stage, { properties }) => parts.report(eventId, stage, properties),

    renderVideo({ uid, renderView, renderMode, isShare }) {
      const stream = streamOf(uid);
      const source = sourceOf(stream);
      if (!gear || !source) return FAILURE;
      const mode = modeOf(renderMode ?? modes.get(stream));
      gear.views.show(source, renderView, { mode, isMirrored: source === gear.camera });
      shown.set(stream, source);
      if (isShare) meeting?.annotation.showIn(renderView, stream);
      return SUCCESS;
    },
    setupViewContentMode(uid, mode) {
      const stream = streamOf(uid);
      const source = sourceOf(stream);
      modes.set(stream, mode);
      if (source) gear?.views.setMode(source, modeOf(mode));
      return SUCCESS;
    },
    enableRemoteVideoStream(uid, enable) {
      meeting?.want(String(uid), { isOn: enable === 1 });
      return SUCCESS;
    },
    setRemoteVideoStreamType(uid, type) {
      meeting?.want(String(uid), { isLarge: type === 0 });
      return SUCCESS;
    },
    destroyRender(uid, _isShare, renderView) {
      hide(uid, renderView);
      return SUCCESS;
    },

    onRtcInit: on('onRtcInit'),
    onJoinConf: on('onJoinConf'),
    onJoinWaitingRoom: on('onJoinWaitingRoom'),
    onAgreeJoinConf: on('onAgreeJoinConf'),
    onChairmanJoin: on('onChairmanJoin'),
    onUserJoinWaitingRoom: on('onUserJoinWaitingRoom'),
    onUserLeaveWaitingRoom: on('onUserLeaveWaitingRoom'),
    onWaitingRoomUserUpdate: on('onWaitingRoomUserUpdate'),
    onUserJoin: on('onUserJoin'),
    onUserLeave: on('onUserLeave'),
    onUserUpdate: on('onUserUpdate'),
    onUserNameChange: on('onUserNameChange'),
    onUpdateChairman: on('onUpdateChairman'),
    onReleaseChairman: on('onReleaseChairman'),
    onUserOffLine: on('onUserOffLine'),
    onUserShare: on('onUserShare'),
    onStartShareAnnotation: on('onStartShareAnnotation'),
    onAnnotationStarted: on('onAnnotationStarted'),
    onEndShareAnnotation: on('onEndShareAnnotation'),
    onTransferChairman: on('onTransferChairman'),
    onUserKickOut: on('onUserKickOut'),
    onMuteUser: on('onMuteUser'),
    onOpenUserCamera: on('onOpenUserCamera'),
    onAllMute: on('onAllMute'),
    onOpenAllCamera: on('onOpenAllCamera'),
    onChangeMediaState: on('onChangeMediaState'),
    onLockConference: on('onLockConference'),
    onAllShareEnable: on('onAllShareEnable'),
    onLockScreen: on('onLockScreen'),
    onExtendConf: on('onExtendConf'),
    onUserPutDown: on('onUserPutDown'),
    onInviteShare: on('onInviteShare'),
    onNotifyAppData: on('onNotifyAppData'),
    onVideoSizeChanged: on('onVideoSizeChanged'),
    onAudioVolumeIndication: on('onAudioVolumeIndication'),
    onLocalAudioStats: on('onLocalAudioStats'),
    onLocalVideoStats: on('onLocalVideoStats'),
    onRemoteAudioStats: on('onRemoteAudioStats'),
    onRemoteVideoStats: on('onRemoteVideoStats'),
    onDevicesFailed: on('onDevicesFailed'),
    onLeaveConf: on('onLeaveConf'),
    onStateChange: on('onStateChange'),
    onWsReconnecting: on('onWsReconnecting'),
    onWsReconnected: on('onWsReconnected'),
    onServiceTokenExpired: on('onServiceTokenExpired'),
    onNetWorkError: on('onNetWorkError'),
  };
  return { conference, memory };
}
