import type { HttpResponse } from '@/framework/common/http';
import type { Answer, Result } from '../../../common/records';
import { classroomEventBus } from '../eventBus';

declare module '../eventBus' {
  interface ClassroomEvents {
    /** No answer has come to a change, which the service may have made: pages ask how things are now. */
    'change-unanswered': [];
  }
}

/** What an answer bears beside its result. Members are there only when the result is a success. */
export type With<Members = object> = Answer & Members;

/** The answer's body. It fails with the operation's name and "fail" without one, and with "timeout" when no answer came. */
export async function bodyOf<Body>(operation: string, sent: Promise<HttpResponse<Body>>): Promise<Body> {
  const { data } = await sent.catch((error: unknown) => {
    throw new Error(`${operation} timeout`, { cause: error });
  });
  if (!data) throw new Error(`${operation} fail`);
  return data;
}

/** The same, for bodies that are of use only with a `result`. */
export async function resultOf<Body extends Answer>(operation: string, sent: Promise<HttpResponse<Body>>): Promise<Body> {
  const body = await bodyOf(operation, sent);
  if (!body.result) throw new Error(`${operation} fail`);
  return body;
}

/** The same for a change. */
export const changeOf: typeof resultOf = (operation, sent) =>
  resultOf(operation, sent).catch((error: unknown) => {
    classroomEventBus.emit('change-unanswered');
    throw error;
  });

/** Tells how the operation has ended, also when no answer came. */
export async function reported<Body extends Answer>(sent: Promise<Body>, tell: (result: Result) => void): Promise<Body> {
  const answer = await sent.catch((error: Error) => {
    tell({ resultCode: -1, resultDesc: error.message });
    throw error;
  });
  tell(answer.result);
  return answer;
}
