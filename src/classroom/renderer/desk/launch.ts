import { onScopeDispose, ref } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { CLASSROOM_MAIN_EVENTS, DESK_EVENTS, type CourseRecord } from '../../common/messages';
import { LESSON_STATUS, RESULT_CODE, type SectionInfo, type SeriesInfo } from '../../common/records';
import { api } from '../server/api';
import { classroomEventBus } from '../server/eventBus';
import { useClassroomStore } from '../server/store';
import { earlyEntry, isBeforeEntry, isEarly, isEnterClassEarly, isInOtherChannel } from './mayOpen';
import type { DeskScheduleItem } from './tab/deskLayout';

declare module '../server/eventBus' {
  interface ClassroomEvents {
    /** The tutor is on trial, and as many people as may come are in the lesson. */
    'show-trial-overrun': [];
  }
}

const log = scopedLogger('launch', 'desk');

/** True from the request to open a lesson until its page loads: in that time no other one can be opened. */
const isTryLive = () => useClassroomStore().teacherComponentsStatus.isTryLive;
const setTryLive = (value: boolean) => useClassroomStore().updateTeacherComponentsStatus({ key: 'isTryLive', value });

/** Id of the lesson that was to be opened last. */
const wanted = ref<string>();

/** Its button shows that the press counts. */
export const isOpening = ({ id }: Pick<SectionInfo, 'id'>) => isTryLive() && wanted.value === id;

const open = (record: CourseRecord) => runtime.send(CLASSROOM_MAIN_EVENTS.OPEN, JSON.stringify(record));

const begin = (id: string | undefined) => {
  setTryLive(true);
  wanted.value = id;
};

/** For one that seems too early: it may have been moved since the page was opened. Nothing if the person is in a meeting by then. */
async function asItIsNow<Known extends { id?: string; startTime: string | number }>(lesson: Known): Promise<Known | undefined> {
  begin(lesson.id);
  const answer = await api.getSection(lesson.id!).catch(() => undefined);
  setTryLive(false);
  if (isInOtherChannel()) return undefined;
  return answer?.result.resultCode === RESULT_CODE.OK ? { ...lesson, startTime: answer.data.startTime } : lesson;
}

/** Opens one of today's lessons. */
export async function openGoClass(known: DeskScheduleItem): Promise<void> {
  if (isTryLive() || isInOtherChannel()) return;
  const lesson = isEarly(known.startTime, known.earlyEnterMaxTime || Infinity) ? await asItIsNow(known) : known;
  if (!lesson || isBeforeEntry(lesson.startTime, lesson.earlyEnterMaxTime)) return;
  begin(lesson.id);
  open(lesson);
}

/** What the button says that leads into an open lesson. */
export function beginLabel({ status }: Pick<SectionInfo, 'status'>, isOwn: boolean): string {
  if (!isOwn) return i18n.t('KVT_Liveportal_stuJoinCourse');
  return i18n.t(status === LESSON_STATUS.IN_PROGRESS ? 'KVT_Liveportal_stuGoClass' : 'KVT_BeginClass');
}

/** Opens a lesson of a course. Who doesn't teach it joins it first, so that a full one opens no window. */
export async function handleBeginClass(
  known: SectionInfo,
  { role, type, displayId }: Pick<SeriesInfo, 'role' | 'type' | 'displayId'>,
): Promise<void> {
  if (isInOtherChannel() || isTryLive()) return;
  const section = isEarly(known.startTime, earlyEntry()) ? await asItIsNow(known) : known;
  if (!section || isEnterClassEarly(section.startTime)) return;
  begin(section.id);
  // Meanwhile the person may have gone to a meeting.
  if (role !== 'creator' && (!(await hasJoined(section.id)) || isInOtherChannel())) return setTryLive(false);
  open({ ...section, role: role === 'creator' ? role : 'student', type, displayId });
}

/** Only a full lesson counts as a refusal: the lesson's window tells of all others. */
async function hasJoined(sectionId: string): Promise<boolean> {
  try {
    const { resultCode } = (await api.joinSection({ sectionId })).result;
    if (Number(resultCode) !== RESULT_CODE.LESSON_FULL) return true;
    log.error('The lesson is full');
    classroomEventBus.emit('show-trial-overrun');
  } catch (error) {
    log.error('The lesson can not be joined:', error);
    toast(i18n.t('KVT_Liveportal_GetRoomInfoError'), 'error');
  }
  return false;
}

/** What the controller says to a request to open a lesson; for the pages on which one can be opened. */
export function useLaunchNotices(): void {
  for (const end of [
    runtime.on(DESK_EVENTS.ALREADY_OPEN, () => toast(i18n.t('KVT_CourseIsInProgress'))),
    runtime.on(DESK_EVENTS.LOADED, () => setTryLive(false)),
  ]) {
    onScopeDispose(end);
  }
}
