import { CONF_CREATE_TYPE } from '../../common/meetings';

export const Constants = {
  CONF_CREATE_TYPE,
  /** Meetings of this window that `getConfInfo` knows. */
  CONF_INFO_KEYS: { JOINED_CONF_INFO: 'joined', CREATED_CONF_INFO: 'created' },
  EVENT_ID: { CONFERENCE_LOG: '661320001' },
  STAGE: { CONFERENCE_LOG_SEND_CONF_LINK: 'sendConfLink' },
  /** `mediaType` of the settings. */
  MEDIA_TYPE_VIDEO: 0,
  MEDIA_TYPE_VIDEO_STR: 'video',
  MEDIA_TYPE_AUDIO_STR: 'audio',
} as const;

export type ConfInfoKey = (typeof Constants.CONF_INFO_KEYS)[keyof typeof Constants.CONF_INFO_KEYS];
