import { scopedLogger } from '@/framework/renderer';
import type { With } from './api/answers';
import { classroomApiPaths } from './api/paths';
import { request } from './request';
import { useClassroomStore } from './store';

const log = scopedLogger('classroomUtils', 'classroom');

/** Milliseconds after which the anti-forgery token is fetched anew. */
const TOKEN_AGE = 30 * 60_000;

let refresh: ReturnType<typeof setInterval> | undefined;

/** Fetches the anti-forgery token, without which the server takes no changes. Fails when there is none to be had. */
export async function getCsrftoken(caller = 'classroom'): Promise<void> {
  const { data } = await request.post<With<{ csrfToken: string }> | undefined>(classroomApiPaths.getCsrfTokenUrl);
  if (!data?.csrfToken) throw new Error(`${caller}: there is no anti-forgery token`);
  useClassroomStore().csrfToken = data.csrfToken;
}

/** Prepares the window for the classroom's server; ends with true, or fails. */
export async function initClassroom(): Promise<true> {
  await getCsrftoken();
  clearCsrfInterval();
  refresh = setInterval(() => void getCsrftoken().catch((error) => log.error('The token stays as it was:', error)), TOKEN_AGE);
  return true;
}

export function clearCsrfInterval(): void {
  clearInterval(refresh);
}

let start: Promise<boolean> | undefined;

/** The desk is shown: it goes on at once, and knows from the store whether the server can be reached. */
export function startDesk(): Promise<boolean> {
  const store = useClassroomStore();
  start = initClassroom().then(
    (isReady) => {
      log.info('classroom renderer initClassroom succeed');
      return (store.isInitClassroom = isReady);
    },
    (error) => {
      log.error('classroom renderer initClassroom failed', error);
      return (store.isInitClassroom = false);
    },
  );
  return start;
}

/** Ends once the desk's start has; one that has failed is tried again. True when the server can be reached. */
export async function deskStarted(): Promise<boolean> {
  return (await start) || startDesk();
}

/** The person has signed out: the next one finds nothing of theirs. */
export function forgetPerson(): void {
  clearCsrfInterval();
  start = undefined;
  useClassroomStore().cleanClassroomCache();
}
