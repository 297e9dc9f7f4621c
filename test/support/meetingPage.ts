/*
 * Wires the meeting client module into a browser page and gives a test plain functions to work it.
 * connect has to come first, as it ties the module to the line and the server and registers the
 * listeners; join then enters a meeting, and the other functions act within it. What the module
 * tells by itself lands in two exported variables, while others reads the user list afresh at each
 * call.
 */
import { Conference, connectConference } from '@/platform/media/renderer/conference';
import type { ConfJoinParams, ConfResponse, ConfSdkInitInfo } from '@/platform/media/renderer/conference';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { colourIn } from './senses';

export { tones } from './senses';

/** The names of what the meeting has told. */
export const events: string[] = [];
/** The names of those who spoke last. */
export let speakers: string[] = [];

/** Gives a client's page the meeting client module as its meeting window has it. */
export function connect(line: PageRuntime, server: string, userId: string, accessToken: string): void {
  connectConference({ line, server, report: () => undefined, openLog: () => console });
  // The user id doubles as the device id, so two users never share one.
  const userInfo = { userId, accessToken, deviceId: userId, terminalType: 1 } as ConfSdkInitInfo['userInfo'];
  Conference.initSdk({ userInfo, envInfo: { env: 0, appId: '', serviceId: '', appVer: '1.0.9.300' } });
  for (const name of ['onUserOffLine', 'onLeaveConf', 'onWsReconnected'] as const) Conference[name](() => void events.push(name));
  // Replaces the whole list each time instead of adding to it. Importers see the new array,
  // because an exported variable is a live binding.
  Conference.onAudioVolumeIndication((told) => void (speakers = told.speakers.map(({ nickname }) => nickname)));
}

export function join(conferenceId: string, code: string): Promise<ConfResponse> {
  const params: ConfJoinParams = { enableMic: 1, enableCamera: 1, code, conferenceInfo: { conferenceId }, cameraId: null };
  return new Promise((resolve) => {
    // Registered before the join is sent, so that the answer can't be missed. Volume reports are
    // switched on only once that answer is there.
    Conference.onJoinConf((response) => {
      Conference.enableAudioVolumeIndication(500, 0, true, 9);
      resolve(response);
    });
    Conference.join(params);
  });
}

export const turnCamera = (on: boolean) =>
  new Promise<ConfResponse>((resolve) => Conference.muteCamera({ targetUserId: 'self', enableCamera: on }, resolve));

export const leave = (endsForAll: boolean) =>
  new Promise<ConfResponse>((resolve) => Conference.leaveConference(endsForAll, resolve));

/** As the host; `allowed`: everybody may unmute. */
export const muteAll = (allowed: boolean) =>
  new Promise<ConfResponse>((resolve) => Conference.mute({ targetUserId: 'all', enableMic: 0, allowed: allowed ? 1 : 0 }, resolve));

const places = new Map<string, HTMLElement>();

/** Names, microphones and the pictures' colours of the others. */
export function others() {
  const own = Conference.getLocalUser()?.mediaUid;
  return Conference.getUserList()
    .filter(({ mediaUid }) => mediaUid !== own)
    .map(({ mediaUid: uid, nickname, camera }) => {
      // Each media id gets one element and is rendered once; later calls only read the colour from
      // it. Until a video element is in place, colourIn gets null.
      if (!places.has(uid)) {
        const renderView = document.body.appendChild(document.createElement('div'));
        // Browsers only play what can be seen.
        Object.assign(renderView.style, { position: 'fixed', inset: '0 auto auto 0', width: '320px', height: '180px', zIndex: '9999' });
        places.set(uid, renderView);
        Conference.renderVideo({ uid, renderView });
      }
      return { nickname, camera, colour: colourIn(places.get(uid)!.querySelector('video')) };
    });
}
