import { LIVE_STREAM, type CdnLiveConverter, type ShareSource } from '@/platform/media/renderer/liveCast';
import { StreamContent } from '../../../common/classroomEnums';

export interface Size {
  width: number;
  height: number;
}

const LARGEST: Size = { width: 1920, height: 1080 };
/** Pictures a second, and thousand bits. */
export const SCREEN_QUALITY = { frameRate: 30, bitrate: 5000 };

/** At which size a source is captured: a screen as it is, a window as large as the display lets it become. */
export function captureSize(shareType: 'screen' | 'windows', { width, height }: Pick<ShareSource, 'width' | 'height'>, display: Size): Size {
  if (shareType === 'screen') return { width, height };
  if (!width || !height) return display;
  const factor = width > height ? display.width / width : display.height / height;
  return { width: Math.floor(width * factor), height: Math.ceil(height * factor) };
}

/** As large as students get to see it: in the source's own shape, in even numbers. */
export function scaleWidthAndHeight({ width, height }: Size): Size {
  const factor = Math.min(1, LARGEST.width / width, LARGEST.height / height);
  const even = (size: number) => Math.max(2, 2 * Math.floor((size * factor) / 2));
  return { width: even(width), height: even(height) };
}

/** The stream that takes the shared screen to all who watch. Its sound comes with the tutor's. */
export function screenLayout(mediaUid: number, captured: Size): CdnLiveConverter {
  const size = scaleWidthAndHeight(captured);
  return {
    streamId: LIVE_STREAM.SCREEN,
    stopStream: false,
    transcodeOptions: {
      audioOptions: { codecProfile: 'HE-AAC', sampleRate: 48_000, bitrate: 128 },
      videoOptions: {
        canvas: { ...size, color: 0 },
        codecProfile: 'high',
        ...SCREEN_QUALITY,
        seiExtraInfo: '',
        layout: [
          { rtcStreamUid: mediaUid, region: { xPos: 0, yPos: 0, ...size, zIndex: 1, renderMode: 1 }, content: StreamContent.SCREEN },
        ],
      },
    },
  };
}
