import type { Page } from 'puppeteer-core';
import { CLASSROOM_MAIN_EVENTS } from '@/classroom/common/messages';
import type { Lesson } from '../../service/classroom/school';
import type { Client } from './client';
import { send } from './messages';

/** Routes of the lesson's window. */
export const LESSON_ROUTES = { creator: '/classroomWindow/teacher/Port', student: '/classroomWindow/student/StudentHome' };

/** Opens a lesson as the desk does it. */
export async function openLesson(client: Client, role: keyof typeof LESSON_ROUTES, lesson: Lesson): Promise<Page> {
  const { id, roomId: liveroomId, courseId: seriesId } = lesson;
  const record = { id, liveroomId, seriesId, role, courseType: 1, status: 1 };
  await send(client.main, CLASSROOM_MAIN_EVENTS.OPEN, JSON.stringify(record));
  return client.window(LESSON_ROUTES[role]);
}
