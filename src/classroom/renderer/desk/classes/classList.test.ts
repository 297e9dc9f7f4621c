import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { useClassroomStore } from '../../server/store';
import { classList } from './classList';

const getClassList = vi.hoisted(() => vi.fn());
vi.mock('../../server/api', () => ({ api: { getClassList } }));

/** Each class has the letter of its group. */
const answer = (groups: string, role = 'student') => ({
  result: { resultCode: 0 },
  classItems: [...groups].map((groupId) => ({ groupId, classId: groupId, className: groupId, totalMemberCount: 1, role })),
});

const later = () => {
  let come!: (classes: unknown) => void;
  getClassList.mockReturnValueOnce(new Promise((resolve) => (come = resolve)));
  return (groups: string) => come(answer(groups));
};

beforeEach(() => {
  setActivePinia(createPinia());
  getClassList.mockReset();
});

test('a class that was just joined is selected, whatever is heard of the others meanwhile', async () => {
  const list = classList();
  getClassList.mockResolvedValueOnce(answer('ab'));
  await list.load();
  expect(list.selected.value?.groupId).toBe('a');

  const come = later();
  getClassList.mockResolvedValueOnce(answer('cab'));
  const joined = list.load('c');
  await list.follow();
  come('ab');
  await joined;
  expect(useClassroomStore().selectClassId).toBe('c');
  expect(list.isLoading.value).toBe(false);

  const open = list.selected.value;
  getClassList.mockResolvedValueOnce(answer('dcb'));
  await list.follow();
  expect(list.selected.value).toBe(open);
  // The class is the person's own now.
  getClassList.mockResolvedValueOnce(answer('dcb', 'creator'));
  await list.follow();
  expect(list.selected.value).toMatchObject({ groupId: 'c', role: 'creator' });
  getClassList.mockResolvedValueOnce(answer('db'));
  await list.follow();
  expect(list.selected.value?.groupId).toBe('d');
});

test('whoever opens another class while all are fetched again stays there', async () => {
  const list = classList();
  getClassList.mockResolvedValueOnce(answer('ab'));
  await list.load();
  const come = later();
  const loaded = list.load();
  list.select(list.classes.value[1]);
  come('ab');
  await loaded;
  expect(list.selected.value?.groupId).toBe('b');
});
