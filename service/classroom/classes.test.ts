import { utils, write, type BookType } from '@e965/xlsx';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { CLASS_CODE, RESULT_CODE, type SeriesInfo } from '@/classroom/common/records';
import { startService, type Service } from '../index';
import { classroomPerson } from './testing';

const SCHOOL = '/edu/edge/ecocs/v1';
const CLASS = `${SCHOOL}/class`;

type Person = Awaited<ReturnType<typeof classroomPerson>>;

let service: Service;
beforeEach(async () => void (service = await startService({ port: 0 })));
afterEach(() => service.close());

const open = (name: string, isNew?: boolean) => classroomPerson(service.address, name, isNew);
const codeOf = async (answer: Promise<{ result: { resultCode: number } }>) => (await answer).result.resultCode;

async function namesOf({ get }: Person): Promise<string[]> {
  const { classItems } = await get<{ classItems: { className: string }[] }>(CLASS);
  return classItems.map(({ className }) => className);
}

async function peopleOf({ get }: Person, classId: string) {
  type Members = { classMemberList: { userId: string; userNickname: string; role: string }[] };
  const { classMemberList } = await get<Members>(`${CLASS}/${classId}/memberlist`);
  return Object.fromEntries(classMemberList.map(({ userNickname, role }) => [userNickname, role]));
}

test('a class is made, opened to whoever knows its number, renamed and disbanded by its creator alone', async () => {
  const [lena, mei, nora] = [await open('lena'), await open('mei'), await open('nora', true)];
  const { classId, groupId } = await lena.post<{ classId: string; groupId: string }>(CLASS, { name: ' Chess ' });
  expect(await namesOf(lena)).toEqual(['Chess', 'Drawing class']);

  const change = (person: Person, fields: object) => person.change<{ displayId: string }>('PUT', CLASS, { classId, name: 'Chess', ...fields });
  expect((await change(lena, {})).displayId).toBe('');
  const { displayId } = await change(lena, { allowJoinRequest: true });
  const find = () => nora.post(`${CLASS}/search/`, { displayId });
  expect(await find()).toMatchObject({ className: 'Chess', creatorName: 'Lena Brook', groupId, isAlreadyIn: false, classDetailUri: `class|${classId}` });
  expect(await lena.post(`${CLASS}/${classId}/data`, { dataList: 'invitationText' })).toMatchObject({ invitationText: expect.stringContaining(displayId) });
  await change(lena, { allowJoinRequest: false });
  expect(await codeOf(find())).toBe(CLASS_CODE.NOT_FOUND);
  expect((await change(lena, { allowJoinRequest: true })).displayId).toBe(displayId);

  expect(await codeOf(change(lena, { name: 'Official chess' }))).toBe(CLASS_CODE.NAME_REFUSED);
  expect(await codeOf(change(mei, { name: 'Mine' }))).toBe(CLASS_CODE.GONE);
  expect(await codeOf(mei.post(CLASS, { name: 'Mine' }))).toBe(CLASS_CODE.NO_CERTIFICATE);
  expect(await codeOf(nora.post(`${CLASS}/dismiss`, { classId }))).toBe(CLASS_CODE.GONE);
  expect(await codeOf(lena.post(`${CLASS}/quit`, { classId }))).toBe(RESULT_CODE.NOT_ALLOWED);
  expect(await codeOf(lena.post(`${CLASS}/dismiss`, { classId }))).toBe(0);
  expect(await namesOf(lena)).toEqual(['Drawing class']);
});

