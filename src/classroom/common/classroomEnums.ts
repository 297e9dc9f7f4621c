import { LIVE_CODE } from '@/platform/media/common/lives';

/** Codes and texts that the classroom shares with its server and the media client module. Names keep their spelling. */

/** `result` of a usage event. */
export const ReportResult = { SUCCEED: 1, FAILED: 2, CANCELED: 3 } as const;

/** How members were brought into a class. */
export const ImportAddType = { FRIENDS: 1, ACCOUNT: 2 } as const;

/** Who has started an application as a tutor: the person or the client. */
export const AccreditationSource = { ACTIOVE: 1, AUTOMATIC: 2 } as const;

/** `TE_` the tutor's steps in a sign-in, `STU_` a student's. */
export const CallRollOperation = {
  TE_OPEN: 1,
  TE_CREATE: 2,
  TE_MINIMIZE: 3,
  STU_POP: 4,
  STU_CLICK: 5,
  STU_MINIMIZE: 6,
} as const;

export { LIVE_ROLE as LiveRole } from '@/platform/media/common/lives';

/** Nothing asks for a toast in this way yet. */
export const ToastMode = { DEFAULT: 0, ON_LIVE: 1 } as const;

export const RtcProvider = { AGORA_RTC: 0, QUANDOR_RTC: 1 } as const;

/** For chosen classes, or for everybody who knows its number. */
export const CourseType = { CLASS_COURSE: 1, PUBLIC_COURSE: 2 } as const;

export const ComplainObjectType = { COURSE: 1 } as const;

/** Codes of joining the live room or reading its streams. */
export const JoinResultCode = {
  UPGRADE_NEW_VERSION: LIVE_CODE.CLIENT_TOO_OLD,
  MULTIPLE_DEVICES: LIVE_CODE.OTHER_DEVICE,
  MULTIPLE_DEVICES_ADD: LIVE_CODE.OTHER_DEVICE_YIELDS,
  TOO_MANY_DEVEICE: LIVE_CODE.TOO_MANY_DEVICES,
} as const;

/** What a region of a stream's layout shows. */
export const StreamContent = { CAMERA: 'main', SCREEN: 'desktop' } as const;

export const VideoResolution = { STANDARD: 'standard', HIGH: 'high', EXCEED: 'exceed' } as const;

/** The camera's profile for each `VideoResolution`; kbit/s and pictures a second. */
export const VideoResolutionProfile = {
  standard: { width: 640, height: 360, bitrate: 400, frameRate: 15 },
  high: { width: 1280, height: 720, bitrate: 1130, frameRate: 15 },
  exceed: { width: 1920, height: 1080, bitrate: 2080, frameRate: 15 },
} as const;

export const BackgroundType = { CLEAR: 'clear', BLUR: 'blur', REPLACE: 'replace' } as const;

/** What somebody applies for who wants to teach. */
export const TeacherType = { FOMAL: 0, TRIAL: 1, TRIAL_TO_FOMAL: 2, SUPPLEMENT: 3 } as const;

/** The media client module's own log in the logs folder; bytes. */
export const MediaLogConfig = {
  FILE_NAME: 'livecast',
  MAX_SINGLE_FILE_SIZE: 2_097_152,
  BACKUPS_NUMBERS: 4,
  LOG_LEVEL: 'info',
} as const;

/** What the dialog for a lesson was opened for. */
export const SectionEditMode = {
  CREATE_FOR_SERIES: 0,
  UPDATE_FOR_SERIES: 1,
  CREATE_FOR_DRAFT: 2,
  UPDATE_FOR_DRAFT: 3,
} as const;

export const ComplainErrorCode = {
  NOT_ATTENDED: 1076106496,
  NOT_STARTED: 1076106497,
  PICTURE_LIMIT: 1076106498,
  UPLOAD_FAILED: 1076106499,
  ALREADY_REPORTED: 1076106500,
  ONCE_LIMIT: 1076106501,
  ALREADY_SUSPENDED: 1076106502,
  CONTACT_FORMAT: 1076106512,
  NOT_EXIST: 1076105224,
} as const;

/** The live room's line to the service. */
export const WebsocketState = {
  RECONNECTING: 'reconnecting',
  RECONNECTED: 'reconnected',
  DISCONNECTED: 'disconnected',
} as const;

/** The strip of people on the stage, in pixels. */
export const LivePortLayout = {
  LIVE_PORT_ON_PERSON_WIDTH: 172,
  DISCUSS_AREA_WIDTH: 320,
  TOP_LIVE_PORT_AREA_PADDING: 36,
} as const;

/** How a single shared window is kept in front. Nothing keeps one there yet. */
export const ShareTopMost = { IS_TOP_MOST: true, TOP_EFFECT: { ALWAYS_IN_TOP: 1, TOP_ONCE: 2 } } as const;

/** How somebody found the group that they ask to join. */
export const GroupAddType = { SEARCH: 3 } as const;

export const TerminalType = { PC: '1' } as const;

export const EnvIndex = { prod: 0, mirror: 1, dev: 2, security: 3, test: 4, beta: 5 } as const;

export const DEVICE_TYPE = 'Windows';
export const MEDIA_SERVICE_ID = '102939127';

/** One of a table's values. */
export type ValueOf<Table> = Table[keyof Table];
