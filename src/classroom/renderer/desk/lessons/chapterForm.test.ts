import { expect, test, vi } from 'vitest';
import { lastDayOf } from '../courses/lastDay';
import { formOf, plannedIn, timeFault } from './chapterForm';

const at = (day: number, hours: number, minutes = 0) => new Date(2099, 6, day, hours, minutes).toISOString().replace('.000', '');
const lesson = { name: 'Light', startTime: at(5, 10), endTime: at(5, 11, 30), recordPlayback: true };

test('a lesson that is opened and saved stays as it is, to the minute', () => {
  expect(formOf(lesson)).toMatchObject({ startTime: '10:00', endTime: '11:30', playBack: true });
  expect(plannedIn(formOf(lesson))).toEqual(lesson);
  vi.stubEnv('TZ', 'America/New_York');
  // Clocks show both for the second time that night.
  const late = { ...lesson, startTime: '2027-11-07T06:15:00Z', endTime: '2027-11-07T06:45:00Z' };
  expect(formOf(late)).toMatchObject({ liveDate: '2027/11/07', startTime: '01:15', endTime: '01:45' });
  expect(plannedIn(formOf(late), late)).toEqual(late);
  // For a tutor who is abroad.
  const overMidnight = { ...lesson, startTime: '2099-07-06T03:30:00Z', endTime: '2099-07-06T04:30:00Z' };
  expect(plannedIn({ ...formOf(overMidnight), liveName: 'Shadow' }, overMidnight)).toEqual({ ...overMidnight, name: 'Shadow' });
  vi.unstubAllEnvs();
});

test.each([
  ['fits on the last day', {}, at(5, 0), undefined],
  ['ends as it begins', { endTime: at(5, 10) }, at(9, 0), 'KVT_Input_StartTimeMoreThanEndTime'],
  ['has begun', { startTime: '2020-01-01T10:00:00Z' }, at(9, 0), 'KVT_Input_StartTimeMoreThanEndTime'],
  ['comes after the last day', {}, at(4, 0), 'KVT_Chapter_MaxEndTime'],
])('a lesson that %s', (_case, change, courseEnd, fault) => {
  expect(timeFault({ ...lesson, ...change }, courseEnd)).toBe(fault);
});

test('a last day is the same for everybody, and takes lessons until it ends where it was chosen', () => {
  const chosen = {
    'Pacific/Auckland': '2094-10-30T11:00:00Z',
    'Asia/Shanghai': '2094-10-30T16:00:00Z',
    'Europe/Berlin': '2094-10-30T22:00:00Z',
    'America/New_York': '2094-10-31T04:00:00Z',
  };
  for (const [zone, midnight] of Object.entries(chosen)) {
    vi.stubEnv('TZ', zone);
    expect(new Date(midnight).getHours(), zone).toBe(0);
    const on = (liveDate: string, startTime: string) =>
      timeFault(plannedIn({ liveName: 'Light', liveDate, startTime, endTime: '23:59', playBack: false }), midnight);
    expect([on('2094/10/31', '23:30'), on('2094/11/01', '00:00')], zone).toEqual([undefined, 'KVT_Chapter_MaxEndTime']);
    for (const elsewhere of Object.keys(chosen)) {
      vi.stubEnv('TZ', elsewhere);
      expect(lastDayOf(midnight), `${zone} seen from ${elsewhere}`).toBe('2094/10/31');
    }
  }
  for (const island of ['Pacific/Kiritimati', 'Pacific/Chatham', 'Pacific/Pago_Pago']) {
    vi.stubEnv('TZ', island);
    expect(lastDayOf(new Date('2094/10/31').toISOString()), island).toBe('2094/10/31');
  }
  vi.unstubAllEnvs();
});
