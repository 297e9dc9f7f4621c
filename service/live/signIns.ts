/*
 * Lets a tutor start a timed sign-in, has students answer it, and gives the outcome as a state or
 * as a sheet. Each operation first finds the caller's room and lesson through `find` or
 * `findAsTutor`, so requests don't name a lesson. The sign-ins are kept by `school.signIns`, and
 * only the timers live here. Whether a sign-in is running goes by its finish time; the timer just
 * tells the students that it is over.
 */
import { CALL_ROLL_CODE, RESULT_CODE } from '@/classroom/common/records';
import type { Call, Operations } from '../classroom/call';
import type { SignIn } from '../classroom/school';
import { makeSheet } from '../classroom/sheets';
import { textsIn } from '../langs';
import { Refusal } from '../refusal';
import type { Lives } from './lives';
import type { Place, Room } from './room';

const CALL_ROLL = '/edu/edge/ecocs/v1/callRoll';

/** Seconds. */
const DURATIONS = [30, 60, 90];
const MOST_IN_A_LESSON = 10;

const HEADINGS = ['sheet.name', 'sheet.ownAccount', 'sheet.signedInAt'] as const;

/** Such as "2026-12-21 18:30:05", which every spreadsheet program takes for a time. */
const writtenTime = (time: number) => new Date(time).toLocaleString('sv-SE');

/**
 * Goes by the clock alone, so an answer that comes after the finish time is refused even if the
 * timer is late.
 */
const isRunning = ({ finishTime }: SignIn) => finishTime > Date.now();

/** Those who are meant to be there. */
function studentsOf({ school }: Call, lessonId: string): string[] {
  const { courseId } = school.lessons.get(lessonId)!;
  const { classId, creatorId } = school.courses.get(courseId)!;
  // With a class its members count, whether they have come or not. Without one only those who
  // attended can be known, and the course's creator is taken out.
  return classId ? school.classes.studentIds(classId) : school.lessons.attendees(lessonId).filter((id) => id !== creatorId);
}

