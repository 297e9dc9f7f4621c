import { isMinor } from '@/framework/common/account';
import { handleNumberLocale } from '@/langs/digits';
import type { MenuTab } from './registry';

/** The tabs that a person of this age group sees, heaviest first. */
export function shownTabs(tabs: readonly MenuTab[], ageGroup: number | undefined): MenuTab[] {
  return tabs
    .filter(({ isForAdults }) => !(isForAdults && isMinor(ageGroup)))
    .sort((a, b) => b.weight - a.weight);
}

/** A count as its badge shows it, in the digits of the active language; empty for no badge. */
export function badgeText(count: number): string {
  if (!(count > 0)) return '';
  return handleNumberLocale(count > 99 ? '99+' : count);
}
