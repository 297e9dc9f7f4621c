import { MAIN_WINDOW, WINDOW_KIND } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';
import type { ToolletCall, ToolletDescriptor, ToolletMessage, ToolletNotice, ToolletReply } from './toollets';

const LESSON = [WINDOW_KIND.CLASSROOM];
const LESSON_AND_DESK = [...LESSON, ...MAIN_WINDOW];

/** A lesson as the desk opens it. */
export interface CourseRecord {
  /** "student" attends; anything else teaches. */
  role?: string;
  /** The lesson's. */
  id?: string;
  seriesId?: string;
  liveroomId?: string;
  status?: number;
  /** `CourseType` of its course, by either name. */
  courseType?: number;
  type?: number;
  displayId?: string;
  [field: string]: unknown;
}

/** Messages from a window to the controller. */
export const CLASSROOM_MAIN_EVENTS = {
  /** Opens the classroom. The text is JSON of a `CourseRecord`, which the window's page finds as `handed.course`. */
  OPEN: channel<[course: string]>('classroom-open', MAIN_WINDOW),
  /** The classroom's page is there: its window is shown. */
  MOUNTED: channel('classroom-mounted', LESSON),
  CLOSE: channel('classroom-close', LESSON_AND_DESK),
  /** Minimises the sender's window while the teacher shares the screen, and brings it back. */
  HIDE: channel('classroom-hide', LESSON),
  SHOW: channel('classroom-show', LESSON),
  FOCUS_MAIN: channel('classroom-focus-main', LESSON),
  /** Tools that the teacher can open. */
  TOOL_LIST: channel<[tools: ToolletDescriptor[]]>('toollet-list', LESSON),
  /** The live room's chat group, for usage events; empty without one. */
  CLASS_ID: channel<[classId: string]>('toollet-class-id', LESSON),
  OPEN_TOOL: channel<[toolId: string]>('toollet-open', LESSON),
  /** What became of a tool's message. */
  TOOL_REPLY: channel<[reply: ToolletReply]>('toollet-reply', LESSON),
  /** A student's message for the teacher's tool. */
  STUDENT_MESSAGE: channel<[message: ToolletMessage]>('toollet-student-message', LESSON),
} as const;

/** Notices of the controller to the classroom window. */
export const CLASSROOM_EVENTS = {
  /** The person wants to leave: the page asks, and then sends its request to close. */
  EXIT: channel('classroom-exit'),
  /** The lesson is over for this window, which closes in a moment. */
  CLOSING: channel('classroom-closing'),
  NICKNAME_CHANGED: channel('classroom-nickname-changed'),
  /** A tool's message for the students. */
  TOOL_MESSAGE: channel<[message: ToolletMessage]>('toollet-message'),
  TOOL_FAILED: channel('toollet-failed'),
} as const;

/** Messages to the main window, most of them from the classroom through the controller. */
export const DESK_EVENTS = {
  ALREADY_OPEN: channel('classroom-already-open', LESSON_AND_DESK),
  /** The person is no longer on the way into a lesson. */
  LOADED: channel('classroom-loaded', LESSON_AND_DESK),
  SHOW_STATISTICS: channel<[request: unknown]>('classroom-show-statistics', LESSON_AND_DESK),
  REFRESH_COURSES: channel('classroom-refresh-courses', LESSON_AND_DESK),
  CLOSE_DIALOGS: channel('classroom-close-dialogs', LESSON_AND_DESK),
  START_VERIFICATION: channel('classroom-start-verification', LESSON_AND_DESK),
  SUPPLEMENT_INFORMATION: channel('classroom-supplement-information', LESSON_AND_DESK),
  /** The lessons of today have changed; also from the desk's own course list. */
  CLASS_DATA_CHANGED: channel('classroom-data-changed', LESSON_AND_DESK),
} as const;

/** Between a tool's window and the controller. */
export const TOOLLET_CALL = channel<[call: ToolletCall]>('toollet-call', [WINDOW_KIND.TOOLLET]);
export const TOOLLET_NOTICE = channel<[notice: ToolletNotice]>('toollet-notice');
