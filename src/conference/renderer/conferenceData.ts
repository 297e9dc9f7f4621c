import type { UserInfo } from '@/framework/common/account';
import type { ConferenceInfo, Flag } from '@/platform/media/renderer/conference';
import type { ConfConfig } from './confConfig';

/** With this the meeting's window is opened, as JSON. */
export interface ConferenceData {
  localMicStatus: Flag;
  localCameraStatus: Flag;
  /** The meeting to join. */
  confDetail: ConferenceInfo;
  userInfo: Partial<UserInfo>;
  confConfig: ConfConfig;
}
