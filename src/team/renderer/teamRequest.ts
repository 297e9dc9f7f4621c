import { scopedLogger } from '@/framework/renderer';
import { OnlineCourseClient } from '@/renderer/onlineCourse';
import { useTeamStore } from './store';

const log = scopedLogger('request', 'team');

/** The team space's way to the online-course service, with an anti-forgery token of its own. */
export const teamRequest = new OnlineCourseClient({ csrfToken: () => useTeamStore().csrfToken });

/** Without a token the server takes no changes; the last one stays where there is no new one. */
export async function fetchCsrfToken(): Promise<void> {
  try {
    const { data } = await teamRequest.post<{ csrfToken?: string } | undefined>('/live/csrfToken/getCsrfToken', {});
    if (data?.csrfToken) useTeamStore().csrfToken = JSON.stringify(data);
  } catch (error) {
    log.error('There is no anti-forgery token:', error);
  }
}
