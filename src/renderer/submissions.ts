import { getUUID } from '@/langs/dateTimeUtil';

export type Submission = ReturnType<typeof submissions>;

/**
 * For one form: sends what a person has filled in, under a `requestId`. What is sent again unchanged because no answer came
 * keeps it: the server may have done it already, and does it only once.
 */
export function submissions<Known = unknown>(isAnswer: (answer: Known) => boolean = (answer) => answer !== undefined) {
  let unanswered = { content: '', requestId: '' };

  return async function submit<Fields extends object, Answer extends Known>(
    fields: Fields,
    send: (request: Fields & { requestId: string }) => Promise<Answer>,
  ): Promise<Answer> {
    const content = JSON.stringify(fields);
    if (unanswered.content !== content) unanswered = { content, requestId: getUUID() };
    const answer = await send({ ...fields, requestId: unanswered.requestId });
    if (isAnswer(answer)) unanswered = { content: '', requestId: '' };
    return answer;
  };
}
