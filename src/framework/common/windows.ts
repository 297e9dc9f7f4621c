/** Windows by what their page shows. Channels and services name the kinds that may use them; all others are refused. */
export const WINDOW_KIND = {
  MAIN: 'main',
  CONFERENCE: 'conference',
  CLASSROOM: 'classroom',
  TEAM_SERVICES: 'teamservices',
  IMAGE_VIEWER: 'im',
  /** A teaching tool: made by others, and kept apart from the rest. */
  TOOLLET: 'toollet',
  /** Around a shared screen; it only shows what the page says that shares, and tells it what the person does. */
  SHARE: 'share',
  /** A page without a script. */
  OPEN_SOURCE: 'open-source',
  /** A page that the sign-in page has opened. */
  LOGIN: 'login',
  /** The main window, once its page has crashed. */
  CRASH: 'crash',
} as const;

export const MAIN_WINDOW: readonly string[] = [WINDOW_KIND.MAIN];

/** Those that act for the signed-in person: they have the account and reach the servers. */
export const PERSON_WINDOWS: readonly string[] = [
  WINDOW_KIND.MAIN,
  WINDOW_KIND.CONFERENCE,
  WINDOW_KIND.CLASSROOM,
  WINDOW_KIND.TEAM_SERVICES,
];

/** Every window whose page is the application's; besides the person's those that only show what they are given. */
export const OWN_WINDOWS: readonly string[] = [...PERSON_WINDOWS, WINDOW_KIND.IMAGE_VIEWER];
