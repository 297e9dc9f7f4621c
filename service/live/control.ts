import type { LiveRequests } from '@/platform/media/common/liveLine';
import type { School } from '../classroom/school';
import { findPerson } from '../control/person';
import type { SharedRecord } from '../record';
import type { Lives } from './lives';

/** What tests can make of live lessons. */
export class LiveControl {
  readonly #record: SharedRecord;
  readonly #lives: Lives;
  readonly #school: School;

  constructor(record: SharedRecord, lives: Lives, school: School) {
    this.#record = record;
    this.#lives = lives;
    this.#school = school;
  }

  /** Ends the lesson for everybody, its tutor too. */
  endLesson(lessonId: string, reason: 'permissionRevoke' | 'userComplain'): void {
    this.#lives.end(this.#lives.open(this.#school.lessons.get(lessonId)!.roomId), reason);
  }

  /** Breaks all streams off and lets no new ones through for so many milliseconds. */
  breakStreams(duration: number): void {
    this.#lives.streams.break(duration);
  }

  /** One person's line breaks, and doesn't come back for so many milliseconds. Streams go on. */
  cutLine(person: string, duration: number): void {
    this.#lives.cutLine(findPerson(this.#record, person).id, duration);
  }

  /** Answers the next requests of this name with the code. */
  refuse(request: keyof LiveRequests, code: number, times = 1): void {
    this.#lives.refusals.add(request, code, times);
  }
}
