import { nameSearch } from '@/common/nameSearch';

/** What stands between the last "@" and the caret. */
export interface Trigger {
  /** Where the "@" is. */
  offset: number;
  filter: string;
}

/** Nothing where no mention begins: in an e-mail address, and before a blank. */
export function findLastTrigger(beforeCaret: string): Trigger | undefined {
  const offset = beforeCaret.lastIndexOf('@');
  const filter = beforeCaret.slice(offset + 1);
  if (offset < 0 || /[a-z\d]$/i.test(beforeCaret.slice(0, offset)) || /^\s/.test(filter)) return undefined;
  return { offset, filter };
}

/** The members whose names contain what was typed, in their order. */
export function matching<T extends { name: string }>(members: readonly T[], filter: string): T[] {
  const isFound = nameSearch(filter);
  return members.filter(({ name }) => isFound(name));
}
