import type { ConfProfile } from '@/platform/media/common/meetings';
import type { ServiceContext } from '../context';
import { backgroundList } from '../web/backgrounds';

const beautyOptions = { contrastLevel: 1, lightening: 0.1, redness: 0.1, smoothness: 0.5 };
const video = { beautyOptions, bitrate: 500, enableDualStreamMode: false, encrypt: true };

/** Everybody may put something behind themselves, on every computer. */
const backGround = { cpuLimit: ['all'], userIdLimit: [''] };

export function profile(context: ServiceContext): ConfProfile {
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
      conferenceVideo: { ...video, frameRate: 15, width: 640, height: 360, backGround: { ...backGround, ...backgroundList(context) } },
      conferenceAudio: { profile: 4, scenario: 1 },
      conferenceShare: { ...video, bitrate: 1500, frameRate: 5, width: 1920, height: 1080 },
      pageMaxSize: 100,
    },
  };
}
