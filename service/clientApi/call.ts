import { fieldsOf } from '../checks';
import type { ServiceContext } from '../context';
import type { Account, Holder } from '../record';
import { Refusal } from '../refusal';
import { RESULT } from './codes';
import { readSign, type Sign } from './sign';

export const wrongRequest = (description: string) => new Refusal(RESULT.wrongRequest, description);

/** Answers one method of the client API with the reply's own members. */
export type Method = (call: Call) => object | Promise<object>;

/** Whose session a form's `authorization` names, if any. */
export function callerOf({ record }: ServiceContext, authorization: string): string | undefined {
  const { serviceToken } = fieldsOf(authorization);
  return typeof serviceToken === 'string' ? record.sessions.holder(serviceToken)?.userId : undefined;
}

/** One request with its fields, and the checks that many methods share. */
export class Call {
  readonly context: ServiceContext;
  readonly #form: URLSearchParams | FormData;

  constructor(context: ServiceContext, form: URLSearchParams | FormData) {
    this.context = context;
    this.#form = form;
  }

  /** Empty when the field is missing. */
  text(name: string): string {
    const value = this.#form.get(name);
    return typeof value === 'string' ? value : '';
  }

  /** Every field but the files. */
  texts(): Record<string, string> {
    return Object.fromEntries([...this.#form].filter((field): field is [string, string] => typeof field[1] === 'string'));
  }

  file(name: string): File | undefined {
    const value = this.#form.get(name);
    return value && typeof value === 'object' ? value : undefined;
  }

  json(name: string, text = this.text(name)): unknown {
    try {
      return JSON.parse(text);
    } catch {
      throw wrongRequest(`${name} is no JSON`);
    }
  }

  sign(): Sign {
    const sign = readSign(this.text('sign'));
    if (!sign) throw new Refusal(RESULT.signInvalid, 'sign invalid');
    return sign;
  }

  /** The session that `authorization` names, whatever the age of its access token. */
  session(): Holder {
    return this.#session(this.#authorization().serviceToken);
  }

  /** The account that `authorization` stands for: session and access token both valid and the same person's. */
  account(): Account {
    const { serviceToken, accessToken } = this.#authorization();
    const { userId } = this.#session(serviceToken);
    return this.accountOfToken(accessToken, userId);
  }

  get userId(): string {
    return this.account().id;
  }

  get requestId(): string {
    return this.text('requestId');
  }

  accountOfToken(accessToken: unknown, userId?: string): Account {
    const holder = typeof accessToken === 'string' ? this.context.record.sessions.tokenHolder(accessToken) : undefined;
    const account = holder && this.context.record.accounts.get(holder.userId);
    if (!account || (userId && account.id !== userId)) throw new Refusal(RESULT.tokenInvalid, 'access token invalid');
    return account;
  }

  #session(sessionId: unknown): Holder {
    const holder = typeof sessionId === 'string' ? this.context.record.sessions.holder(sessionId) : undefined;
    if (!holder) throw new Refusal(RESULT.sessionInvalid, 'session invalid');
    return holder;
  }

  #authorization(): { accessToken?: unknown; serviceToken?: unknown } {
    const value = this.json('authorization');
    if (typeof value !== 'object' || !value) throw wrongRequest('authorization is no record');
    return value;
  }
}
