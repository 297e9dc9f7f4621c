import type { ConfProfile } from '@/platform/media/common/meetings';

const beautyOptions = { contrastLevel: 1, lightening: 0.1, redness: 0.1, smoothness: 0.5 };
const video = { beautyOptions, bitrate: 500, enableDualStreamMode: false, encrypt: true };

export function profile(): ConfProfile {
  return {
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
      conferenceVideo: { ...video, frameRate: 15, width: 640, height: 360 },
      conferenceAudio: { profile: 4, scenario: 1 },
      conferenceShare: { ...video, bitrate: 1500, frameRate: 5, width: 1920, height: 1080 },
      pageMaxSize: 100,
    },
  };
}
