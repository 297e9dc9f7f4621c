import type { UserMediaInfo } from '../../common/meetings';
import type { LinkFigures, StreamFigures } from '../figures';
import { volumeOf } from '../volume';
import type { Happening } from './people';
import type { Speaker } from './types';

/** `type` of the camera's reports. */
const CAMERA = 0;
const NOTHING: StreamFigures = { bitrate: 0, sampleRate: 0, level: 0, width: 0, height: 0, frameRate: 0, loss: 0, delay: 0 };

/** Figures of the connections to others, by their `mediaUid`. */
type Figures = ReadonlyMap<string, LinkFigures>;

/** The loudest first. The own voice is as loud as it is sent; `ownLevel` while nobody is there to hear it. */
export function speakersOf(figures: Figures, users: readonly UserMediaInfo[], own: string, ownLevel = 0): Speaker[] {
  const [anyone] = figures.values();
  return users
    .filter(({ mic }) => mic)
    .map(({ userId, deviceId, nickname, mediaUid }) => {
      const sound = mediaUid === own ? anyone?.sent.sound : figures.get(mediaUid)?.received.sound;
      const level = sound?.level ?? (mediaUid === own ? ownLevel : 0);
      return { userId, deviceId, nickname, volume: volumeOf(level) };
    })
    .filter(({ volume }) => volume > 0)
    .toSorted((a, b) => b.volume - a.volume);
}

export function statsOf(figures: Figures): Happening[] {
  const sent = [...figures.values()].map((each) => each.sent);
  const sound = sent[0]?.sound ?? NOTHING;
  const pictures = sent.flatMap(({ camera }) => camera ?? []).toSorted((a, b) => b.height - a.height);
  const own = [pictures.at(-1) ?? NOTHING, pictures[0] ?? NOTHING];
  return [
    ['onLocalAudioStats', { states: { sentSampleRate: sound.sampleRate, sentBitrate: sound.bitrate } }],
    ...own.map(({ bitrate, width, height, frameRate }): Happening => {
      const states = { sentBitrate: bitrate, encodedFrameWidth: width, encodedFrameHeight: height, sentFrameRate: frameRate };
      return ['onLocalVideoStats', { states, type: CAMERA }];
    }),
    ...[...figures].flatMap(([mediaUid, { received }]): Happening[] => {
      const uid = Number(mediaUid);
      const { bitrate, sampleRate, loss, delay } = received.sound ?? NOTHING;
      const picture = received.camera ?? NOTHING;
      return [
        [
          'onRemoteAudioStats',
          {
            states: {
              uid,
              receivedSampleRate: sampleRate,
              receivedBitrate: bitrate,
              audioLossRate: loss,
              networkTransportDelay: delay,
            },
          },
        ],
        [
          'onRemoteVideoStats',
          {
            states: {
              uid,
              receivedBitrate: picture.bitrate,
              width: picture.width,
              height: picture.height,
              decoderOutputFrameRate: picture.frameRate,
              packetLossRate: picture.loss,
              delay: picture.delay,
            },
            type: CAMERA,
          },
        ],
      ];
    }),
  ];
}
