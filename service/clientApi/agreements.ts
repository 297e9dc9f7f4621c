/*
 * Lets an account look up and give its signatures under agreements. Both methods take the account
 * from `authorization` first, then read a list out of the JSON in `request` with `readItems`, so a
 * signature goes to the caller's id and the items can't name another.
 */
import type { AgreementKey } from '../record';
import { wrongRequest, type Call, type Method } from './call';

/** In one request. */
const MOST_ITEMS = 100;

type Item = AgreementKey & { isAgree?: boolean; language?: string };

function isItem(value: unknown): value is Item {
  const item = value as Partial<Item> | null;
  return Number.isInteger(item?.agrType) && Number.isInteger(item?.branchId) && typeof item?.country === 'string';
}

/** The list under `name` in the field `request`, whose JSON arrives percent-encoded. */
function readItems(call: Call, name: 'agrInfo' | 'signInfo'): Item[] {
  let text: string;
  try {
    text = decodeURI(call.text('request'));
  } catch {
    throw wrongRequest('request is wrongly encoded');
  }
  // JSON `null` gives undefined here and is refused with the next check; an empty list passes.
  const items = (call.json('request', text) as Record<string, unknown> | null)?.[name];
  if (!Array.isArray(items) || items.length > MOST_ITEMS || !items.every(isItem)) throw wrongRequest(`request has no proper ${name}`);
  return items;
}

export const agreementMethods: Record<string, Method> = {
  'client.queryAgreementV2'(call) {
    const { id } = call.account();
    const { agreements } = call.context.record;
    // `flatMap` drops the empty array of an item without a signature, so the answer can be shorter
    // than the question.
    const signInfo = readItems(call, 'agrInfo').flatMap((item) => agreements.signature(id, item) ?? []);
    return { signInfo };
  },

  'client.signAgreementV2'(call) {
    const { id } = call.account();
    const items = readItems(call, 'signInfo');
    if (!items.every(({ isAgree, language }) => isAgree === true && typeof language === 'string')) {
      throw wrongRequest('signInfo must agree and name a language');
    }
    // Signing starts after the last check, so a refused list leaves nothing signed.
    for (const item of items) call.context.record.agreements.sign(id, item, item.language!);
    return {};
  },
};
