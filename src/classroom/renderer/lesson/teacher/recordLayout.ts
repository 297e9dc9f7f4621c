import { LIVE_STREAM, WHOLE, type CdnLiveConverter } from '@/platform/media/renderer/liveCast';
import { StreamContent } from '../../../common/classroomEnums';

/** A recording has one size from its beginning to its end. */
const SIZE = { width: 1920, height: 1080 };
const STUDENT = { width: 132, height: 74 };
const IN_A_ROW = Math.floor(SIZE.width / STUDENT.width);

/** Media uids of what is on air. */
export interface Recorded {
  screen?: number | null;
  camera?: number | null;
  students: readonly number[];
}

/** The stream that becomes the lesson's video: the shared screen, or the tutor with the students on the stage above. */
export function recordLayout({ screen, camera, students }: Recorded): CdnLiveConverter {
  const whole = { xPos: 0, yPos: 0, ...SIZE };
  return {
    streamId: LIVE_STREAM.RECORD,
    stopStream: false,
    transcodeOptions: {
      audioOptions: { codecProfile: 'HE-AAC', sampleRate: 48_000, bitrate: 48 },
      videoOptions: {
        canvas: { ...SIZE, color: 0 },
        codecProfile: 'high',
        frameRate: 25,
        bitrate: 1500,
        seiExtraInfo: 'xxxyyyzzz',
        layout: [
          ...(screen ? [{ rtcStreamUid: screen, region: { ...whole, zIndex: 100, renderMode: WHOLE }, content: StreamContent.SCREEN }] : []),
          ...(camera ? [{ rtcStreamUid: camera, region: { ...whole, zIndex: 98 }, content: StreamContent.CAMERA }] : []),
          ...students.map((rtcStreamUid, place) => ({
            rtcStreamUid,
            region: {
              xPos: (place % IN_A_ROW) * STUDENT.width,
              yPos: Math.floor(place / IN_A_ROW) * STUDENT.height,
              ...STUDENT,
              zIndex: 99,
            },
            content: StreamContent.CAMERA,
          })),
        ],
      },
    },
  };
}
