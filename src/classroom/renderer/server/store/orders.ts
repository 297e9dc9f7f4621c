/*
 * Keeps the latest orders of a lesson, the raised hands and how far the lesson has come, as
 * actions of the classroom store. Orders are sorted by `cmdType`, and a kind that isn't listed
 * changes nothing.
 */
import type { OrderCommand } from '../../../common/live';
import { componentsStatus, type ClassroomState } from './state';

type Status = ClassroomState['teacherComponentsStatus'];

/** What happens in a lesson beside its discussion: orders, the stage, the lesson's beginning and end. */
export const orderActions = {
  updateOrderContainer(this: ClassroomState, order: OrderCommand): void {
    const isNew = order.status === 'add';
    switch (order.cmdType) {
      case 'mutemessage':
      case 'unmutemessage':
        // Muting and unmuting share one field, so the later order replaces the earlier one.
        this.muteContainer = order;
        break;
      case 'raisehand':
        // Any status but `add` empties the whole list, not just one hand. The counter below isn't
        // lowered: two hands and a clear leave an empty list and a count of 2.
        this.raisehandContainer = isNew ? [...this.raisehandContainer, order] : [];
        if (isNew) this.manyLineOperModel.raiseHand++;
        break;
      case 'streamcontrol':
        this.streamControlContainer = order;
        break;
    }
  },

  deleteRaisehandContainer(this: ClassroomState, userId: string | number): void {
    // Ids come as numbers or texts, so 7 has to match '7'.
    this.raisehandContainer = this.raisehandContainer.filter((order) => String(order.userId) !== String(userId));
  },

  setRaisehandContainerSingle(this: ClassroomState, { uid, userName }: { uid: string; userName: string }): void {
    for (const order of this.raisehandContainer) if (order.userId === uid) order.userName = userName;
  },

  updateTeacherComponentsStatus<Key extends keyof Status>(
    this: ClassroomState,
    { key, value }: { key: Key; value: Status[Key] },
  ): void {
    this.teacherComponentsStatus[key] = value;
  },

  /** The lesson is over for this window. */
  resetBaseData(this: ClassroomState): void {
    const noLesson = { roomId: '', liveId: '', courseId: '', liveCastState: null };
    // Calls the factory for a new object, so no progress of this lesson is carried into the next.
    Object.assign(this, noLesson, { teacherComponentsStatus: componentsStatus() });
  },

  /** Without `type` 1 all earlier notices go. */
  updateMissDeviceType(this: ClassroomState, notice: ClassroomState['missDeviceType'][number]): void {
    // In that case the given notice isn't kept either.
    this.missDeviceType = notice.type === 1 ? [...this.missDeviceType, notice] : [];
  },
};
