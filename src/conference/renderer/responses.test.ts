/*
 * Checks with a mocked toast how often a failed answer is told, by responseHandler alone and
 * together with hashandledErrCode.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { hashandledErrCode, responseHandler } from './responses';

const toast = vi.hoisted(() => vi.fn());
vi.mock('@/ui/toast', () => ({ toast }));
beforeEach(() => toast.mockClear());

test.each([
  [2011, 1, true],
  [2042, 1, true],
  ['100001', 1, true],
  [2001, 0, false],
])('after code %s a form reads of %i reasons; told: %s', (code, reasons, isTold) => {
  const response = responseHandler('createConf', { code, msg: '' });
  expect([hashandledErrCode(response), toast.mock.calls.length]).toEqual([isTold, reasons]);
});

test('what lists ask for by themselves fails with one word, until it has been answered', () => {
  // The second 503 stays silent as the remembered reason, 0 forgets it, and so the last 503 is
  // told again.
  const codes = [503, 503, 0, 503].map((code) => {
    responseHandler('getConferenceList', { code, msg: '' });
    return toast.mock.calls.length;
  });
  expect(codes).toEqual([1, 1, 1, 2]);
});
