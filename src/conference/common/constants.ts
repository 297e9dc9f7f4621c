/** Fixed values of the meetings, the same in the controller and in the pages. */
export const ConferenceConstants = {
  CLOSE_WIN_TYPE_DIRECTLY: 'directly',
  CLOSE_WIN_TYPE_DELAY: 'delay',
  CLOSE_WIN_TYPE_WAIT: 'wait',
  CONF_JOIN_FAIL: '0',
  CONF_JOIN_PASSWORD_WRONG: '1',
  CONF_JOIN_LOCKED: '2',
  TIMER_INTERVAL_1000_MS: 1000,
  ROUTE_CONFROOM: '/conference/conferenceRoom',
  /** What the meeting server is told of this client when it is asked for its profile. */
  EVENT_ORVANE_VER: '1.1.3.301',
} as const;
