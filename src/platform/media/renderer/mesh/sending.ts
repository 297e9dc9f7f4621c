import type { MediaLogger, Quality, Source } from '../types';

/** A small picture's shorter side, its pictures a second and bits a second. */
const LOW = { side: 180, maxFramerate: 15, maxBitrate: 150_000 };

/** One source on its way to one peer. */
export class Sending {
  readonly #end: () => void;
  #quality: Quality = 'low';
  #work = Promise.resolve();

  constructor(
    private readonly sender: RTCRtpSender,
    private readonly source: Source,
    private readonly log: MediaLogger,
  ) {
    this.#end = source.onChange(() => this.#follow());
    this.#follow();
  }

  set quality(quality: Quality) {
    if (quality === this.#quality) return;
    this.#quality = quality;
    this.#follow();
  }

  close(): void {
    this.#end();
  }

  /** One change after the other: the browser refuses parameters that are not the latest. */
  #follow(): void {
    const { track = null } = this.source;
    this.#work = this.#work
      .then(async () => {
        if (this.sender.track !== track) await this.sender.replaceTrack(track);
        if (track?.kind !== 'video') return;
        const parameters = this.sender.getParameters();
        // Otherwise a picture that is to grow stays small for ten seconds, until the browser trusts the network.
        parameters.degradationPreference = 'maintain-resolution';
        Object.assign(parameters.encodings[0]!, this.#limits(track));
        await this.sender.setParameters(parameters);
      })
      .catch((error) => this.log.error('A stream can not be changed:', error));
  }

  #limits(track: MediaStreamTrack): RTCRtpEncodingParameters {
    if (this.#quality === 'none') return { active: false };
    const { profile } = this.source;
    if (this.#quality === 'high') {
      const maxBitrate = profile && profile.bitrate * 1000;
      return { active: true, scaleResolutionDownBy: 1, maxFramerate: profile?.frameRate, maxBitrate };
    }
    const { side, ...limits } = LOW;
    // A track of our own making knows its size from its first picture on.
    const { width = side, height = side } = { ...profile, ...track.getSettings() };
    return { active: true, scaleResolutionDownBy: Math.max(1, Math.min(width, height) / side), ...limits };
  }
}
