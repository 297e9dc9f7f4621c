import { getUUID } from '@/langs/dateTimeUtil';

/**
 * Sends what a person has filled in, under a `requestId`. What is sent again unchanged because no answer came keeps it: the
 * server may have done it already, and does it only once.
 */
export function submissions() {
  let unanswered = { content: '', requestId: '' };

  return async function submit<Fields extends object, Answer>(
    fields: Fields,
    send: (request: Fields & { requestId: string }) => Promise<Answer>,
  ): Promise<Answer> {
    const content = JSON.stringify(fields);
    if (unanswered.content !== content) unanswered = { content, requestId: getUUID() };
    const answer = await send({ ...fields, requestId: unanswered.requestId });
    unanswered = { content: '', requestId: '' };
    return answer;
  };
}
