/** Answers that are kept. */
const MOST = 1000;

interface Submission {
  readonly userId: string;
  /** Empty where the client gives none. */
  readonly requestId: string;
}

/** Does each submission once: one that comes again, because its answer was lost, is only answered again. */
export function onlyOnce<Call extends Submission, Answer extends object>(operation: (call: Call) => Answer): (call: Call) => Answer {
  const answers = new Map<string, Answer>();
  return (call) => {
    if (!call.requestId) return operation(call);
    const name = `${call.userId} ${call.requestId}`;
    const known = answers.get(name);
    if (known) return known;
    const answer = operation(call);
    // Also one that is still under way.
    answers.set(name, answer);
    if (answer instanceof Promise) answer.catch(() => answers.delete(name));
    if (answers.size > MOST) answers.delete(answers.keys().next().value!);
    return answer;
  };
}
