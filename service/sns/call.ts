import type { SnsOperation, SnsReplies } from '@/common/socialNetwork';
import type { ServiceContext } from '../context';
import type { Account, Group, Page, PageRequest } from '../record';
import { PAGE_SIZE } from '../record/page';
import { Refusal } from '../refusal';
import { RESULT } from './codes';

/** Ids in one request. */
const MOST_IDS = 10_000;

/** Answers one operation with the members of its reply record. */
export type Operation<Reply = object> = (call: Call) => Reply;

/** Each record in a reply has every field that the client reads, also those that it can do without. */
type Whole<Value> = Value extends object ? { [Field in keyof Required<Value>]: Whole<Value[Field]> } : Value;

/** All that the client asks of an area, with what it reads of each reply; and what only others ask. `Elsewhere`: answered in another place. */
export type Operations<Area extends string, Elsewhere extends string = never> = Record<string, Operation> & {
  [Name in SnsOperation as Name extends `${Area}/${infer Short}` ? Exclude<Short, Elsewhere> : never]: Operation<
    Partial<Whole<SnsReplies[Name]>>
  >;
};

/** One request of a signed-in user. Ids arrive as digits in texts or as numbers and leave as numbers. */
export class Call {
  readonly context: ServiceContext;
  readonly account: Account;
  readonly #body: Record<string, unknown>;

  constructor(context: ServiceContext, account: Account, body: Record<string, unknown>) {
    this.context = context;
    this.account = account;
    this.#body = body;
  }

  get userId(): string {
    return this.account.id;
  }

  get requestId(): string {
    return this.text('requestId');
  }

  has(name: string): boolean {
    return this.#body[name] !== undefined && this.#body[name] !== null;
  }

  /** Empty when the field is missing. */
  text(name: string, longest = 500): string {
    const value = this.#body[name] ?? '';
    if (typeof value === 'object' || String(value).length > longest)
      throw wrongRequest(`${name} is no text or too long`);
    return String(value);
  }

  /** 0 when the field is missing or empty. */
  number(name: string): number {
    const value = Number(this.text(name));
    if (!Number.isSafeInteger(value) || value < 0) throw wrongRequest(`${name} is no number`);
    return value;
  }

  id(name: string): string {
    return toId(this.text(name));
  }

  /** A list of ids, or one alone; empty when the field is missing. */
  ids(name: string): string[] {
    const ids = [this.#body[name] ?? []].flat();
    if (ids.length > MOST_IDS) throw wrongRequest(`${name} is too long`);
    return ids.map(toId);
  }

  records(name: string): Record<string, unknown>[] {
    return [this.#body[name] ?? []].flat().map((entry) => Object(entry) as Record<string, unknown>);
  }

  /** The page that the request asks for. A version above the list's own comes from a record that was lost. */
  page<Entry>(fetch: (request: PageRequest) => Page<Entry>): Page<Entry> {
    const since = this.number('oldVersion');
    const from = this.number('fromSeq');
    const limit = Math.min(this.number('maxNum') || PAGE_SIZE, PAGE_SIZE);
    const page = fetch({ since, from, limit });
    return since > page.version ? fetch({ from, limit }) : page;
  }

  /** For what only people with a phone number may do. */
  checkPhone(): void {
    if (this.context.record.accounts.withoutPhone.has(this.account.id)) {
      throw new Refusal(RESULT.phoneNeeded, 'The account needs a phone number first');
    }
  }

  existingGroup(): Group {
    const group = this.context.record.groups.get(this.id('grpID'));
    if (!group || group.dismissed) throw new Refusal(RESULT.groupGone, 'The group does not exist any more');
    return group;
  }

  /** The group, of which the user is a member. */
  group(): Group {
    const group = this.existingGroup();
    if (!this.context.record.groups.hasMember(group.id, this.account.id)) {
      throw new Refusal(RESULT.notAllowed, 'Only members may do this');
    }
    return group;
  }

  /** The group, which the user manages. */
  ownGroup(): Group {
    const group = this.group();
    if (group.managerId !== this.account.id) throw new Refusal(RESULT.notAllowed, 'Only the manager may do this');
    return group;
  }
}

export const wrongRequest = (description: string) => new Refusal(RESULT.wrongRequest, description);

export function toId(value: unknown): string {
  const id = String(value);
  if (!/^\d{1,20}$/.test(id)) throw wrongRequest('An id is missing or wrong');
  return id;
}
