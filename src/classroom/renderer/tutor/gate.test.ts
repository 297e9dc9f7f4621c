import { expect, test } from 'vitest';
import { gateWay } from './gate';

test.each([
  [-1, 0, 0, 'SettleInTrail'],
  [-1, 1, 0, 'overrun'],
  [-1, 1, 2, 'overrun'],
  [2, 0, 0, 'SettleInApplying'],
  [2, 2, 1, 'SettleInApplying'],
  [0, 0, 0, 'SettleInFailed'],
  [1, 1, 0, 'SettleInStop'],
  [1, 0, 2, 'SettleInTrail'],
  [5, 0, 2, 'SettleInTrail'],
  [5, 0, 1, undefined],
  [1, 0, 1, 'pass'],
  [1, 2, 1, 'pass'],
  [1, 1, 1, 'pass'],
] as const)('approved %i, on trial %i, enabled %i: %s', (approveStatus, trialStatus, enableStatus, way) => {
  expect(gateWay({ approveStatus, trialStatus, enableStatus }, false)).toBe(way);
});

test('a tutor on trial who wants to be certified is not let through but led to it', () => {
  expect(gateWay({ approveStatus: 1, trialStatus: 1, enableStatus: 1 }, true)).toBe('apply');
  expect(gateWay({ approveStatus: 1, trialStatus: 0, enableStatus: 1 }, true)).toBe('pass');
});
