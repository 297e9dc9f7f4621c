import type { GroupInfo } from '@/common/socialNetwork';
import type { ClassMember } from '../../server/api/classes';

/* What the pages of classes tell each other. */

declare module '../../server/eventBus' {
  interface ClassroomEvents {
    /** The person wants to make a class, or goes on with it after they have become a tutor. */
    'create-class': [];
    /** A class or its people have changed: the list is fetched again. */
    'refresh-class-list': [];
  }
}

declare module '@/framework/common/events' {
  interface BusEvents {
    /** The creator of a class wants more people in it. */
    'create-class-addMember': [schoolClass: { classId: string; group: GroupInfo }, members: readonly ClassMember[]];
  }
}
