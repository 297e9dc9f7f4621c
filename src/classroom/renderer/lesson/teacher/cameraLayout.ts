import { sysConfig } from '@/common/sysConfig';
import { LIVE_STREAM, type CdnLiveConverter } from '@/platform/media/renderer/liveCast';
import { StreamContent } from '../../../common/classroomEnums';

/** Students know the tutor's camera by this width. */
const CANVAS = { width: 300, height: 169 };

/** What students see and hear of the tutor. */
export function cameraLayout(mediaUid: number | null): CdnLiveConverter {
  return {
    streamId: LIVE_STREAM.CAMERA,
    stopStream: false,
    transcodeOptions: {
      audioOptions: { codecProfile: 'HE-AAC', sampleRate: 48_000, bitrate: 128 },
      videoOptions: {
        canvas: { ...CANVAS, color: 0 },
        codecProfile: 'high',
        frameRate: 30,
        bitrate: 800,
        seiExtraInfo: 'xxxyyyzzz',
        layout: [
          {
            rtcStreamUid: mediaUid ?? '',
            region: { xPos: 0, yPos: 0, ...CANVAS, zIndex: 0 },
            placeholderImageUrl: `${sysConfig.mainSite}/static/img/muteVideo_132.png`,
            content: StreamContent.CAMERA,
          },
        ],
      },
    },
  };
}
