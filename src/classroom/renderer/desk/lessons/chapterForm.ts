import { getTimeFromDateObject, utcToLocal } from '@/langs/dateTimeUtil';
import type { SectionInfo } from '../../../common/records';

/** A lesson as the person plans it; times are "HH:mm". */
export interface ChapterForm {
  liveName: string;
  liveDate: Date | null;
  startTime: string | null;
  endTime: string | null;
  playBack: boolean;
}

type Planned = Pick<SectionInfo, 'name' | 'startTime' | 'endTime' | 'recordPlayback'>;

export function formOf({ name, startTime, endTime, recordPlayback }: Planned): ChapterForm {
  const [start, end] = [startTime, endTime].map((time) => utcToLocal(time, 'hh:mm')) as [string, string];
  return { liveName: name, liveDate: new Date(startTime), startTime: start, endTime: end, playBack: recordPlayback };
}

/** In UTC. */
function timeOf(date: Date, time: string): string {
  const [hours, minutes] = time.split(':').map(Number);
  return new Date(new Date(date).setHours(hours!, minutes!, 0, 0)).toISOString().replace('.000', '');
}

/** The form's dates and times are there. */
export function plannedIn({ liveName, liveDate, startTime, endTime, playBack }: ChapterForm): Planned {
  const [start, end] = [startTime, endTime].map((time) => timeOf(liveDate!, time!)) as [string, string];
  return { name: liveName, startTime: start, endTime: end, recordPlayback: playBack };
}

/** Why the lesson can't take place then, as the key of a text. `courseEnd`: the last day on which there are lessons. */
export function timeFault({ startTime, endTime }: Planned, courseEnd: string): string | undefined {
  if (endTime <= startTime || Date.parse(startTime) < Date.now()) return 'KVT_Input_StartTimeMoreThanEndTime';
  const [day, lastDay] = [startTime, courseEnd].map((time) => getTimeFromDateObject(new Date(time))) as [number, number];
  return day > lastDay ? 'KVT_Chapter_MaxEndTime' : undefined;
}
