import { inject, type InjectionKey } from 'vue';
import { turns } from '@/common/turns';
import { scopedLogger } from '@/framework/renderer';
import { usePageTurns } from '@/ui/pageTurns';
import type { ClassroomEvents } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';
import type { SettleInPage } from '../../tutor/gate';
import type SettleIn from '../../tutor/SettleIn.vue';

type Teacher = Awaited<ReturnType<InstanceType<typeof SettleIn>['startApplyEvent']>>;
type Gate = (isCurrent: () => boolean) => Promise<Teacher>;

/**
 * It ends with the person's status as a tutor, or fails and shows what they can do, if they are still there; the home provides
 * it to its pages.
 */
export const TEACHER_GATE: InjectionKey<Gate> = Symbol('teacher gate');

/** Shows a page of the way to teaching, for somebody whom the service has refused; `isOver`: because their trial is over. */
export const TUTOR_PAGE: InjectionKey<(page: SettleInPage, isOver?: boolean) => void> = Symbol('tutor page');

const log = scopedLogger('teacherGate', 'desk');
/** Of presses in several parts of a page only the last one counts, too. Whoever goes to a search gives it up. */
export const press = turns();

/**
 * For what only tutors may do with courses and classes: the others are led through the gate. `resume` is the event that goes
 * on with it for somebody who has begun a trial there. Whoever has gone on, or presses something else, before the answer comes
 * hears no more of it; `isCurrent` tells `work` of them when it waits itself.
 */
export function useTeacherGate() {
  const enter = inject(TEACHER_GATE)!;
  const begin = usePageTurns();
  return async (work: (teacher: Teacher, isCurrent: () => boolean) => unknown, resume?: keyof ClassroomEvents): Promise<void> => {
    const [isHere, isLast] = [begin(), press()];
    const isCurrent = () => isHere() && isLast();
    let teacher: Teacher;
    try {
      teacher = await enter(isCurrent);
    } catch {
      log.info('teacher status is abnormal');
      if (isCurrent()) useClassroomStore().eventBeforeApply = resume ?? '';
      return;
    }
    if (isCurrent()) await work(teacher, isCurrent);
  };
}
