/*
 * Runs handleGoVerify against each kind of answer about a tutor and checks that it either sends
 * the main window a message or tells the tutor something, never both.
 */
import { expect, test, vi } from 'vitest';
import { createAccreditation } from './accreditation';

/**
 * Hoisted because vi.mock factories run before the module's ordinary constants exist.
 */
const { getTeacher, send, told } = vi.hoisted(() => ({ getTeacher: vi.fn(), send: vi.fn(), told: vi.fn() }));
vi.mock('../../server/api', () => ({ api: { getTeacher } }));
vi.mock('@/platform/runtime/renderer', () => ({ runtime: { send } }));
vi.mock('@/ui/toast', () => ({ toast: told }));
vi.mock('../../components/tell', () => ({ tellError: told, tellOffline: () => told('offline') }));
vi.mock('@/langs', () => ({ i18n: { t: (key: string) => key } }));

const SYSTEM_ERROR = 'KVT_Liveportal_stuOpeErrorTips';

// The status lists approval, trial and enabling: [1, 0, 1] is told of the approval, while [1, 1,
// 1] is still on trial and is led on.
test.each([
  { what: 'on trial', status: [1, 1, 1], leads: true },
  { what: 'refused', status: [0, 0, 0], leads: true },
  { what: 'suspended', status: [1, 0, 0], leads: true },
  { what: 'certified meanwhile', status: [1, 0, 1], tells: 'KVT_Settle_In_Approved' },
  { what: 'under review', status: [2, 2, 1], tells: 'KVT_Liveportal_Application_AdmissionReview' },
  { what: 'unknown to the service', code: 1, status: [], tells: SYSTEM_ERROR },
  { what: 'cut off', tells: 'offline' },
])('a tutor who wants to be certified during a lesson, and is $what', async ({ code = 0, status, leads = false, tells }) => {
  vi.clearAllMocks();
  const [approveStatus, trialStatus, enableStatus] = status ?? [];
  const answer = { result: { resultCode: code }, approveStatus, trialStatus, enableStatus };
  // A row without a status makes the request fail.
  getTeacher.mockImplementation(() => (status ? Promise.resolve(answer) : Promise.reject(new Error('timeout'))));
  await createAccreditation().handleGoVerify();
  expect(send.mock.calls.length > 0).toBe(leads);
  expect(told.mock.calls.flat()).toEqual(tells ? [tells] : []);
});
