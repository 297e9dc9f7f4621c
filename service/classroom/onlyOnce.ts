import type { Operation } from './call';

/** Answers that are kept. */
const MOST = 1000;

/** Does each submission once: one that comes again, because its answer was lost, is only answered again. */
export function onlyOnce(operation: Operation): Operation {
  const answers = new Map<string, object>();
  return async (call) => {
    const requestId = call.text('requestId');
    if (!requestId) return operation(call);
    const name = `${call.userId} ${requestId}`;
    const answer = answers.get(name) ?? (await operation(call));
    answers.set(name, answer);
    if (answers.size > MOST) answers.delete(answers.keys().next().value!);
    return answer;
  };
}
