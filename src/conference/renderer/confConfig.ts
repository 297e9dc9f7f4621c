import { reactive } from 'vue';
import { ConferenceConstants } from '../common/constants';
import { Conference, type ConfProfile, type ConfResponse } from '@/platform/media/renderer/conference';
import { responseHandler } from './responses';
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

/** Asks for the server's profile, which shows in what is returned here. `asked` hears of every outcome. */
export function makeConfConfig(asked?: () => void): ConfConfig {
  const confConfig = reactive<ConfConfig>({ localProfile: defaultProfile, serverProfile: {} });
  getConfConfig((response) => {
    if (response.result) confConfig.serverProfile = response.result;
    asked?.();
  });
  return confConfig;
}

/** Also makes the meeting client module ready for the signed-in person. */
function getConfConfig(callback: (response: ConfResponse<ConfProfile>) => void): void {
  initConfSdk(getConfUserInfo());
  const versions = { confModuleVer: defaultProfile.confModuleVer, orvaneVer: ConferenceConstants.EVENT_ORVANE_VER };
  Conference.getConferenceConfig({ userId: getUserId(), ...versions }, (response) => {
    callback(responseHandler('getConfConfig', response));
  });
}
