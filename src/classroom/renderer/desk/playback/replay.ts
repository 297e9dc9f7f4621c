import { shallowRef } from 'vue';
import { RESULT_CODE, type SectionInfo } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';
import { api } from '../../server/api';
import { useClassroomStore } from '../../server/store';

export interface Replay {
  playUrl: string;
  section: SectionInfo;
}

/** The recorded lesson that a page plays. */
export function useReplay() {
  const replay = shallowRef<Replay>();

  async function handlePlayBack(section: SectionInfo): Promise<void> {
    replay.value = undefined;
    const { id: sectionId, playbackFileId } = section;
    const answer = await api.getSectionPlaybackInfo({ sectionId, playbackFileId }).catch(() => undefined);
    if (!answer) return tellOffline();
    const { result, playUrl } = answer;
    if (result.resultCode === RESULT_CODE.OK && playUrl) replay.value = { playUrl, section };
    else if (result.resultCode === RESULT_CODE.LESSON_GONE) tellError('KVT_Liveportal_CourseDelete_Done');
    else useClassroomStore().classBoxShow = true;
  }

  return { replay, handlePlayBack, playbackEnd: () => (replay.value = undefined) };
}
