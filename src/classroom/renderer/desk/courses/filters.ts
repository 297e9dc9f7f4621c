import { i18n } from '@/langs';

/** `status` is the service's `showStatus`. */
const FILTERS = [
  { status: 0, label: 'KVT_Normal_All' },
  { status: 2, label: 'KVT_Liveportal_stuTodaystart' },
  { status: 1, label: 'KVT_Liveportal_stuWaitstart' },
  { status: 3, label: 'KVT_Liveportal_stuEnd' },
] as const;

/** The menu by which courses are shown by their state. */
export const courseFilters = (chosen: number, choose: (status: number) => void) =>
  FILTERS.map(({ status, label }) => ({ label: i18n.t(label), isChosen: status === chosen, run: () => choose(status) }));
