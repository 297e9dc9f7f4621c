import { computed } from 'vue';
import { useAskAgain } from '@/ui/askAgain';
import { PLAYBACK_STATUS, RESULT_CODE, type SectionInfo } from '../../../common/records';
import { api } from '../../server/api';

/** While the page shows lessons whose video is being made, it finds out by itself what has become of it. */
export function followVideos(lessons: () => readonly SectionInfo[], made: (lesson: SectionInfo) => void): void {
  const awaited = computed(() => lessons().filter(({ playbackStatus }) => playbackStatus === PLAYBACK_STATUS.IN_THE_MAKING));

  async function look(): Promise<void> {
    for (const { id } of awaited.value) {
      const answer = await api.getSection(id).catch(() => undefined);
      if (answer?.result.resultCode !== RESULT_CODE.OK) continue;
      if (answer.data.playbackStatus !== PLAYBACK_STATUS.IN_THE_MAKING) made(answer.data);
    }
  }
  useAskAgain(() => awaited.value.length > 0, look);
}
