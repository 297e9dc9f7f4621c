/** Fixed values of the meetings, the same in the controller and in the pages. */
export const ConferenceConstants = {
  /** Kinds of the dialog before a meeting: a new one, one from a list, one by its ID. */
  DIALOG_CONF_STARTNOW: '0',
  DIALOG_CONF_JOIN: '1',
  DIALOG_CONF_PUBLICENTRY: '2',
  CLOSE_WIN_TYPE_DIRECTLY: 'directly',
  CLOSE_WIN_TYPE_DELAY: 'delay',
  CLOSE_WIN_TYPE_WAIT: 'wait',
  CONF_JOIN_FAIL: '0',
  CONF_JOIN_PASSWORD_WRONG: '1',
  CONF_JOIN_LOCKED: '2',
  CONF_OPERATION_FAILURE: 0,
  /** Why the own microphone or camera changes: the person's own wish, the host's, the host's with the person's leave, or all change. */
  CONF_NOTIFY_SELF: 0,
  CONF_NOTIFY_BE_CLOSED: 1,
  CONF_NOTIFY_BE_INVITE_OPEN: 2,
  CONF_NOTIFY_All_OPEN_OR_CLOSE: 3,
  /** What somebody has declined when the host asked for it. */
  CONF_NOFITY_APP_DATA: { CAMERA: 0, MIC: 1, INVITATION: 2 },
  /** Pixels of a tile in the strip of people, and milliseconds until it follows the window's size. */
  VIDEO_WINDOW_WIDTH: 204,
  CONF_ANTI_SHAKE_DELAY_TIME: 200,
  /** How many speakers a report of who speaks is for. */
  CONF_VOLUME_SECOND: 2,
  TIMER_INTERVAL_1000_MS: 1000,
  TIMER_INTERVAL_3000_MS: 3000,
  /** Milliseconds between two looks at the next meetings. */
  CONF_SCHEDULE_TIMER: 20_000,
  ROUTE_CONF_ROOT: '/conference',
  ROUTE_CONFROOM: '/conference/conferenceRoom',
  /** What the meeting server is told of this client when it is asked for its profile. */
  EVENT_ORVANE_VER: '1.1.3.301',
} as const;
