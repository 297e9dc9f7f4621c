import type { LiveOutcome, LiveRequests } from '@/platform/media/common/liveLine';
import { LIVE_CODE } from '@/platform/media/common/lives';
import { Refusal } from '../refusal';
import type { Guest } from './joining';

/** What answers the requests of these names. */
export type Handlers<Names extends keyof LiveRequests = Exclude<keyof LiveRequests, 'join'>> = {
  [Name in Names]: (guest: Guest, request: Partial<LiveRequests[Name][0]>) => LiveRequests[Name][1];
};

export const DONE: LiveOutcome = { code: LIVE_CODE.OK };

/** Answers nobody but the lesson's tutor. */
export const asTutor =
  <Request>(handler: (guest: Guest, request: Request) => void) =>
  (guest: Guest, request: Request): LiveOutcome => {
    if (!guest.place.isTutor) throw new Refusal(LIVE_CODE.FORBIDDEN, 'This is for the tutor');
    handler(guest, request);
    return DONE;
  };
