import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { RESULT_CODE, type SectionInfo } from '../../../common/records';
import { useClassroomStore } from '../../server/store';
import { useReplay } from './replay';

const { api, tell } = vi.hoisted(() => ({
  api: { getSectionPlaybackInfo: vi.fn() },
  tell: { tellError: vi.fn(), tellOffline: vi.fn() },
}));
vi.mock('../../server/api', () => ({ api }));
vi.mock('../../components/tell', () => tell);

const lesson = (id: string) => ({ id, playbackFileId: id }) as SectionInfo;
const answered = (resultCode: number, playUrl?: string) => ({ result: { resultCode, resultDesc: '' }, playUrl });

beforeEach(() => {
  vi.clearAllMocks();
  setActivePinia(createPinia());
});

test.each([
  { what: 'the lesson is gone', code: RESULT_CODE.LESSON_GONE, told: ['KVT_Liveportal_CourseDelete_Done'], isGone: false },
  { what: 'its course is gone', code: RESULT_CODE.COURSE_GONE, told: [], isGone: true },
  { what: 'there is no video', code: RESULT_CODE.OK, told: [], isGone: true },
  { what: 'the service refuses', code: RESULT_CODE.NOT_ALLOWED, told: ['KVT_Liveportal_SysError'], isGone: false },
])('a replay that does not begin says why: $what', async ({ code, told, isGone }) => {
  api.getSectionPlaybackInfo.mockResolvedValue(answered(code));
  const { replay, handlePlayBack } = useReplay();
  await handlePlayBack(lesson('light'));
  expect(replay.value).toBeUndefined();
  expect(tell.tellError.mock.calls.flat()).toEqual(told);
  expect(useClassroomStore().classBoxShow).toBe(isGone);
});

test('only the recording that was wanted last is played, and none after its page was left', async () => {
  const answers = new Map<string, (answer: object) => void>();
  api.getSectionPlaybackInfo.mockImplementation(
    ({ sectionId }: { sectionId: string }) => new Promise((resolve) => answers.set(sectionId, resolve)),
  );
  const { replay, awaited, handlePlayBack, playbackEnd } = useReplay();
  const asked = ['light', 'sound', 'heat'].map((id) => handlePlayBack(lesson(id)));
  answers.get('sound')!(answered(RESULT_CODE.OK, 'sound.mp4'));
  await asked[1];
  expect(replay.value).toBeUndefined();
  expect(awaited.value).toBe('heat');
  playbackEnd();
  answers.get('heat')!(answered(RESULT_CODE.OK, 'heat.mp4'));
  await asked[2];
  expect(replay.value).toBeUndefined();
  expect(awaited.value).toBe('');
});
