import type { CourseType, ValueOf } from './classroomEnums';

/** What every answer of the classroom's server bears. */
export interface Result {
  /** 0: done. */
  resultCode: number;
  resultDesc: string;
}

export interface Answer {
  result: Result;
}

/** Result codes that client and server agree on, beside those of `classroomEnums`. */
export const RESULT_CODE = {
  OK: 0,
  /** The access token is missing or too old. */
  TOKEN_EXPIRED: 875036935,
  NOT_ALLOWED: -65533,
  LESSON_GONE: 1076105224,
  COURSE_GONE: 1076105991,
  /** Whoever teaches it is on trial, and no more people may come. */
  LESSON_FULL: 1076105990,
  /** Whoever wants to teach must complete their application first. */
  NOT_APPROVED: 1076166408,
  /** The person may not teach any more, or not yet. */
  TUTOR_INACTIVE: 1076166405,
  /** There are as many of these as there may be: courses, lessons of one, drafts. */
  LIMIT_REACHED: 1076101121,
  /** The draft has more lessons than a course may have. */
  TOO_MANY_LESSONS: 1076101379,
  NAME_REFUSED: 1076105728,
  /** One of the course's lessons is going on. */
  COURSE_LIVE: 1076105730,
} as const;

/** Result codes of sign-ins. */
export const CALL_ROLL_CODE = {
  RUNNING: 1076107008,
  /** As many as one lesson may have. */
  LIMIT_REACHED: 1076107012,
  /** The person is in no lesson. */
  NO_LIVE_ROOM: 1076367361,
  FINISHED: 1076369153,
  GONE: 1076369154,
} as const;

/** Result codes of classes. */
export const CLASS_CODE = {
  GONE: 1076105223,
  NAME_REFUSED: 1076105984,
  /** As many classes as one person may have, by either name. */
  LIMIT_REACHED: 1076105221,
  TOO_MANY: 1076101123,
  /** Nobody can join by this number. */
  NOT_FOUND: 1076106240,
  /** The class can't be disbanded while a lesson is going on. */
  DISBAND_LIVE: 1076105986,
  /** Nobody can leave the class while a lesson is going on. */
  QUIT_LIVE: 1076106241,
  FULL: 1076105218,
  /** The sheet names nobody. */
  EMPTY_SHEET: 1076106004,
  /** The tutor's application isn't decided yet. */
  UNDER_REVIEW: 1076166403,
  /** The tutor's certificate is missing. */
  NO_CERTIFICATE: 1076166416,
  /** The tutor's trial is over. */
  TRIAL_OVER: 1076166421,
} as const;

/** The agreement that tutors sign, by its number. */
export const TUTOR_AGREEMENT = 312;

/** Whether somebody may teach. */
export interface TeacherStatus {
  /** -1 never applied, 0 refused, 1 approved, 2 under review. */
  approveStatus: number;
  /** 1: on trial. */
  trialStatus: number;
  /** 0 disabled, 1 enabled, 2 the trial is offered again. */
  enableStatus: number;
}

/** "creator" has made the class, "teacher" leads it, too. */
export type ClassRole = 'creator' | 'teacher' | 'student';

/** "creator" teaches the course, everybody else attends it. */
export type CourseRole = 'creator' | 'student';

/** `status` of a lesson; courses know the first and the third one only. */
export const LESSON_STATUS = { NOT_STARTED: 1, IN_PROGRESS: 2, ENDED: 3, SUSPENDED: 4 } as const;

/** `playbackStatus` of a lesson: whether there is a video of it. */
export const PLAYBACK_STATUS = { NONE: 0, IN_THE_MAKING: 1, READY: 2 } as const;

/** A course. Times are UTC texts. */
export interface SeriesInfo {
  id: string;
  name: string;
  /** The number by which people find an open course. */
  displayId: string;
  type: ValueOf<typeof CourseType>;
  role: CourseRole;
  status: number;
  startTime: string;
  /** The midnight with which the last day begins. */
  endTime: string;
  /** One class; none for an open course. */
  audienceClassList: { classId: string; className: string }[];
  sectionList?: SectionInfo[];
}

/** What a tutor says of a course. */
export type SeriesPlan = Pick<SeriesInfo, 'name' | 'type' | 'endTime' | 'audienceClassList'>;

/** A lesson of a course. Times are UTC texts. */
export interface SectionInfo {
  id: string;
  name: string;
  seriesId: string;
  seriesName: string;
  startTime: string;
  endTime: string;
  status: number;
  liveroomId: string;
  recordPlayback: boolean;
  playbackStatus: number;
  playbackFileId: string;
  /** Students who have been there. */
  viewerCount: number;
}

/** What its tutor says of it. */
export type SectionPlan = Pick<SectionInfo, 'name' | 'startTime' | 'endTime' | 'recordPlayback'>;

/** What whoever goes into a lesson is told of it. */
export interface SectionEntry extends Pick<SectionInfo, 'name' | 'recordPlayback' | 'startTime' | 'endTime'> {
  /** Who teaches it. */
  ownerId: string;
}

/** The figures of a lesson. Times are UTC texts. */
export interface SectionStatistics extends Pick<SectionInfo, 'name' | 'startTime' | 'endTime' | 'viewerCount'> {
  type: SeriesInfo['type'];
  role: CourseRole;
  /** The tutor's name. */
  nickname: string;
  /** Students who have answered a sign-in; -1 where there was none. */
  signinCount: number;
  /** 0 while it can still be seen who they were. */
  recordStatus: number;
}
