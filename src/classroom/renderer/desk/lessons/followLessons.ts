import { computed } from 'vue';
import { useAskAgain } from '@/ui/askAgain';
import { now } from '@/ui/today';
import { LESSON_STATUS, PLAYBACK_STATUS, RESULT_CODE, type SectionInfo } from '../../../common/records';
import { api } from '../../server/api';

/** What changes by itself: a lesson ends, though not always as planned, and its video is made. */
const isAboutToChange = ({ status, endTime, playbackStatus }: SectionInfo) =>
  playbackStatus === PLAYBACK_STATUS.IN_THE_MAKING || (status < LESSON_STATUS.ENDED && Date.parse(endTime) <= now.value);

/** While the page shows lessons, it finds out by itself what has become of them. */
export function followLessons(lessons: () => readonly SectionInfo[], changed: (lesson: SectionInfo) => void): void {
  const awaited = computed(() => lessons().filter(isAboutToChange));

  async function look(): Promise<void> {
    for (const { id, status, playbackStatus } of awaited.value) {
      const answer = await api.getSection(id).catch(() => undefined);
      if (answer?.result.resultCode !== RESULT_CODE.OK) continue;
      if (answer.data.status !== status || answer.data.playbackStatus !== playbackStatus) changed(answer.data);
    }
  }
  useAskAgain(() => awaited.value.length > 0, look);
}
