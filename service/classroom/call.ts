import type { FastifyRequest } from 'fastify';
import { RESULT_CODE } from '@/classroom/common/records';
import type { ServiceContext } from '../context';
import type { LanguageCode } from '@/langs/languageList';
import { pageLanguage } from '../langs';
import type { Account } from '../record';
import { Refusal } from '../refusal';
import type { Course, Lesson, School } from './school';

/** What somebody has sent: anything may stand there. */
export type Fields = Readonly<Record<string, unknown>>;

/** Answers one request with the members of its reply beside `result`, or with a file's bytes. */
export type Operation = (call: Call) => object | Promise<object>;

/** Operations by method and path, such as "GET /live/rooms/:id". */
export type Operations = Record<`${'GET' | 'POST' | 'PUT' | 'DELETE'} /${string}`, Operation>;

/** Empty when the field is missing. */
export function textIn(fields: Fields, name: string): string {
  const value = fields[name] ?? '';
  return typeof value === 'object' ? '' : String(value);
}

/** The records in a field; empty when it holds none. */
export function listIn(fields: Fields, name: string): Fields[] {
  const value = fields[name];
  return Array.isArray(value) ? value.map((each) => Object(each) as Fields) : [];
}

/** One request of a signed-in user. */
export class Call {
  /** Those of body, query and path; the path counts most. */
  readonly fields: Fields;

  constructor(
    readonly context: ServiceContext,
    readonly school: School,
    readonly userId: string,
    private readonly request: FastifyRequest,
  ) {
    const { body, query, params } = request;
    const given = body instanceof FormData ? Object.fromEntries(body) : Object(body);
    this.fields = { ...given, ...Object(query), ...Object(params) };
  }

  get account(): Account {
    return this.context.record.accounts.get(this.userId)!;
  }

  /** That of the client. */
  get language(): LanguageCode {
    return pageLanguage(this.request.headers['x-qx-language']);
  }

  text(name: string): string {
    return textIn(this.fields, name);
  }

  get requestId(): string {
    return this.text('requestId');
  }

  texts(name: string): string[] {
    const value = this.fields[name];
    return Array.isArray(value) ? value.filter((each) => typeof each !== 'object').map(String) : [];
  }

  list(name: string): Fields[] {
    return listIn(this.fields, name);
  }

  /** Every file that the form holds under the name. */
  files(name: string): File[] {
    const { body } = this.request;
    const values = body instanceof FormData ? body.getAll(name) : [];
    return values.filter((value) => typeof value === 'object');
  }

  /** The lesson that the field names. */
  lesson(name: string, goneCode: number = RESULT_CODE.LESSON_GONE): Lesson {
    const lesson = this.school.lessons.get(this.text(name));
    if (!lesson) throw new Refusal(goneCode, 'The lesson does not exist any more');
    return lesson;
  }

  /** The course, if the user may know of it. */
  course(id: string): Course {
    const course = this.school.courses.get(id);
    if (!course || !this.school.courses.isFor(course, this.userId)) {
      throw new Refusal(RESULT_CODE.COURSE_GONE, 'The course is not there for this user');
    }
    return course;
  }
}
