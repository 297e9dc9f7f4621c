import type { ShallowRef } from 'vue';
import type { TeacherStatus } from '../../../common/records';
import { useClassroomStore } from '../../server/store';
import type SettleIn from '../../tutor/SettleIn.vue';
import { NoEntry } from '../window/closing';

/**
 * The gate before everything that only tutors may do. Whoever is stopped there sees why, and leaves the lesson with it, unless
 * they have begun a trial there.
 */
export function createGate(settleIn: Readonly<ShallowRef<InstanceType<typeof SettleIn> | null>>) {
  let closed: () => void;
  const isClosed = new Promise<void>((resolve) => (closed = resolve));

  return {
    closed: () => closed(),
    async passGate(): Promise<TeacherStatus> {
      const gate = settleIn.value!;
      try {
        return await gate.startApplyEvent();
      } catch (error) {
        if (!gate.isOpen) throw new NoEntry((error as Error).message);
        await isClosed;
        if (!useClassroomStore().isTeacher) throw new NoEntry('');
        return gate.startApplyEvent().catch(({ message }: Error) => {
          throw new NoEntry(message);
        });
      }
    },
  };
}
