import { sysConfig } from '@/common/sysConfig';
import { LIVE_STREAM, type CdnLiveConverter } from '@/platform/media/renderer/liveCast';
import { StreamContent } from '../../../common/classroomEnums';

/** Students know a tutor who is alone by this width; any other one is a row of people. */
const ALONE = { width: 300, height: 169 };
const IN_A_ROW = { width: 132, height: 74 };

/** What the audience sees and hears: the tutor, and then the students on the stage, by their media uids. */
export function cameraLayout(tutor: number | null, students: readonly number[]): CdnLiveConverter {
  const size = students.length ? IN_A_ROW : ALONE;
  return {
    streamId: LIVE_STREAM.CAMERA,
    stopStream: false,
    transcodeOptions: {
      audioOptions: { codecProfile: 'HE-AAC', sampleRate: 48_000, bitrate: 128 },
      videoOptions: {
        canvas: { width: size.width * (students.length + 1), height: size.height, color: 0 },
        codecProfile: 'high',
        frameRate: 30,
        bitrate: 800,
        seiExtraInfo: 'xxxyyyzzz',
        layout: [tutor ?? ('' as const), ...students].map((rtcStreamUid, place) => ({
          rtcStreamUid,
          region: { xPos: size.width * place, yPos: 0, ...size, zIndex: 0 },
          placeholderImageUrl: `${sysConfig.mainSite}/static/img/muteVideo_132.png`,
          content: StreamContent.CAMERA,
        })),
      },
    },
  };
}
