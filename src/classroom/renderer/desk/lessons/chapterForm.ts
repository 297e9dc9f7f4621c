import { getStartDate, utcToLocal, whenClocksShow } from '@/langs/dateTimeUtil';
import type { SectionPlan } from '../../../common/records';
import { endOfCourse } from '../courses/lastDay';

/** A lesson as the person plans it: "2027/01/31", "09:15"; empty until there is one. */
export interface ChapterForm {
  liveName: string;
  liveDate: string;
  startTime: string;
  endTime: string;
  playBack: boolean;
}

export function formOf({ name, startTime, endTime, recordPlayback }: SectionPlan): ChapterForm {
  const [start, end] = [startTime, endTime].map((time) => utcToLocal(time, 'hh:mm')) as [string, string];
  return { liveName: name, liveDate: getStartDate(startTime), startTime: start, endTime: end, playBack: recordPlayback };
}

/** In UTC. The computer's clocks show the form's times on its day; `planned`: what the lesson was until now. */
export function plannedIn({ liveName, liveDate, startTime, endTime, playBack }: ChapterForm, planned?: SectionPlan): SectionPlan {
  const known = planned && formOf(planned);
  // It may go on after midnight here, which the form can't say.
  if (known && known.liveDate === liveDate && known.startTime === startTime && known.endTime === endTime) {
    return { name: liveName, startTime: planned.startTime, endTime: planned.endTime, recordPlayback: playBack };
  }
  const timeOf = (time: string, known = '') => new Date(whenClocksShow(liveDate, time, Date.parse(known))).toISOString().replace('.000', '');
  return {
    name: liveName,
    startTime: timeOf(startTime, planned?.startTime),
    endTime: timeOf(endTime, planned?.endTime),
    recordPlayback: playBack,
  };
}

/** Where the choice of the end begins: an hour after the start, if the day is that long. */
export function proposedEnd(startTime: string): string {
  const [hour, minute] = startTime.split(':');
  return hour === '23' ? '23:59' : `${String(Number(hour) + 1).padStart(2, '0')}:${minute}`;
}

/** Why the lesson can't take place then, as the key of a text. `courseEnd`: the last day on which there are lessons. */
export function timeFault({ startTime, endTime }: SectionPlan, courseEnd: string): string | undefined {
  if (endTime <= startTime || Date.parse(startTime) < Date.now()) return 'KVT_Input_StartTimeMoreThanEndTime';
  return Date.parse(startTime) >= endOfCourse(courseEnd) ? 'KVT_Chapter_MaxEndTime' : undefined;
}
