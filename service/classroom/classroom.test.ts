import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { request, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { RESULT_CODE, type Answer, type SectionEntry, type SectionInfo, type SeriesInfo } from '@/classroom/common/records';
import { startService, type Service } from '../index';
import { SharedRecord } from '../record';
import { School } from './school';
import { holdNextLesson, openSchool } from './school/readyMade';
import { classroomPerson } from './testing';

const SCHOOL = '/edu/edge/ecocs/v1';
const CSRF_TOKEN = '/live/csrfToken/getCsrfToken';

let folder: string;
let service: Service;

const open = (name: string, isNew?: boolean) => classroomPerson(service.address, name, isNew);

const codeOf = async (answer: Promise<Answer>) => (await answer).result.resultCode;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvane-classroom-'));
  service = await startService({ port: 0, dataDir: folder });
});
afterEach(async () => {
  await service.close();
  await rm(folder, { recursive: true });
});

test('who may go into a lesson, as its tutor or to attend it', async () => {
  const { classroom } = service.control;
  const [lena, omar, mei] = [await open('lena'), await open('omar'), await open('mei')];
  for (const tutor of ['omar', 'mei']) classroom.setTutor(tutor);
  const ofClass = classroom.addLesson(classroom.addCourse('omar', ['lena']).id);
  const ofAll = classroom.addLesson(classroom.addCourse('omar').id);
  const over = classroom.addLesson(ofAll.courseId, { startTime: 0 });

  const { OK, NOT_ALLOWED, LESSON_GONE, COURSE_GONE, NOT_APPROVED } = RESULT_CODE;
  const outsider = await open('nora', true);
  for (const [person, way, { id }, code] of [
    [omar, 'enter', ofClass, OK],
    [lena, 'join', ofClass, OK],
    [mei, 'join', ofClass, COURSE_GONE],
    [mei, 'enter', ofClass, COURSE_GONE],
    [mei, 'join', ofAll, OK],
    [mei, 'enter', ofAll, NOT_ALLOWED],
    [outsider, 'join', ofClass, COURSE_GONE],
    [outsider, 'join', ofAll, OK],
    [outsider, 'enter', ofAll, NOT_APPROVED],
    [omar, 'join', over, NOT_ALLOWED],
    [omar, 'join', { id: 'none' }, LESSON_GONE],
  ] as const) {
    expect(await codeOf(person.get(`${SCHOOL}/section/${way}?sectionId=${id}`)), `${way} ${id}`).toBe(code);
  }
  classroom.setTutor('omar', { enableStatus: 0 });
  expect(await codeOf(omar.get(`${SCHOOL}/section/enter?sectionId=${ofClass.id}`))).toBe(NOT_ALLOWED);

  // Nobody outside the class learns of its course.
  expect(await codeOf(mei.get(`${SCHOOL}/series/${ofClass.courseId}`))).toBe(COURSE_GONE);
  expect(await codeOf(mei.get(`${SCHOOL}/section/${ofClass.id}`))).toBe(COURSE_GONE);
  const { data } = await lena.get<{ data: SectionInfo }>(`${SCHOOL}/section/${ofClass.id}`);
  expect(data).toMatchObject({ id: ofClass.id, liveroomId: ofClass.roomId, status: 1, viewerCount: 1 });
  const course = await lena.get<{ data: SeriesInfo }>(`${SCHOOL}/series/${ofAll.courseId}?showSectionDetail=1&sectionStatus=3`);
  expect(course.data).toMatchObject({ type: 2, role: 'student', audienceClassList: [], sectionList: [{ id: over.id }] });
});

