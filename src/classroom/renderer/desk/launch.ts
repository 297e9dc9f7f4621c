import { onScopeDispose, ref } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { CLASSROOM_MAIN_EVENTS, DESK_EVENTS, type CourseRecord } from '../../common/messages';
import { LESSON_STATUS, RESULT_CODE, type SectionInfo, type SeriesInfo } from '../../common/records';
import { api } from '../server/api';
import { classroomEventBus } from '../server/eventBus';
import { succeeded } from '../server/secondTry';
import { useClassroomStore } from '../server/store';
import { earlyNotice, earlyNoticeToday, isInOtherChannel } from './mayOpen';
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

/**
 * Begins to open a lesson, if it can be entered now; the person is told why not. One that seems too early may have been moved
 * since the page was opened.
 */
async function begin<Known extends { id?: string; startTime: string | number }>(
  known: Known,
  earlyNoticeFor: (startTime: string | number) => string | undefined,
): Promise<Known | undefined> {
  if (isTryLive() || isInOtherChannel()) return undefined;
  setTryLive(true);
  wanted.value = known.id;
  if (earlyNoticeFor(known.startTime) === undefined) return known;
  const answer = await api.getSection(known.id!).catch(() => undefined);
  const lesson = succeeded(answer) ? { ...known, startTime: answer.data.startTime } : known;
  const notice = earlyNoticeFor(lesson.startTime);
  if (notice !== undefined) toast(notice);
  else if (!isInOtherChannel()) return lesson;
  setTryLive(false);
  return undefined;
}

/** Opens one of today's lessons. */
export async function openGoClass(known: DeskScheduleItem): Promise<void> {
  const lesson = await begin(known, (startTime) => earlyNoticeToday(startTime, known.earlyEnterMaxTime));
  if (lesson) open(lesson);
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
  const section = await begin(known, earlyNotice);
  if (!section) return;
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
