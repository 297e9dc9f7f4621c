import { Conference, type ConfResponse, type MeetingRequests } from '@/platform/media/renderer/conference';
import { ConferenceErrorCodes, responseHandler } from './responses';
import { renewToken } from './util';

type Answer<Name extends keyof MeetingRequests> = ConfResponse<MeetingRequests[Name][1]>;

/**
 * Asks the meeting server, and with a new access token once more where the old one was refused. Never fails: the answer has a
 * code, and `result` only after a success.
 */
export async function ask<Name extends keyof MeetingRequests>(name: Name, request: MeetingRequests[Name][0]): Promise<Answer<Name>> {
  const send = Conference[name] as (request: MeetingRequests[Name][0], callback: (answer: Answer<Name>) => void) => void;
  const once = () => new Promise<Answer<Name>>((resolve) => send(request, resolve));
  const answer = await once();
  const isExpired = answer.code === ConferenceErrorCodes.CONF_HTTP_STATUS_401;
  return responseHandler(name, isExpired && (await renewToken()) ? await once() : answer);
}
