import { CourseType } from '@/classroom/common/classroomEnums';
import { LESSON_STATUS, PLAYBACK_STATUS, type SectionEntry, type SectionInfo, type SeriesInfo } from '@/classroom/common/records';
import { isAfter, statusOf, type Course, type Lesson, type School } from './school';

export const utc = (time: number) => new Date(time).toISOString();

/** The course as the user sees it, without its lessons. */
export function describeCourse({ classes, courses }: School, course: Course, userId: string): SeriesInfo {
  const { id, name, displayId, classId, startTime, lastDay } = course;
  const schoolClass = classId === null ? undefined : classes.get(classId);
  return {
    id,
    name,
    displayId,
    type: schoolClass ? CourseType.CLASS_COURSE : CourseType.PUBLIC_COURSE,
    role: courses.roleOf(course, userId),
    status: isAfter(course) ? LESSON_STATUS.ENDED : LESSON_STATUS.NOT_STARTED,
    startTime: utc(startTime),
    endTime: utc(lastDay),
    audienceClassList: schoolClass ? [{ classId: schoolClass.id, className: schoolClass.name }] : [],
  };
}

export function describeLesson({ courses, lessons, recordings }: School, course: Course, lesson: Lesson): SectionInfo {
  const tutorIds = courses.tutorIds(course);
  const recording = recordings.of(lesson.id);
  return {
    id: lesson.id,
    name: lesson.name,
    seriesId: course.id,
    seriesName: course.name,
    startTime: utc(lesson.startTime),
    endTime: utc(lesson.endTime),
    status: statusOf(lesson),
    liveroomId: lesson.roomId,
    recordPlayback: lesson.isRecorded,
    playbackStatus: recording?.status ?? PLAYBACK_STATUS.NONE,
    playbackFileId: recording?.fileId ?? '',
    viewerCount: lessons.attendees(lesson.id).filter((userId) => !tutorIds.includes(userId)).length,
  };
}

export function describeEntry(ownerId: string, { name, startTime, endTime, isRecorded }: Lesson): SectionEntry {
  return { name, ownerId, recordPlayback: isRecorded, startTime: utc(startTime), endTime: utc(endTime) };
}
