import type { SeriesInfo } from '../../../common/records';
import type { ClassroomState } from './state';

/** Trail, application and drafts of the desk. */
export const deskActions = {
  /** A path that is in the trail already becomes its end. */
  addBreadcrumb(this: ClassroomState, item: ClassroomState['breadcrumbList'][number]): void {
    const at = this.breadcrumbList.findIndex(({ path }) => path === item.path);
    if (at < 0) this.breadcrumbList.push(item);
    else this.breadcrumbList.splice(at + 1);
  },

  clearBreadcrumb(this: ClassroomState): void {
    this.breadcrumbList = [];
  },

  updatedApplyCondition(this: ClassroomState, conditions: Partial<ClassroomState>): void {
    Object.assign(this, conditions);
  },

  /** The course whose lesson or replay is open now. */
  openSeries(this: ClassroomState, course: SeriesInfo): void {
    this.currentSeriesInfo = course;
    this.currentSeriesId = course.id;
    this.roleInCurrentSeries = course.role;
  },

  updateSelectDraftEditType(this: ClassroomState, isChanged: boolean): void {
    this.selectDraftInfo.draftStatu = isChanged;
  },

  /** Prepares the next course from this one. */
  addDraftInfoToList(this: ClassroomState, course: SeriesInfo): void {
    const copy = JSON.parse(JSON.stringify(course)) as SeriesInfo;
    const draft = { ...copy, id: undefined, draftStatu: true, timestamp: Date.now() };
    this.draftList.push(draft);
    this.selectDraftInfo = draft;
  },
};
