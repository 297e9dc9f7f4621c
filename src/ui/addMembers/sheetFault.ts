/*
 * Tests a chosen file's size and name, one rule after another, and returns the first fault as a
 * translated reason. The content isn't read.
 */
import { sysConfig } from '@/common/sysConfig';
import { i18n } from '@/langs';
import { handleNumberLocale } from '@/langs/digits';
import type { MemberTexts, SheetRefusal } from './host';

const LARGEST_MB = 10;
const LONGEST_NAME = 64;

/** Why a chosen file can't be a list of members; nothing for one that can. */
export function sheetFault({ name, size }: Pick<File, 'name' | 'size'>, texts: MemberTexts): SheetRefusal | undefined {
  const refused = sysConfig.INVALID_FILE_NAME.filter((character) => name.includes(character));
  if (!size) return { reason: i18n.t(texts.isEmpty) };
  // Exactly 10 MB, 10,485,760 bytes, still passes.
  if (size > LARGEST_MB * 1024 * 1024) return { reason: i18n.t(texts.isLarge, [handleNumberLocale(LARGEST_MB)]), isForgotten: true };
  if (name.length > LONGEST_NAME) return { reason: i18n.t(texts.nameIsLong, [handleNumberLocale(LONGEST_NAME)]), isForgotten: true };
  // This has to precede the test of the ending, where an empty name would fail as another kind of
  // file.
  if (!name) return { reason: i18n.t(texts.nameIsEmpty) };
  // Case counts: list.XLS is turned away.
  if (!name.endsWith('.xls')) return { reason: i18n.t(texts.isOther) };
  if (refused.length) return { reason: i18n.t(texts.nameIsRefused, [refused.join(' ')]), isForgotten: true };
  if (name.startsWith('.')) return { reason: i18n.t(texts.nameIsHidden), isForgotten: true };
  return undefined;
}
