import { expect, test } from 'vitest';
import { formOf, plannedIn, timeFault } from './chapterForm';

const at = (day: number, hours: number, minutes = 0) => new Date(2099, 6, day, hours, minutes).toISOString().replace('.000', '');
const lesson = { name: 'Light', startTime: at(5, 10), endTime: at(5, 11, 30), recordPlayback: true };

test('a lesson that is opened and saved stays as it is, to the minute', () => {
  expect(formOf(lesson)).toMatchObject({ startTime: '10:00', endTime: '11:30', playBack: true });
  expect(plannedIn(formOf(lesson))).toEqual(lesson);
});

test.each([
  ['fits on the last day', {}, at(5, 0), undefined],
  ['ends as it begins', { endTime: at(5, 10) }, at(9, 0), 'KVT_Input_StartTimeMoreThanEndTime'],
  ['has begun', { startTime: '2020-01-01T10:00:00Z' }, at(9, 0), 'KVT_Input_StartTimeMoreThanEndTime'],
  ['comes after the last day', {}, at(4, 0), 'KVT_Chapter_MaxEndTime'],
])('a lesson that %s', (_case, change, courseEnd, fault) => {
  expect(timeFault({ ...lesson, ...change }, courseEnd)).toBe(fault);
});
