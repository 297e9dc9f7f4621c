/*
 * Stands between a plain camera and those who watch it, and gives out the device's own track, a
 * changed one or none. Changes of the device and of the effects both go through `#follow`, which
 * starts `#reach` with the present effects and track; `#reach` picks the track and `#show`
 * announces it. Runs can overlap while effects are being applied, so each takes a number from
 * `#turn`, and an overtaken one answers with the result of the newest.
 */
import { Events } from '@/platform/runtime/common/events';
import { canOpenTracks } from '../trackParts';
import type { Camera, CameraEffects, Capture, CaptureFailure, MediaLogger, PlainCamera, VideoProfile } from '../types';
import { changePictures, type ChangedPictures } from './changedPictures';

/** Lays effects over a camera's pictures, as long as there are any. */
export class CameraWithEffects implements Camera {
  readonly #changes = new Events<{ change: [] }>(reportError);
  #effects: CameraEffects = {};
  /**
   * Bound to the one device track it was made from; another track needs another one.
   */
  #changed?: { original: MediaStreamTrack; pictures: ChangedPictures };
  #track: MediaStreamTrack | undefined;
  /** Whether the latest effects can be seen, as soon as that is known. */
  #following = Promise.resolve(true);
  #turn = 0;

  constructor(
    private readonly device: PlainCamera,
    private readonly log: MediaLogger,
  ) {
    // `#follow` runs up to its first `await` before it returns, so a track switched at once has
    // been announced by `#show` already. The comparison keeps that from being announced twice.
    device.onChange(() => {
      const earlier = this.#track;
      void this.#follow();
      // It may be the profile that has changed.
      if (this.#track === earlier) this.#changes.emit('change');
    });
  }

  get isOn(): boolean {
    return this.device.isOn;
  }

  get track(): MediaStreamTrack | undefined {
    return this.#track;
  }

  get profile(): VideoProfile {
    return this.device.profile;
  }

  onChange(listener: () => void): () => void {
    return this.#changes.on('change', listener);
  }

  /**
   * A device that is on is not enough: if the effects fail and no track is left to show, the
   * camera goes off again. If they fail but a track is seen, it counts as on.
   */
  async turnOn(): Promise<CaptureFailure | undefined> {
    const failure = await this.device.turnOn();
    if (failure || (await this.#following) || this.#track) return failure;
    this.turnOff();
    return 'failed';
  }

  turnOff(): void {
    this.device.turnOff();
  }

  choose: Capture['choose'] = (deviceId) => this.device.choose(deviceId);

  setProfile(profile: VideoProfile): void {
    this.device.setProfile(profile);
  }

  get effects(): CameraEffects {
    return this.#effects;
  }

  async setEffects(change: CameraEffects): Promise<boolean> {
    if (!canOpenTracks) return false;
    const earlier = this.#effects;
    const effects = (this.#effects = { ...earlier, ...change });
    if (await this.#follow()) return true;
    // A later call has put its own effects in place meanwhile. Going back to `earlier` would undo
    // them.
    if (this.#effects !== effects) return false;
    this.#effects = earlier;
    if (!(await this.#follow()) && !this.#track) this.turnOff();
    return false;
  }

  close(): void {
    this.device.close();
  }

  #follow(): Promise<boolean> {
    return (this.#following = this.#reach(this.#effects, this.device.track));
  }

  async #reach(effects: CameraEffects, original: MediaStreamTrack | undefined): Promise<boolean> {
    const turn = ++this.#turn;
    const isPlain = !effects.beauty && !effects.background;
    if (isPlain || this.#changed?.original !== original) this.#end();
    if (isPlain || !original) {
      this.#show(original);
      return true;
    }
    // Whoever is seen as they are is seen so until the effects are there.
    if (this.#track !== original && this.#track !== this.#changed?.pictures.track) this.#show(undefined);
    // Reads `#effects` when it is called, not those of the run that made it, since the pictures
    // outlive that run. With a background the camera goes off, so that the room behind is not
    // shown.
    const broken = () => {
      this.#end();
      if (this.#effects.background) this.turnOff();
      else this.#show(original);
    };
    // New effects on the same track reuse the open pictures, so the track given out need not
    // change.
    const changed = (this.#changed ??= { original, pictures: changePictures(original, { broken, log: this.log }) });
    const isDone = await changed.pictures.apply(effects);
    // By now `#following` is the promise of a newer run, never this one's own, which would wait
    // for itself.
    if (turn !== this.#turn) return this.#following;
    if (isDone) {
      this.#show(changed.pictures.track);
    } else {
      this.#end();
      if (this.#track !== original) this.#show(effects.background ? undefined : original);
    }
    return isDone;
  }

  #end(): void {
    this.#changed?.pictures.close();
    this.#changed = undefined;
  }

  #show(track: MediaStreamTrack | undefined): void {
    if (track === this.#track) return;
    this.#track = track;
    this.#changes.emit('change');
  }
}
