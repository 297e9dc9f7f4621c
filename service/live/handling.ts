import type { LiveOutcome, LiveRequests, TutorRequests } from '@/platform/media/common/liveLine';
import { LIVE_CODE } from '@/platform/media/common/lives';
import { Refusal } from '../refusal';
import type { Guest } from './joining';

/** Marks what `asTutor` guards: nothing else answers a tutor's request. */
interface Guarded {
  readonly isForTutor: true;
}

/** What answers the requests of these names. */
export type Handlers<Names extends keyof LiveRequests = Exclude<keyof LiveRequests, 'join'>> = {
  [Name in Names]: ((guest: Guest, request: Partial<LiveRequests[Name][0]>) => LiveRequests[Name][1]) &
    (Name extends keyof TutorRequests ? Guarded : unknown);
};

export const DONE: LiveOutcome = { code: LIVE_CODE.OK };

/** Answers nobody but the lesson's tutor. */
export function asTutor<Request>(handler: (guest: Guest, request: Request) => void) {
  const answer = (guest: Guest, request: Request): LiveOutcome => {
    if (!guest.place.isTutor) throw new Refusal(LIVE_CODE.FORBIDDEN, 'This is for the tutor');
    handler(guest, request);
    return DONE;
  };
  return answer as typeof answer & Guarded;
}
