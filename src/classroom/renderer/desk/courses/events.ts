import type { SectionEditMode, ValueOf } from '../../../common/classroomEnums';
import type { SectionInfo, SeriesInfo } from '../../../common/records';
import type { SeriesDraft } from '../../server/store';

/* What the pages of courses and lessons tell each other. */

/** What the form for a lesson is about. */
export interface SectionEdit {
  mode: ValueOf<typeof SectionEditMode>;
  /** The lesson's course or draft. */
  course: SeriesDraft;
  /** None for a new lesson. */
  section?: SectionInfo;
}

declare module '../../server/eventBus' {
  interface ClassroomEvents {
    /** The person wants to make a course, or goes on with it after they have become a tutor. */
    'create-course': [];
    /** The person wants to change a course, or the open draft. */
    'edit-course-event': [mode: 'edit' | 'draft', course: SeriesDraft];
    /** The person wants to make or change a lesson. */
    'create-chapter': [edit: SectionEdit];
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
