import { onDeactivated, onScopeDispose, ref, shallowRef } from 'vue';
import { turns } from '@/common/turns';
import { RESULT_CODE, type Answer, type SectionInfo } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';
import { api } from '../../server/api';
import { useClassroomStore } from '../../server/store';

export interface Replay {
  playUrl: string;
  section: SectionInfo;
}

/** Where the lesson's recording is, if there is one. Nothing when no answer came. */
export const findRecording = ({ id: sectionId, playbackFileId }: SectionInfo) =>
  api.getSectionPlaybackInfo({ sectionId, playbackFileId }).catch(() => undefined);

/** Why there is nothing to be played. */
export function tellNoRecording(answer: Answer | undefined): void {
  if (!answer) return tellOffline();
  const store = useClassroomStore();
  switch (Number(answer.result.resultCode)) {
    case RESULT_CODE.LESSON_GONE:
      return tellError('KVT_Liveportal_CourseDelete_Done');
    // The lesson is there, and no video of it.
    case RESULT_CODE.OK:
    case RESULT_CODE.COURSE_GONE:
      store.classBoxShow = true;
      return;
    default:
      // Some refusals show the box by themselves.
      if (!store.classBoxShow) tellError('KVT_Liveportal_SysError');
  }
}

/** The recorded lesson that a page plays. */
export function useReplay() {
  const replay = shallowRef<Replay>();
  /** Id of the lesson whose recording is being asked for. */
  const awaited = ref('');
  const begin = turns();

  async function handlePlayBack(section: SectionInfo): Promise<void> {
    playbackEnd();
    const isCurrent = begin();
    awaited.value = section.id;
    const answer = await findRecording(section);
    if (!isCurrent()) return;
    awaited.value = '';
    if (answer?.playUrl) replay.value = { playUrl: answer.playUrl, section };
    else tellNoRecording(answer);
  }

  /** Also of one that was asked for and hasn't begun. */
  function playbackEnd(): void {
    begin();
    awaited.value = '';
    replay.value = undefined;
  }

  onDeactivated(() => replay.value || playbackEnd());
  onScopeDispose(playbackEnd);

  return { replay, awaited, handlePlayBack, playbackEnd };
}
