import { inject, type InjectionKey } from 'vue';
import { turns } from '@/common/turns';
import { scopedLogger } from '@/framework/renderer';
import type { ClassroomEvents } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';
import type { SettleInPage } from '../../tutor/gate';
import type SettleIn from '../../tutor/SettleIn.vue';

type Gate = InstanceType<typeof SettleIn>['startApplyEvent'];
type Teacher = Awaited<ReturnType<Gate>>;

/** It ends with the person's status as a tutor, or fails and shows what they can do; the home provides it to its pages. */
export const TEACHER_GATE: InjectionKey<Gate> = Symbol('teacher gate');

/** Shows a page of the way to teaching, for somebody whom the service has refused; `isOver`: because their trial is over. */
export const TUTOR_PAGE: InjectionKey<(page: SettleInPage, isOver?: boolean) => void> = Symbol('tutor page');

const log = scopedLogger('teacherGate', 'desk');

/**
 * For what only tutors may do with courses and classes: the others are led through the gate. `resume` is the event that goes
 * on with it for somebody who has begun a trial there.
 */
export function useTeacherGate() {
  const enter = inject(TEACHER_GATE)!;
  const begin = turns();
  return async (work: (teacher: Teacher) => unknown, resume?: keyof ClassroomEvents): Promise<void> => {
    const isCurrent = begin();
    let teacher: Teacher;
    try {
      teacher = await enter();
    } catch {
      log.info('teacher status is abnormal');
      useClassroomStore().eventBeforeApply = resume ?? '';
      return;
    }
    // Whoever presses again while the answer takes its time wants it once.
    if (isCurrent()) await work(teacher);
  };
}
