/*
 * Turns the figures measured on each connection into the list of speakers and the statistics
 * events. Both functions keep no state and work from the same map, whose keys are matched with the
 * `mediaUid` of the records. What isn't measured is reported as zeros, so handlers get complete
 * numbers.
 */
import type { UserMediaInfo } from '../../common/meetings';
import type { LinkFigures, StreamFigures } from '../figures';
import { volumeOf } from '../volume';
import type { Happening } from './people';
import type { Speaker } from './types';

/** `type` of a report. */
const CAMERA = 0;
const SCREEN = 1;
const NOTHING: StreamFigures = { bitrate: 0, sampleRate: 0, level: 0, width: 0, height: 0, frameRate: 0, loss: 0, delay: 0 };

/** Figures of the connections to others, by their `mediaUid`. */
type Figures = ReadonlyMap<string, LinkFigures>;

/** Of those who are heard, the loudest first. The own voice is as loud as it is sent; `ownLevel` while nobody is there to hear it. */
export function speakersOf(figures: Figures, users: readonly UserMediaInfo[], own: string, ownLevel = 0): Speaker[] {
  // The first connection stands for all in measuring the own voice. An empty map leaves this
  // undefined.
  const [anyone] = figures.values();
  return users
    .map(({ userId, deviceId, nickname, mediaUid }) => {
      const sound = mediaUid === own ? anyone?.sent.sound : figures.get(mediaUid)?.received.sound;
      // `ownLevel` steps in only when there are no sound figures at all; a measured level of 0
      // stays 0. Others without figures count as silent and are filtered out below.
      const level = sound?.level ?? (mediaUid === own ? ownLevel : 0);
      return { userId, deviceId, nickname, volume: volumeOf(level) };
    })
    .filter(({ volume }) => volume > 0)
    .toSorted((a, b) => b.volume - a.volume);
}

/**
 * The default applies when no picture was found, so an event with zeros is sent then.
 */
const sentPicture = (type: 0 | 1, { bitrate, width, height, frameRate } = NOTHING): Happening => {
  const states = { sentBitrate: bitrate, encodedFrameWidth: width, encodedFrameHeight: height, sentFrameRate: frameRate };
  return ['onLocalVideoStats', { states, type }];
};

const receivedPicture = (type: 0 | 1, uid: number, picture = NOTHING): Happening => {
  const { bitrate, width, height, frameRate, loss, delay } = picture;
  const states = { uid, receivedBitrate: bitrate, width, height, decoderOutputFrameRate: frameRate, packetLossRate: loss, delay };
  return ['onRemoteVideoStats', { states, type }];
};

/** Of shared screens only while there are any. */
export function statsOf(figures: Figures, users: readonly UserMediaInfo[], own: string): Happening[] {
  // Looked up in the records, not the figures: a shared screen without figures yet is still
  // reported, with zeros.
  const isSharing = (uid: string) => users.some(({ mediaUid, shareState }) => mediaUid === uid && shareState === 1);
  const sent = [...figures.values()].map((each) => each.sent);
  const sound = sent[0]?.sound ?? NOTHING;
  // Connections that don't send this picture drop out. Camera heights of 720, 180 and 360 become
  // 720, 360, 180: the last is reported as the small picture, then the first as the large one.
  // With a single connection both reports show the same picture.
  const largestFirst = (place: 'camera' | 'screen') => sent.flatMap((each) => each[place] ?? []).toSorted((a, b) => b.height - a.height);
  const pictures = largestFirst('camera');
  return [
    ['onLocalAudioStats', { states: { sentSampleRate: sound.sampleRate, sentBitrate: sound.bitrate } }],
    sentPicture(CAMERA, pictures.at(-1)),
    sentPicture(CAMERA, pictures[0]),
    ...(isSharing(own) ? [sentPicture(SCREEN, largestFirst('screen')[0])] : []),
    ...[...figures].flatMap(([mediaUid, { received }]): Happening[] => {
      // The map is keyed by strings, while the events carry the uid as a number; `isSharing` still
      // needs the string.
      const uid = Number(mediaUid);
      const { bitrate, sampleRate, loss, delay } = received.sound ?? NOTHING;
      const states = { uid, receivedSampleRate: sampleRate, receivedBitrate: bitrate, audioLossRate: loss, networkTransportDelay: delay };
      return [
        ['onRemoteAudioStats', { states }],
        receivedPicture(CAMERA, uid, received.camera),
        ...(isSharing(mediaUid) ? [receivedPicture(SCREEN, uid, received.screen)] : []),
      ];
    }),
  ];
}
