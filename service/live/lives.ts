import type { ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import { LESSON_STATUS } from '@/classroom/common/records';
import { END_REASON } from '@/platform/media/common/lives';
import { CLIENT_CLOSE } from '@/platform/socket/common/line';
import type { School } from '../classroom/school';
import type { ServiceContext } from '../context';
import { RecordedLessons } from './recordings';
import { LiveRecord } from './record';
import { Refusals } from './refusals';
import { Room, type Place } from './room';
import { Streams } from './streams';

/** Milliseconds. */
const LOOK_FOR_TUTORS = 1000;

/** The live rooms of all lessons, and their streams. */
export class Lives {
  readonly streams: Streams;
  readonly recorded: RecordedLessons;
  readonly refusals = new Refusals();
  readonly #school: School;
  readonly #record: LiveRecord;
  readonly #rooms = new Map<string, Room>();
  /** Whose line tests have cut. */
  readonly #cutUntil = new Map<string, number>();
  #timer?: NodeJS.Timeout;

  constructor(context: ServiceContext, school: School, dataDir?: string) {
    this.#school = school;
    this.#record = new LiveRecord(context.record.database);
    this.recorded = new RecordedLessons(school, dataDir);
    const record = (liveId: string) => {
      const room = this.#ofLive(liveId);
      const lesson = room && school.lessons.ofRoom(room.id);
      return lesson?.isRecorded ? this.recorded.record(lesson.id) : undefined;
    };
    this.streams = new Streams(context.record.secret('live'), record);
  }

  /** Those who were in a lesson when the service ended are awaited. */
  start(): void {
    for (const id of this.#record.roomIds()) this.#forget(this.open(id));
    this.#timer = setInterval(() => this.#lookForTutors(), LOOK_FOR_TUTORS);
    void this.recorded.start().catch(console.error);
  }

  async stop(): Promise<void> {
    clearInterval(this.#timer);
    for (const room of this.all) room.stop();
    this.streams.end();
    await this.recorded.stop();
  }

  get all(): Room[] {
    return [...this.#rooms.values()];
  }

  open(id: string): Room {
    let room = this.#rooms.get(id);
    if (!room) this.#rooms.set(id, (room = new Room(id, this.#record, () => this.#forget(room!))));
    return room;
  }

  /** `by`: the tutor who ends it, and hears of it by the answer. */
  end(room: Room, reason?: string, by?: Place): void {
    if (!room.live || room.isOver) return;
    room.end(reason, by);
    const lesson = this.#school.lessons.ofRoom(room.id);
    const status = reason === END_REASON.REPORTED ? LESSON_STATUS.SUSPENDED : LESSON_STATUS.ENDED;
    this.streams.end(room.live.liveId);
    if (lesson) {
      this.#school.lessons.setLiveStatus(lesson.id, status);
      this.recorded.finish(lesson.id);
    }
    this.#forget(room);
  }

  /** These people have left a class: they are out of its lesson, too. Without its tutor it is over. */
  expel(userIds: readonly string[], reason: string): void {
    const { courses, lessons } = this.#school;
    for (const room of this.all) {
      const lesson = lessons.ofRoom(room.id);
      const course = lesson && courses.get(lesson.courseId);
      const isWelcome = (userId: string) => Boolean(course && courses.isFor(course, userId));
      const gone = room.places.filter(({ participant: { participantId: id } }) => userIds.includes(id) && !isWelcome(id));
      for (const place of gone) room.expel(place, reason);
      if (gone.some(({ isTutor }) => isTutor)) this.end(room);
    }
  }

  cutLine(userId: string, duration: number): void {
    this.#cutUntil.set(userId, Date.now() + duration);
    for (const room of this.all) room.ofUser(userId)?.line?.close(CLIENT_CLOSE.LOST);
  }

  isCut(userId: string): boolean {
    return Date.now() < (this.#cutUntil.get(userId) ?? 0);
  }

  /** Takes the sender of a stream, if it is who teaches. `url`: what it has asked for. */
  receive(url: string, sender: WebSocket): void {
    const isTutor = (liveId: string, uid: number) => {
      const room = this.#ofLive(liveId);
      return !room?.isOver && room?.place(uid)?.isTutor === true;
    };
    this.streams.receive(url, sender, isTutor);
  }

  /** Serves the viewer of a stream whose place is there. Answers false when there is nothing to watch. */
  serve(url: string, viewer: ServerResponse): boolean {
    return this.streams.serve(url, viewer, (liveId, uid) => this.#ofLive(liveId)?.place(uid));
  }

  #ofLive(liveId: string): Room | undefined {
    return this.all.find(({ live }) => live?.liveId === liveId);
  }

  /** Of empty rooms, only those are needed whose lesson goes on. */
  #forget(room: Room): void {
    if (!room.places.length && (!room.live || room.isOver)) this.#rooms.delete(room.id);
  }

  /** A lesson whose tutor has gone for good ends with its time. Until then it waits for another one, also where the role was taken away. */
  #lookForTutors(): void {
    const { courses, lessons } = this.#school;
    for (const room of this.all) {
      const lesson = lessons.ofRoom(room.id);
      const course = lesson && courses.get(lesson.courseId);
      const { tutor } = room;
      if (!tutor) {
        if (!lesson || lesson.endTime <= Date.now()) this.end(room);
      } else if (course && courses.roleOf(course, tutor.participant.participantId) !== 'creator') {
        this.streams.end(room.live!.liveId);
        room.expel(tutor, END_REASON.TUTOR_SUSPENDED);
      }
    }
  }
}
