import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CLASS_CODE, RESULT_CODE, type SectionInfo, type SeriesInfo } from '@/classroom/common/records';
import { startService, type Service } from '../index';
import { classroomPerson } from './testing';

const SCHOOL = '/edu/edge/ecocs/v1';
const HOUR = 60 * 60_000;
const { NAME_REFUSED, NOT_ALLOWED, NOT_APPROVED, TUTOR_INACTIVE, COURSE_GONE, COURSE_LIVE } = RESULT_CODE;

type Person = Awaited<ReturnType<typeof classroomPerson>>;

let service: Service;
beforeEach(async () => void (service = await startService({ port: 0 })));
afterEach(() => service.close());

const open = (name: string, isNew?: boolean) => classroomPerson(service.address, name, isNew);
const day = (days: number) => new Date(new Date().setHours(24 * days, 0, 0, 0)).toISOString();
const inHours = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString();

async function listed({ get }: Person, query = ''): Promise<string[]> {
  const { data } = await get<{ data: SeriesInfo[] }>(`${SCHOOL}/seriesList?pageIndex=0&${query}`);
  return data.map(({ name }) => name).filter((name) => name !== 'Drawing');
}

test('a tutor plans a course for the class, which its people find, and others an open one by its number', async () => {
  const [lena, mei, nora] = [await open('lena'), await open('mei'), await open('nora', true)];
  const { classItems } = await lena.get<{ classItems: { classId: string; role: string }[] }>(`${SCHOOL}/class`);
  expect(classItems).toMatchObject([{ className: 'Drawing class', totalMemberCount: 3, role: 'creator' }]);

  const audienceClassList = [{ classId: classItems[0]!.classId }];
  const physics = { name: 'Physics', type: 1, endTime: day(7), audienceClassList };
  const { data: course } = await lena.post<{ data: SeriesInfo }>(`${SCHOOL}/series`, physics);
  const { data: chess } = await lena.post<{ data: SeriesInfo }>(`${SCHOOL}/series`, { name: 'Chess', type: 2, endTime: day(7) });
  expect(await listed(lena)).toEqual(['Chess', 'Physics']);
  expect([await listed(mei), await listed(nora)]).toEqual([['Physics'], []]);
  const byNumber = (number: string) => nora.get<{ data?: SeriesInfo }>(`${SCHOOL}/series/by_display/${number}`);
  expect((await byNumber(chess.displayId)).data).toMatchObject({ name: 'Chess', role: 'student' });
  expect((await byNumber(course.displayId)).result.resultCode).toBe(COURSE_GONE);

  const lesson = { seriesId: course.id, name: 'Light', startTime: inHours(1), endTime: inHours(2), recordPlayback: true };
  const { data: light } = await lena.post<{ data: SectionInfo }>(`${SCHOOL}/section`, lesson);
  expect(light).toMatchObject({ name: 'Light', seriesName: 'Physics', status: 1, recordPlayback: true });
  const { data: moved } = await lena.change<{ data: SectionInfo }>('PUT', `${SCHOOL}/section/${light.id}`, { ...lesson, startTime: inHours(1.5) });
  expect(moved).toMatchObject({ id: light.id, liveroomId: light.liveroomId });
  expect(Date.parse(moved.startTime)).toBeGreaterThan(Date.parse(light.startTime));
  expect([await listed(lena, 'query=phys'), await listed(lena, `query=${chess.displayId}`)]).toEqual([['Physics'], ['Chess']]);

  expect((await mei.change('DELETE', `${SCHOOL}/series/${course.id}`)).result.resultCode).toBe(NOT_ALLOWED);
  expect((await lena.change('DELETE', `${SCHOOL}/series/${course.id}`)).result.resultCode).toBe(0);
  expect((await mei.get(`${SCHOOL}/section/${light.id}`)).result.resultCode).toBe(COURSE_GONE);
});

test('what does not fit is refused', async () => {
  const [lena, mei] = [await open('lena'), await open('mei')];
  const open2 = { name: 'Chess', type: 2, endTime: day(1) };
  const { data: course } = await lena.post<{ data: SeriesInfo }>(`${SCHOOL}/series`, open2);
  const lesson = { seriesId: course.id, name: 'Pawns', startTime: inHours(1), endTime: inHours(2) };
  const strangeClass = service.control.classroom.addCourse('omar', ['lena']).classId!;
  for (const [person, path, body, code] of [
    [mei, 'series', open2, NOT_APPROVED],
    [lena, 'series', { ...open2, name: 'Official news' }, NAME_REFUSED],
    [lena, 'series', { ...open2, name: '  ' }, NAME_REFUSED],
    [lena, 'series', { ...open2, endTime: day(-1) }, NOT_ALLOWED],
    [lena, 'series', { ...open2, type: 1, audienceClassList: [{ classId: strangeClass }] }, NOT_ALLOWED],
    [lena, 'section', { ...lesson, endTime: lesson.startTime }, NOT_ALLOWED],
    [lena, 'section', { ...lesson, startTime: inHours(-1) }, NOT_ALLOWED],
    [lena, 'section', { ...lesson, startTime: day(2), endTime: day(2.1) }, NOT_ALLOWED],
    [lena, 'section', { ...lesson, startTime: 'soon' }, NOT_ALLOWED],
    [lena, 'section', lesson, 0],
  ] as const) {
    expect((await person.post(`${SCHOOL}/${path}`, body)).result.resultCode, JSON.stringify(body)).toBe(code);
  }
});

