import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RESULT_CODE, type TeacherStatus } from '@/classroom/common/records';
import { startService, type Service } from '../index';
import { classroomPerson } from './testing';

const SCHOOL = '/edu/edge/ecocs';
const AGREEMENT = '/edu/edge/user-info-service/v1/agreement';
const REAL_NAME = '/edu/edge/user/v1/realName';
const PNG = '\x89PNG picture';

type Person = Awaited<ReturnType<typeof classroomPerson>>;

let service: Service;
beforeEach(async () => void (service = await startService({ port: 0 })));
afterEach(() => service.close());

const newPerson = (name: string) => classroomPerson(service.address, name, true);

async function statusOf({ get }: Person): Promise<number[]> {
  const { approveStatus, trialStatus, enableStatus } = await get<TeacherStatus>(`${SCHOOL}/v1/teacher`);
  return [approveStatus, trialStatus, enableStatus];
}

async function needsOf({ get }: Person): Promise<string[]> {
  const answer = await get(`${SCHOOL}/v1/teacher/applicable`);
  return Object.entries(answer).flatMap(([name, value]) => (name.startsWith('need') && value ? [name] : []));
}

async function sign({ post }: Person): Promise<void> {
  const { areementToSign } = await post<{ areementToSign: { url: string }[] }>(`${AGREEMENT}/signStatus`, { agreements: [312] });
  expect(await (await fetch(areementToSign[0]!.url)).text()).toContain('Orvane Online Classroom Agreement');
  expect(await post(`${AGREEMENT}/sign`, { areementToSign })).toMatchObject({ rtnCode: 0 });
  expect(await post(`${AGREEMENT}/signStatus`, { agreements: [312] })).toMatchObject({ areementToSign: [] });
}

function form(fields: Record<string, string>, photos: [name: string, content: string][] = []): FormData {
  const all = new FormData();
  for (const [name, content] of photos) all.append('photos', new File([Buffer.from(content, 'latin1')], name));
  for (const [name, value] of Object.entries(fields)) all.append(name, value);
  return all;
}

async function apply({ post }: Person, given: FormData): Promise<number> {
  return (await post(`${SCHOOL}/v2/teacher/application`, given)).result.resultCode;
}
const TRIAL = form({ requestBody: '{"applyChannel":1}', trialStatus: '1' });
const formal = (content = PNG) => form({ requestBody: '{"applyChannel":1,"trialStatus":0}' }, [['1.png', content]]);

test('after the agreement somebody may teach ten people, for two weeks', async () => {
  const nora = await newPerson('nora');
  expect(await statusOf(nora)).toEqual([-1, 0, 0]);
  expect(await apply(nora, TRIAL)).toBe(RESULT_CODE.NOT_ALLOWED);
  await sign(nora);
  expect(await apply(nora, TRIAL)).toBe(0);
  expect(await statusOf(nora)).toEqual([1, 1, 1]);

  const { classroom } = service.control;
  const { id } = classroom.addLesson(classroom.addCourse('nora').id);
  const join = async ({ get }: Person) => (await get(`${SCHOOL}/v1/section/join?sectionId=${id}`)).result.resultCode;
  const students = await Promise.all(Array.from({ length: 11 }, (_, index) => newPerson(`student${index}`)));
  const codes: number[] = [];
  for (const student of [...students, students[0]!]) codes.push(await join(student));
  expect(codes).toEqual([...Array.from({ length: 10 }, () => 0), RESULT_CODE.LESSON_FULL, 0]);
  expect((await nora.get(`${SCHOOL}/v1/section/enter?sectionId=${id}`)).result.resultCode).toBe(0);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 14 * 86_400_000 });
  try {
    // By now her access token is too old.
    expect(await statusOf(await newPerson('nora'))).toEqual([-1, 1, 0]);
  } finally {
    vi.useRealTimers();
  }
});

