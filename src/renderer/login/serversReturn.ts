import { ClientApiError } from '@/common/login/endpoints';
import type { SignService } from '@/common/login/signService';
import { FEATURES_FAILED } from '../modules';

/** Milliseconds between two questions. */
const PAUSE = 5_000;

/** What the first request of every sign-in fails with when the servers can't be reached. */
export const SERVERS_AWAY = 'GetLoginSignError';

/** Failures that say nothing about the session. A server that gives no request signature refuses everybody. */
export const mayPass = (error: unknown) =>
  error instanceof Error &&
  ([SERVERS_AWAY, FEATURES_FAILED].includes(error.message) ||
    (error instanceof ClientApiError && error.reason === 'unreachable'));

/**
 * Ends with true when servers that can't be reached now answer again; with false when they answer at once, so that the
 * trouble is another one, or when the signal comes first.
 */
export async function serversReturn(
  signService: Pick<SignService, 'renewSign'>,
  signal: AbortSignal,
  wereAway: boolean,
): Promise<boolean> {
  for (;;) {
    if (wereAway) await new Promise((resolve) => setTimeout(resolve, PAUSE));
    if (signal.aborted) return false;
    const answer = await signService.renewSign().catch((error: Error) => error.message);
    if (answer !== SERVERS_AWAY) {
      // Only the person can do something about a proxy.
      return wereAway && !signal.aborted && answer !== 'OV_EPROXYAUTHFAILED';
    }
    wereAway = true;
  }
}