/** Tutors ask who is there, and students answer. The lesson is the one that the asking person is in. */
export function signInOperations(lives: Lives): Operations {
  // The timers of running sign-ins by their id, so that an early end can stop them.
  const ends = new Map<string, NodeJS.Timeout>();

  /** Goes by the newest place that has a line: others are kept for a while, also in lessons that are over. */
  function find({ school, userId }: Call): { room: Room; place: Place; lessonId: string } {
    const found = lives.all.flatMap((room) => {
      const place = room.ofUser(userId);
      const lesson = place && school.lessons.ofRoom(room.id);
      return lesson ? [{ room, place, lessonId: lesson.id }] : [];
    });
    // A place with a line goes first, and among equals the higher uid. With uid 7 without a line
    // and uid 3 with one, the first difference is 1 - 0 for the 7, so 3 wins although it is older.
    const [best] = found.sort(({ place: a }, { place: b }) => Number(!a.line) - Number(!b.line) || b.uid - a.uid);
    if (!best) throw new Refusal(CALL_ROLL_CODE.NO_LIVE_ROOM, 'The user is in no lesson');
    return best;
  }

  function findAsTutor(call: Call) {
    const found = find(call);
    if (!found.place.isTutor) throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'This is for the tutor');
    return found;
  }

  /** The one that the call names, in this lesson. */
  function signInOf(call: Call, lessonId: string): SignIn {
    const signIn = call.school.signIns.get(call.text('id'));
    // An unknown id gives undefined here, which differs from any lesson's id, so it is refused
    // just like a sign-in of another lesson.
    if (signIn?.lessonId !== lessonId) throw new Refusal(CALL_ROLL_CODE.GONE, 'There is no such sign-in');
    return signIn;
  }

  function runningSignInOf(call: Call, lessonId: string): SignIn {
    const signIn = signInOf(call, lessonId);
    if (!isRunning(signIn)) throw new Refusal(CALL_ROLL_CODE.FINISHED, 'The sign-in has ended');
    return signIn;
  }

  function tellStudents(room: Room, action: 'START' | 'STOP', callRollId: string): void {
    const data = JSON.stringify({ command: 'instruction', attr: { type: 'callroll', action, notification: { callRollId } } });
    for (const place of room.places) if (!place.isTutor) place.hear(['onAppDataNotify', { data }]);
  }

  // Serves both the timer and the tutor's early end. Without clearing the timer, students would
  // hear STOP a second time after an early end.
  function end(room: Room, id: string): void {
    clearTimeout(ends.get(id));
    ends.delete(id);
    tellStudents(room, 'STOP', id);
  }

  return {
    [`POST ${CALL_ROLL}`](call) {
      const { room, lessonId } = findAsTutor(call);
      const { signIns } = call.school;
      const earlier = signIns.of(lessonId);
      if (earlier.some(isRunning)) throw new Refusal(CALL_ROLL_CODE.RUNNING, 'A sign-in is running');
      if (earlier.length >= MOST_IN_A_LESSON) throw new Refusal(CALL_ROLL_CODE.LIMIT_REACHED, 'There were too many sign-ins');
      const duration = Number(call.text('duration'));
      // A value that is no number becomes NaN, which isn't in the list, so it is refused too.
      if (!DURATIONS.includes(duration)) throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'No sign-in takes so long');
      const { id } = signIns.start(lessonId, duration * 1000);
      tellStudents(room, 'START', id);
      // The timer runs as long as the sign-in itself, 30 seconds being 30,000 milliseconds.
      // `unref` keeps it from holding up the end of the process.
      ends.set(id, setTimeout(() => end(room, id), duration * 1000).unref());
      return { callRollId: id };
    },

    [`GET ${CALL_ROLL}/last`](call) {
      const { room, lessonId } = find(call);
      const last = call.school.signIns.of(lessonId).at(-1);
      if (!last) return { status: 0 };
      const students = studentsOf(call, lessonId);
      const state = { callRollId: last.id, totalCount: students.length, respondedCount: last.userIds.length };
      if (isRunning(last)) {
        // Rounded up: 29,400 milliseconds left are shown as 30.
        return { status: 1, ongoingCallRoll: { ...state, leftTime: Math.ceil((last.finishTime - Date.now()) / 1000) } };
      }
      // Whoever has no place in the room gives undefined here and isn't counted, nor is anybody
      // who is away.
      const onlineCount = students.filter((id) => room.ofUser(id)?.isAway === false).length;
      return { status: 2, finishedCallRoll: { ...state, onlineCount, finishTime: new Date(last.finishTime).toISOString() } };
    },

    [`DELETE ${CALL_ROLL}/:id`](call) {
      const { room, lessonId } = findAsTutor(call);
      const { id } = runningSignInOf(call, lessonId);
      // Finished before the students are told, so that whoever hears STOP finds it over.
      call.school.signIns.finish(id);
      end(room, id);
      return {};
    },

    [`POST ${CALL_ROLL}/:id/respond`](call) {
      const { lessonId } = find(call);
      const { id } = runningSignInOf(call, lessonId);
      // `find` lets the tutor through as well, and with a class also people who aren't in it.
      if (!studentsOf(call, lessonId).includes(call.userId)) throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'This is for students');
      call.school.signIns.answer(id, call.userId);
      return {};
    },

    [`GET ${CALL_ROLL}/:id/result`](call) {
      const { lessonId } = findAsTutor(call);
      // This takes a running sign-in too, and then gives the answers so far.
      const times = call.school.signIns.answerTimes(signInOf(call, lessonId).id);
      const { accounts } = call.context.record;
      const rows = studentsOf(call, lessonId).map((userId) => {
        const { nickname, name } = accounts.get(userId)!;
        const time = times.get(userId);
        // The order must match `HEADINGS`. Whoever hasn't answered keeps a row, with an empty
        // time.
        return [nickname, name, time ? writtenTime(time) : ''];
      });
      const texts = textsIn(call.language);
      return makeSheet([HEADINGS.map((heading) => texts[heading]), ...rows]);
    },
  };
}
