import type { SectionEditMode, ValueOf } from '../../../common/classroomEnums';
import type { SeriesInfo } from '../../../common/records';

/* What the pages of courses and lessons tell each other. */

declare module '../../server/eventBus' {
  interface ClassroomEvents {
    /** The person wants to make a course, or goes on with it after they have become a tutor. */
    'create-course': [];
    /** The person wants to change the store's current course, or the open draft. */
    'edit-course-event': ['edit' | 'draft'];
    /** The person wants to make or change a lesson of the store's current course, or of the open draft. */
    'create-chapter': [mode: ValueOf<typeof SectionEditMode>];
    /** The store's newest draft is a copy of a course: it is opened. */
    'add-new-draft': [];
    /** The open course has changed: its page fetches it again. */
    'refresh-course-info': [];
    /** The service doesn't have the course any more. */
    'course-gone': [id: string];
    /** A course has come or gone: the list is fetched again. `isNew`: it is open already. */
    'class-infor-to-course': [isNew?: boolean];
    'show-course-details-dialog': [course: SeriesInfo];
  }
}
