import { Conference, type ConfResponse, type MeetingRequests } from '@/platform/media/renderer/conference';
import { responseHandler } from './responses';

type Answer<Name extends keyof MeetingRequests> = ConfResponse<MeetingRequests[Name][1]>;

/** Asks the meeting server. Never fails: the answer has a code, and `result` only after a success. */
export function ask<Name extends keyof MeetingRequests>(name: Name, request: MeetingRequests[Name][0]): Promise<Answer<Name>> {
  const send = Conference[name] as (request: MeetingRequests[Name][0], callback: (answer: Answer<Name>) => void) => void;
  return new Promise((resolve) => send(request, (answer) => resolve(responseHandler(name, answer))));
}