test('a tutor of the class has the same control over its courses as its creator, until they leave', async () => {
  const { classroom } = service.control;
  const [lena, mei, omar] = [await open('lena'), await open('mei'), await open('omar')];
  const course = classroom.addCourse('lena', ['mei', 'omar'], { name: 'Physics' });
  const lesson = classroom.addLesson(course.id);
  const classId = course.classId!;
  const { classMemberList } = await lena.get<{ classMemberList: { userId: string; userNickname: string }[] }>(`${CLASS}/${classId}/memberlist`);
  const idOf = (name: string) => classMemberList.find(({ userNickname }) => userNickname === name)!.userId;
  const setTutors = (person: Person, userIdList: string[]) => codeOf(person.change('PUT', `${CLASS}/${classId}/teacher`, { userIdList }));

  expect(await setTutors(lena, [idOf('Mei Rivers')])).toBe(RESULT_CODE.NOT_ALLOWED);
  classroom.setTutor('mei');
  expect(await lena.get(`${CLASS}/${classId}/teacher`)).toMatchObject({ teacherInfoList: [{ userId: idOf('Lena Brook') }, { userId: idOf('Mei Rivers') }] });
  expect(await setTutors(mei, [idOf('Mei Rivers')])).toBe(RESULT_CODE.NOT_ALLOWED);
  expect(await setTutors(lena, [idOf('Mei Rivers')])).toBe(0);
  expect(await peopleOf(omar, classId)).toEqual({ 'Lena Brook': 'creator', 'Mei Rivers': 'teacher', 'Omar Fields': 'student' });

  const roleOf = async ({ get }: Person) => (await get<{ data?: SeriesInfo }>(`${SCHOOL}/series/${course.id}`)).data?.role;
  expect([await roleOf(mei), await roleOf(omar)]).toEqual(['creator', 'student']);
  const enter = ({ get }: Person) => codeOf(get(`${SCHOOL}/section/enter?sectionId=${lesson.id}`));
  expect([await enter(mei), await enter(omar)]).toEqual([0, RESULT_CODE.NOT_APPROVED]);

  classroom.beginLesson(lesson.id);
  expect(await codeOf(mei.post(`${CLASS}/quit`, { classId }))).toBe(CLASS_CODE.QUIT_LIVE);
  expect(await codeOf(lena.post(`${CLASS}/dismiss`, { classId }))).toBe(CLASS_CODE.DISBAND_LIVE);
  const remove = (person: Person, names: string[]) => codeOf(person.change('DELETE', `${CLASS}/${classId}/member`, { memberIdList: names.map(idOf) }));
  expect(await remove(mei, ['Omar Fields'])).toBe(RESULT_CODE.NOT_ALLOWED);
  expect(await remove(lena, ['Mei Rivers', 'Lena Brook'])).toBe(0);
  expect(await peopleOf(lena, classId)).toEqual({ 'Lena Brook': 'creator', 'Omar Fields': 'student' });
  expect([await roleOf(mei), await enter(mei)]).toEqual([undefined, RESULT_CODE.COURSE_GONE]);
});

test('a sheet brings in the accounts of its first column and says who is missing', async () => {
  const [lena, , omar] = [await open('lena'), await open('mei'), await open('omar')];
  const { classId } = await lena.post<{ classId: string }>(CLASS, { name: 'Chess' });
  const sheet = (rows: (string | number)[], bookType: BookType = 'biff8') =>
    write(utils.book_new(utils.aoa_to_sheet(rows.map((row) => [row]))), { type: 'buffer', bookType }) as Buffer;
  const load = (person: Person, content: Buffer | string) => {
    const form = new FormData();
    form.append('file', new File([new Uint8Array(Buffer.from(content))], 'class.xls'));
    return person.post(`${CLASS}/${classId}/member/import`, form);
  };
  const template = Buffer.from(await (await lena.send(`${SCHOOL}/template`)).arrayBuffer());
  expect(await codeOf(load(lena, template))).toBe(CLASS_CODE.EMPTY_SHEET);
  for (const other of ['mei\nomar', sheet(['mei'], 'xlsx'), template.subarray(0, 700)]) {
    expect(await codeOf(load(lena, other))).toBe(RESULT_CODE.NOT_ALLOWED);
  }
  const { execPath } = process;
  process.execPath = '/removed/by/an/update';
  expect(await codeOf(load(lena, sheet(['mei'])))).toBe(RESULT_CODE.NOT_ALLOWED);
  process.execPath = execPath;
  const claimsMillions = sheet(['nobody']);
  claimsMillions.writeUInt32LE(2_000_000_000, claimsMillions.indexOf(Buffer.from('00020e00', 'hex')) + 8);
  expect(await load(lena, claimsMillions)).toMatchObject({ failedNum: 1 });
  expect(await codeOf(load(omar, sheet(['omar'])))).toBe(CLASS_CODE.GONE);
  const heading = 'Phone number or email address';
  expect(await load(lena, sheet([heading, 'mei', 'lena', 'nobody', 'omar', 'mei']))).toMatchObject({
    successNum: 2,
    failedNum: 2,
    failedItems: [
      { account: 'lena', resultDesc: expect.stringContaining('1009') },
      { account: 'nobody', resultDesc: expect.stringContaining('1005') },
    ],
  });
  expect(await namesOf(omar)).toContain('Chess');

  const rows = [8613800138000, ...Array.from({ length: 1002 }, (_, index) => `nobody${index}`)];
  const { failedNum, failedItems } = await load(lena, sheet(rows)) as unknown as { failedNum: number; failedItems: object[] };
  expect(failedNum).toBe(1003);
  expect([failedItems[0], failedItems.at(-1)]).toMatchObject([{ account: '8613800138000' }, { account: 'nobody1001' }]);
});
