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

/** The desk is shown: it goes on at once, and knows from the store whether the server can be reached. */
export async function startDesk(): Promise<void> {
  const store = useClassroomStore();
  try {
    store.isInitClassroom = await initClassroom();
    log.info('classroom renderer initClassroom succeed');
  } catch (error) {
    store.isInitClassroom = false;
    log.error('classroom renderer initClassroom failed', error);
  }
}

/** The person has signed out: the next one finds nothing of theirs. */
export function forgetPerson(): void {
  clearCsrfInterval();
  useClassroomStore().cleanClassroomCache();
}