describe('who is asking', () => {
  test('is known from the access token', async () => {
    const lena = await open('lena');
    expect(await lena.get(`${SCHOOL}/teacher`)).toMatchObject({ approveStatus: 1, enableStatus: 1, trialStatus: 0 });
    service.control.accounts.ageTokens('lena');
    for (const [method, path] of [['GET', `${SCHOOL}/teacher`], ['POST', CSRF_TOKEN]] as const) {
      const answer = (await (await lena.send(path, { method })).json()) as Answer;
      expect(answer.result.resultCode).toBe(RESULT_CODE.TOKEN_EXPIRED);
    }
  });

  test('strangers are refused before their form is here', async () => {
    const headers = { 'content-type': 'multipart/form-data; boundary=x', 'content-length': 50_000_000 };
    const form = request(`${service.address}/classroom${SCHOOL}/user/complain`, { method: 'POST', headers });
    form.on('error', () => undefined).write('--x');
    const [answer] = (await once(form, 'response')) as [IncomingMessage];
    expect(((await json(answer)) as Answer).result.resultCode).toBe(RESULT_CODE.TOKEN_EXPIRED);
    form.destroy();
  });

  test('a wrong anti-forgery token is refused, the team pages’ whole answer taken', async () => {
    const [lena, omar] = [await open('lena'), await open('omar')];
    const answer = async ({ send }: typeof lena) => (await send(CSRF_TOKEN, { method: 'POST' })).text();
    const [own, others] = [await answer(lena), await answer(omar)];
    const { csrfToken } = JSON.parse(own) as { csrfToken: string };
    for (const [token, status] of [[csrfToken, 200], [own, 200], [others, 403], ['{', 403], ['guess', 403]] as const) {
      const { status: answered } = await lena.send(`${SCHOOL}/teacher`, { headers: { 'x-qx-csrftoken': token } });
      expect(answered, token).toBe(status);
    }
  });
});

test('the first start has a class, which a restart keeps with its lesson', async () => {
  const lesson = async (person: Awaited<ReturnType<typeof open>>, way: string) =>
    person.get<SectionEntry>(`${SCHOOL}/section/${way}?sectionId=${service.control.classroom.nextLesson().id}`);
  const entry = await lesson(await open('lena'), 'enter');
  expect(entry).toMatchObject({ result: { resultCode: 0 }, name: 'Drawing, lesson 1' });
  await service.close();
  service = await startService({ port: 0, dataDir: folder });
  const mei = await open('mei');
  expect(await lesson(mei, 'join')).toEqual(entry);
  const { data } = await mei.get<{ data: SectionInfo }>(`${SCHOOL}/section/${service.control.classroom.nextLesson().id}`);
  expect(data.viewerCount).toBe(1);
  expect(await codeOf(lesson(await open('nora', true), 'join'))).toBe(RESULT_CODE.COURSE_GONE);
});

test('the ready-made lesson waits until somebody comes; after it there is a next one', async () => {
  const record = await SharedRecord.open();
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    const at = (hours: number, minutes: number) => new Date(2027, 0, 4, hours, minutes).getTime();
    const school = new School(record);
    const lessonAt = (hours: number, minutes: number) => {
      vi.setSystemTime(at(hours, minutes));
      holdNextLesson(school);
      return school.lessons.of(school.courses.readyMade()!.id).map(({ startTime }) => startTime);
    };
    vi.setSystemTime(at(8, 57));
    record.accounts.settle('DE');
    openSchool(record, school);
    const { id, classId } = school.courses.readyMade()!;
    // On the site where its people live.
    expect(record.groups.get(school.classes.get(classId!)!.groupId)).toMatchObject({ site: 7, crossSite: false });

    expect(lessonAt(8, 58)).toEqual([at(9, 0)]);
    expect(lessonAt(8, 59)).toEqual([at(9, 5)]);
    expect(lessonAt(12, 0)).toEqual([at(12, 5)]);
    school.lessons.attend(school.lessons.of(id)[0]!.id, record.accounts.readyMade()[0]!.id);
    expect(lessonAt(12, 49)).toEqual([at(12, 5)]);
    expect(lessonAt(12, 50)).toEqual([at(12, 5), at(12, 55)]);
  } finally {
    vi.useRealTimers();
    record.close();
  }
});
