/** What is fixed when the controller starts, and the same in every page. */
export interface RunFacts {
  /** The controller's start, in milliseconds since 1970, as digits. */
  startTime: string;
  /** The build version: "1.0.9.300". */
  appVersion: string;
  /** Names the client to every server. */
  userAgent: string;
}

/** Filled once at the start of each process. */
export const runFacts = {} as Readonly<RunFacts>;

/** Takes them from the controller's environment, which every page gets a copy of. */
export function fixRunFacts({ START_TIME = '', APP_VERSION = '', USER_AGENT = '' }: Record<string, string | undefined>) {
  Object.freeze(Object.assign(runFacts, { startTime: START_TIME, appVersion: APP_VERSION, userAgent: USER_AGENT }));
}
