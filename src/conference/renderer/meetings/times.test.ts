/*
 * Checks how instants become clock times and back, in the computer's zone and in fixed offsets.
 * Tests set `process.env.TZ` or fake the clock, and the hook after each test restores both, so
 * none depends on the order.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { i18n } from '@/langs';
import { clockTime, formatDate4Lang, formatTime4Lang, getI18nedWeekDay, getLocalZone, instantOf, isCrossedDay, nextQuarter } from './times';

const { TZ } = process.env;
afterEach(() => {
  vi.useRealTimers();
  // Assigning undefined would store the text "undefined" as the zone.
  if (TZ === undefined) delete process.env.TZ;
  else process.env.TZ = TZ;
});

/**
 * Both are 10:00 in Berlin: 09:00 UTC plus one hour, and 08:00 UTC plus two in summer.
 */
const SPRING = Date.parse('2027-03-01T09:00Z');
const SUMMER = Date.parse('2027-07-01T08:00Z');

test('beyond the next change of the clocks the time of day stays as it was typed', () => {
  process.env.TZ = 'Europe/Berlin';
  expect([SPRING, SUMMER].map((time) => getLocalZone(time))).toEqual(['GMT+01:00', 'GMT+02:00']);
  for (const [time, date] of [[SPRING, '2027/03/01'], [SUMMER, '2027/07/01']] as const) {
    const typed = { date, time: '10:00' };
    expect(instantOf(typed)).toBe(time);
    expect(clockTime(time, getLocalZone(time))).toEqual(typed);
    expect(instantOf(typed, getLocalZone(time))).toBe(time);
  }
});

test.each([
  ['UTC', 'GMT+00:00', '08:00'],
  ['Asia/Kathmandu', 'GMT+05:45', '13:45'],
  ['America/St_Johns', 'GMT-02:30', '05:30'],
])('%s is %s in summer', (zone, name, time) => {
  process.env.TZ = zone;
  expect(getLocalZone(SUMMER)).toBe(name);
  expect(clockTime(SUMMER)).toEqual({ date: '2027/07/01', time });
});

test('the next quarter of an hour is always to come, over midnight too', () => {
  vi.useFakeTimers();
  for (const [now, date, time] of [
    ['10:00', '2027/07/01', '10:15'],
    ['10:59', '2027/07/01', '11:00'],
    ['23:50', '2027/07/02', '00:00'],
  ]) {
    // 10:59 falls back to 10:45, and one quarter more gives 11:00.
    vi.setSystemTime(Date.parse(`2027-07-01T${now}Z`));
    expect(nextQuarter('GMT+00:00')).toEqual({ date, time });
  }
});

test('a meeting crosses midnight in some zones only', () => {
  // One hour, from 08:00 to 09:00 UTC: 23:00 to 00:00 at +15:00, 23:30 to 00:30 at -08:30.
  const end = SUMMER + 60 * 60_000;
  expect(['GMT+08:00', 'GMT+15:00', 'GMT-08:30'].map((zone) => isCrossedDay(SUMMER, end, zone))).toEqual([false, true, true]);
});

// Times out of range are clamped to the nearest end, and NaN becomes 0, hence 1970.
test.each([8.64e15, Number.MAX_SAFE_INTEGER, -1e16, Number.NaN])('a record with the impossible time %d can be shown', async (time) => {
  await i18n.setLocale('en_US');
  for (const zone of [undefined, 'GMT+15:00', 'no zone']) {
    const shown = [formatDate4Lang(time, zone), formatTime4Lang(time, zone), getI18nedWeekDay(time, zone)].join();
    expect(shown).toMatch(/9999|1970/);
    expect(shown).not.toMatch(/NaN|undefined/);
  }
});