test('whoever may not teach now is told why, and what keeps a lesson from being deleted is something else', async () => {
  const lena = await open('lena');
  const { classroom } = service.control;
  const course = classroom.addCourse('lena', [], { lastDay: Date.now() + 24 * HOUR });
  const lesson = classroom.addLesson(course.id);
  const change = { name: 'Pawns', startTime: inHours(1), endTime: inHours(2) };
  const changing = async () => (await lena.change('PUT', `${SCHOOL}/section/${lesson.id}`, change)).result.resultCode;
  expect(await changing()).toBe(0);
  classroom.setTutor('lena', { approveStatus: 2 });
  expect(await changing()).toBe(CLASS_CODE.UNDER_REVIEW);
  classroom.endTrial('lena');
  expect(await changing()).toBe(CLASS_CODE.TRIAL_OVER);
  classroom.disableTutor('lena');
  expect(await changing()).toBe(TUTOR_INACTIVE);
  classroom.setTutor('lena');
  classroom.beginLesson(lesson.id);
  expect((await lena.change('DELETE', `${SCHOOL}/section/${lesson.id}`)).result.resultCode).toBe(COURSE_LIVE);
});

test('a last day takes lessons until it ends where it was chosen, also when the clocks go back', async () => {
  const lena = await open('lena');
  const year = new Date().getFullYear() + 1;
  const sunday = new Date(Date.UTC(year, 9, 31));
  sunday.setUTCDate(31 - sunday.getUTCDay());
  // Midnight in Berlin that day and the one after.
  for (const [midnight, hours] of [[sunday.getTime() - 2 * HOUR, 25], [sunday.getTime() + 23 * HOUR, 24]] as const) {
    const { data: course } = await lena.post<{ data: SeriesInfo }>(`${SCHOOL}/series`, { name: 'Chess', type: 2, endTime: new Date(midnight).toISOString() });
    for (const [begin, code] of [[hours - 0.5, 0], [hours, NOT_ALLOWED]] as const) {
      const [startTime, endTime] = [begin, begin + 0.4].map((hour) => new Date(midnight + hour * HOUR).toISOString());
      const answer = await lena.post(`${SCHOOL}/section`, { seriesId: course.id, name: 'Pawns', startTime, endTime });
      expect(answer.result.resultCode, startTime).toBe(code);
    }
  }
});

test('a draft is kept without what belongs to the course that it was made from, and published whole', async () => {
  const [lena, omar] = [await open('lena'), await open('omar')];
  const lesson = (hours: number) => ({ id: '1', status: 3, liveroomId: '7', name: `In ${hours} hours`, startTime: inHours(hours), endTime: inHours(hours + 1) });
  const copy = { name: 'Chess', displayId: '5', role: 'creator', status: 3, type: 2, endTime: day(7), sectionList: [lesson(1), lesson(2)] };
  type Saved = { data: SeriesInfo };
  const { data: draft } = await lena.change<Saved>('PUT', `${SCHOOL}/series/draft`, copy);
  expect(Object.keys(draft).sort()).toEqual(['audienceClassList', 'endTime', 'id', 'name', 'sectionList', 'type']);
  expect(Object.keys(draft.sectionList![0]!).sort()).toEqual(['endTime', 'id', 'name', 'recordPlayback', 'startTime']);
  const { data: again } = await lena.change<Saved>('PUT', `${SCHOOL}/series/draft`, { ...draft, name: 'Chess for all' });
  expect(again.id).toBe(draft.id);
  expect((await omar.change('DELETE', `${SCHOOL}/series/draft/${draft.id}`)).result.resultCode).toBe(NOT_ALLOWED);

  const publish = (change: object) => lena.post<Saved>(`${SCHOOL}/series/draft/publish`, { ...again, ...change });
  expect((await publish({ sectionList: [lesson(1), lesson(-5)] })).result.resultCode).toBe(NOT_ALLOWED);
  expect(await listed(lena)).toEqual([]);
  const { result, data: published } = await publish({ endTime: day(0), sectionList: [lesson(1), lesson(50)] });
  expect(result.resultCode).toBe(0);
  expect(await listed(lena)).toEqual(['Chess for all']);
  expect((await lena.get<{ data: object[] }>(`${SCHOOL}/series/drafts`)).data).toEqual([]);
  // Its end is before a lesson, and stays.
  for (const [change, code] of [[{ name: 'Chess for some' }, 0], [{ endTime: day(1) }, NOT_ALLOWED]] as const) {
    expect((await lena.change('PUT', `${SCHOOL}/series/${published.id}`, { ...published, ...change })).result.resultCode).toBe(code);
  }
});

