import { reactive } from 'vue';
import type { ConfProfile } from '@/platform/media/renderer/conference';
import type { VideoProfile } from '@/platform/media/renderer/types';
import { ConferenceConstants } from '../common/constants';
import { ask } from './ask';
import { getConfUserInfo, getUserId, initConfSdk } from './util';

const beautyOptions = { contrastLevel: 1, lightening: 0.1, redness: 0.1, smoothness: 0.5 };
const video = { beautyOptions, bitrate: 500, enableDualStreamMode: false, encrypt: false };

/** Holds where the meeting server says nothing else. */
const defaultProfile: ConfProfile = {
  aheadJoinTime: 30,
  confModuleForceUpgrade: false,
  confModuleUpgrade: false,
  orvaneForceUpgrade: false,
  orvaneUpgrade: false,
  message: 'SUCCESS',
  serverConfModuleVer: '1.0.0.0',
  serverOrvaneVer: '1.0.0.0',
  confModuleVer: '1.0.3.309',
  extension: {
    conferenceVideo: { ...video, frameRate: 15, width: 360, height: 640 },
    conferenceAudio: { profile: 4, scenario: 1 },
    conferenceShare: { ...video, frameRate: 5, width: 1920, height: 1080 },
    pageMaxSize: 100,
  },
};

/** The profiles by which meetings work: the client's own, and the server's, empty until it arrives. */
export interface ConfConfig {
  localProfile: ConfProfile;
  serverProfile: Partial<ConfProfile>;
}

/** How the meeting server wants meetings to be; nothing when it can't be asked. */
export async function askProfile(): Promise<ConfProfile | undefined> {
  const versions = { confModuleVer: defaultProfile.confModuleVer, orvaneVer: ConferenceConstants.EVENT_ORVANE_VER };
  return (await ask('getConferenceConfig', { userId: getUserId(), ...versions })).result;
}

/** How large a shared screen may be, and how often its picture comes. */
export const shareProfileOf = (confConfig?: ConfConfig): VideoProfile =>
  (confConfig?.serverProfile.extension ?? defaultProfile.extension).conferenceShare;

/**
 * Makes the meeting client module ready for the signed-in person and asks for the server's profile, which shows in what is
 * returned here as soon as it arrives.
 */
export function makeConfConfig(): ConfConfig {
  const confConfig = reactive<ConfConfig>({ localProfile: defaultProfile, serverProfile: {} });
  initConfSdk(getConfUserInfo());
  void askProfile().then((profile) => (confConfig.serverProfile = profile ?? confConfig.serverProfile));
  return confConfig;
}
