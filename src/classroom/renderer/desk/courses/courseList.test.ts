import { expect, test, vi } from 'vitest';
import { courseList } from './courseList';

const querySeriesList = vi.hoisted(() => vi.fn());
vi.mock('../../server/api', () => ({ api: { querySeriesList } }));
vi.mock('@/platform/runtime/renderer', () => ({ runtime: { send: vi.fn() } }));

const answer = { result: { resultCode: 0 }, totalCount: 1, data: [{ id: '1' }] };

test('what is there stays in sight while it comes anew, until the person wants to see something else', async () => {
  querySeriesList.mockResolvedValue(answer);
  const list = courseList(() => undefined);
  const loads = async () => {
    const loaded = list.load();
    const isCovered = list.isLoading.value;
    await loaded;
    return [isCovered, list.isLoading.value];
  };
  expect(await loads()).toEqual([true, false]);
  expect(await loads()).toEqual([false, false]);
  list.showStatus.value = 2;
  expect(await loads()).toEqual([true, false]);
});