test('what a tutor sends again because the answer was lost is done once', async () => {
  const lena = await open('lena');
  type Saved = { data: SeriesInfo };
  const plan = { name: 'Chess', type: 2, endTime: day(7) };
  const create = (requestId: string) => lena.post<Saved>(`${SCHOOL}/series`, { ...plan, requestId });
  expect((await create('1')).data.id).toBe((await create('1')).data.id);
  await create('2');
  expect(await listed(lena)).toEqual(['Chess', 'Chess']);

  const draft = { ...plan, name: 'Draft', timestamp: 1 };
  const save = (change: object) => lena.change<Saved>('PUT', `${SCHOOL}/series/draft`, { ...draft, ...change });
  const drafts = async () => (await lena.get<{ data: SeriesInfo[] }>(`${SCHOOL}/series/drafts`)).data.map(({ name }) => name);
  await save({});
  await save({ name: 'Better draft' });
  await save({ name: 'Other draft', timestamp: 2 });
  expect(await drafts()).toEqual(['Better draft', 'Other draft']);
  await lena.post(`${SCHOOL}/series/draft/publish`, draft);
  expect(await drafts()).toEqual(['Other draft']);
});

test('a draft becomes one course, however often its tutor tries, and stays as it was published', async () => {
  const lena = await open('lena');
  type Saved = { result: { resultCode: number }; data: SeriesInfo };
  const save = (draft: object) => lena.change<Saved>('PUT', `${SCHOOL}/series/draft`, draft);
  const publish = (draft: object) => lena.post<Saved>(`${SCHOOL}/series/draft/publish`, { ...draft, requestId: crypto.randomUUID() });
  const lesson = (id: string) => ({ id, name: 'Pawns', startTime: inHours(1), endTime: inHours(2) });
  const plan = { name: 'Chess', type: 2, endTime: day(7), sectionList: [lesson('1')] };
  for (const draft of [(await save(plan)).data, { ...plan, timestamp: 1 }]) {
    const { data: course } = await publish(draft);
    // Clients may give its lessons new ids when they show it again.
    const sectionList = draft.sectionList!.map((each) => ({ ...each, id: 'other' }));
    expect((await publish({ ...draft, sectionList })).data).toEqual(course);
    const changed = { ...draft, name: 'Checkers' };
    for (const refused of [await publish(changed), await save(changed), await save(draft)]) expect(refused.result.resultCode).toBe(NOT_ALLOWED);
    expect(await listed(lena)).toEqual(['Chess']);
    expect((await lena.get<{ data: object[] }>(`${SCHOOL}/series/drafts`)).data).toEqual([]);

    // Whoever has deleted the course can publish it again.
    await lena.change('DELETE', `${SCHOOL}/series/${course.id}`);
    expect((await publish(draft)).data.id).not.toBe(course.id);
    expect(await listed(lena)).toEqual(['Chess']);
    await lena.change('DELETE', `${SCHOOL}/series/${(await publish(draft)).data.id}`);
  }
});

test('a draft that the service has deleted while it was open is saved anew', async () => {
  const lena = await open('lena');
  type Saved = { data: SeriesInfo };
  const { data: draft } = await lena.change<Saved>('PUT', `${SCHOOL}/series/draft`, { name: 'Chess', type: 2, endTime: day(7) });
  await lena.change('DELETE', `${SCHOOL}/series/draft/${draft.id}`);
  const { data: again } = await lena.change<Saved>('PUT', `${SCHOOL}/series/draft`, draft);
  expect((await lena.get<{ data: SeriesInfo[] }>(`${SCHOOL}/series/drafts`)).data.map(({ id }) => id)).toEqual([again.id]);
});

test('only the tutor sees who has been in a lesson, for thirty days', async () => {
  const [lena, mei] = [await open('lena'), await open('mei')];
  const { classroom } = service.control;
  const course = classroom.addCourse('lena', ['mei', 'omar']);
  const { id, endTime } = classroom.addLesson(course.id, { startTime: Date.now() });
  expect((await mei.get(`${SCHOOL}/section/join?sectionId=${id}`)).result.resultCode).toBe(0);

  const came = (status: number, { get }: Person = lena) => get(`${SCHOOL}/section/${id}/record/live?status=${status}`);
  expect(await came(1)).toMatchObject({ viewerCount: 1, totalCount: 2, members: [{ nickName: 'Mei Rivers' }] });
  expect(await came(0)).toMatchObject({ members: [{ nickName: 'Omar Fields' }] });
  expect((await came(1, mei)).result.resultCode).toBe(NOT_ALLOWED);
  const record = (person: Person) => person.get(`${SCHOOL}/section/${id}/record`);
  expect(await record(mei)).toMatchObject({ role: 'student', nickname: 'Lena Brook', viewerCount: 1, signinCount: -1, recordStatus: 0 });

  vi.useFakeTimers({ toFake: ['Date'], now: endTime + 31 * 24 * HOUR });
  try {
    const later = await open('lena');
    expect(await record(later)).toMatchObject({ viewerCount: 1, recordStatus: 1 });
    expect((await came(1, later)).result.resultCode).toBe(NOT_ALLOWED);
  } finally {
    vi.useRealTimers();
  }
});
