/*
 * Sums milliseconds per number of students on air, closing a span whenever that number changes,
 * and starts afresh after each report.
 */
import { watch } from 'vue';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';

/** Counts for how long how many students are on the stage. */
export function createStageTimes() {
  const store = useClassroomStore();
  const times = new Map<number, number>();
  let since = Date.now();

  function count(students: number): void {
    const now = Date.now();
    // The span belongs to the count before the change: going from 2 to 3 adds to 2. An empty stage
    // adds nothing.
    if (students) times.set(students, (times.get(students) ?? 0) + now - since);
    since = now;
  }
  watch(
    () => store.livePortOn.size,
    (_now, before) => count(before),
    { flush: 'sync' },
  );

  return {
    report(roomId: string): void {
      count(store.livePortOn.size);
      classroomReporter.reportManyPeopleTime(times, roomId);
      times.clear();
    },
  };
}
