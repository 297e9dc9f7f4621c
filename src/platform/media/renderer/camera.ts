import { DeviceCapture } from './capture';
import { CameraWithEffects } from './effects';
import type { Camera, MediaLogger, PlainCamera, VideoProfile } from './types';

class DeviceCamera extends DeviceCapture implements PlainCamera {
  profile: VideoProfile = { width: 640, height: 360, frameRate: 15, bitrate: 500 };

  setProfile(profile: VideoProfile): void {
    this.profile = profile;
    if (!this.track) {
      void this.renew();
      return;
    }
    this.track
      .applyConstraints(this.constraints())
      .catch((error) => this.log.error('The camera keeps its size:', error))
      .finally(() => this.changed());
  }

  protected constraints(): MediaTrackConstraints {
    const { width, height, frameRate } = this.profile;
    return { width, height, frameRate };
  }
}

export const openCamera = (log: MediaLogger): Camera => new CameraWithEffects(new DeviceCamera(log, 'video'), log);