test('for good it takes agreement, identity and certificates, and a minute', async () => {
  const nora = await newPerson('nora');
  expect(await needsOf(nora)).toEqual(['needSignAgreement', 'needRealName', 'needUploadCertificate']);
  await sign(nora);
  expect(await apply(nora, formal())).toBe(RESULT_CODE.NOT_ALLOWED);

  const scan = (back: string) => nora.post<{ cipherId: string; name: string }>(`${REAL_NAME}/scanId`, form({}, [['FRONT', PNG], ['BACK', back]]));
  expect((await scan('a text')).result.resultCode).not.toBe(0);
  const { cipherId, name } = await scan(PNG);
  expect(name).toBe('nora');
  for (const [given, code] of [[{ cipherId, name: 'Nora' }, 1142886403], [{ cipherId: 'x', name }, RESULT_CODE.NOT_ALLOWED], [{ cipherId, name }, 0]] as const) {
    expect((await nora.post(`${REAL_NAME}/verify`, given)).result.resultCode).toBe(code);
  }
  expect(await nora.post(`${REAL_NAME}/getStatus`)).toMatchObject({ rtnCode: 0, status: 1 });

  expect(await needsOf(nora)).toEqual(['needUploadCertificate']);
  expect(await apply(nora, formal('a text'))).toBe(RESULT_CODE.NOT_ALLOWED);
  expect(await apply(nora, formal())).toBe(0);
  expect(await statusOf(nora)).toEqual([2, 0, 0]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  expect(await statusOf(nora).finally(() => vi.useRealTimers())).toEqual([1, 0, 1]);

  service.control.classroom.disableTutor('nora');
  expect(await apply(nora, formal())).toBe(RESULT_CODE.NOT_ALLOWED);
});

test('children can’t apply, and read why in their language', async () => {
  const nora = await newPerson('nora');
  await sign(nora);
  service.control.accounts.setAgeGroup('nora', 1);
  const headers = { 'x-qx-language': 'zh_CN' };
  const answer = await nora.send(`${SCHOOL}/v1/teacher/applicable`, { headers });
  expect(await answer.json()).toMatchObject({ applicable: false, reason: 1, reasonDescrption: expect.stringContaining('儿童') });
  expect(await apply(nora, TRIAL)).toBe(RESULT_CODE.NOT_ALLOWED);
});

test('the desk shows what is left of today anywhere, next first, to whom it concerns, and no meetings to children', async () => {
  const { classroom } = service.control;
  vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(12, 0, 0, 0) });
  try {
    const [lena, outsider] = [await classroomPerson(service.address, 'lena'), await newPerson('outsider')];
    const course = classroom.addCourse('omar', ['lena'], { name: 'Physics' });
    const at = (hours: number) => new Date().setHours(hours, 0, 0, 0);
    for (const [name, hours] of [['third', 36], ['over', 9], ['second', 14], ['tomorrow', 38]] as const) {
      classroom.addLesson(course.id, { name, startTime: at(hours) });
    }
    const running = classroom.addLesson(course.id, { name: 'running', startTime: at(11), endTime: at(13) });
    classroom.beginLesson(running.id);
    const lessons = async ({ desk }: Person) => (await desk()).find(({ layoutId }) => layoutId === 39)!.dataList[0]!.list;
    const ofPhysics = async (person: Person) => (await lessons(person)).filter(({ belongTo }) => belongTo === 'Physics');
    const own = await ofPhysics(lena);
    expect(own.map(({ text }) => text)).toEqual(['running', 'second', 'third']);
    expect(own[0]).toMatchObject({ id: running.id, role: 'student', courseType: 1, tips: 'In progress', earlyEnterMaxTime: 10 });
    expect(await lessons(outsider)).toEqual([]);

    const cards = async () => (await outsider.desk()).map(({ layoutName, dataList }) => [layoutName, dataList[0]!.list.length]);
    expect(await cards()).toEqual([['appcentercard', 2], ['remindercard', 0], ['flexviewcard', 0]]);
    service.control.accounts.setAgeGroup('outsider', 2);
    expect(await cards()).toEqual([['appcentercard', 1], ['remindercard', 0]]);
  } finally {
    vi.useRealTimers();
  }
});
