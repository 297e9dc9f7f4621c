import { beforeEach, expect, test } from 'vitest';
import type { SeriesInfo } from '@/classroom/common/records';
import { classroomPerson } from '../service/classroom/testing';
import { startWith } from './support/chat';
import type { Client } from './support/client';
import { clickOn, overwrite } from './support/clickOn';
import { answers, reads } from './support/waiting';
import { World } from './support/world';

const world = new World({ far: 400 });
const SCHOOL = '/edu/edge/ecocs/v1';
const DAY = 24 * 60 * 60_000;
const OFFLINE = 'Network error. Check your network connection and try again.';

type Person = Awaited<ReturnType<typeof classroomPerson>>;

/** By the classroom's server alone. */
let lena: Person;
/** Of Lena and Omar, who both lead it, and Mei. */
let classId: string;

beforeEach(async () => {
  const { classroom } = world.service.control;
  classroom.setTutor('omar');
  classId = classroom.addClass('lena', ['omar', 'mei'], 'Physics class').id;
  lena = await classroomPerson(world.service.address, 'lena');
  const { classMemberList } = await lena.get<{ classMemberList: { userId: string; userNickname: string }[] }>(`${SCHOOL}/class/${classId}/memberlist`);
  const userIdList = classMemberList.filter(({ userNickname }) => userNickname === 'Omar Fields').map(({ userId }) => userId);
  await lena.change('PUT', `${SCHOOL}/class/${classId}/teacher`, { userIdList });
});

const loses = (path: string) => world.service.control.fault({ path: `/classroom${SCHOOL}/${path}`, lose: true, times: 1 });
const at = (days: number, hours: number) => new Date(new Date(Date.now() + days * DAY).setHours(hours, 0, 0, 0));
const plan = (id = classId) => ({ name: 'Optics', type: 1, endTime: at(30, 0).toISOString(), audienceClassList: [{ classId: id }] });

/** The desk's courses. */
async function open(account: string): Promise<Client> {
  const client = await startWith(world, account);
  await client.click('button', 'Desk');
  await client.click('button', 'Online classroom');
  await client.main.waitForSelector('.course-info h2');
  return client;
}

/** The courses of the class that they both lead. */
async function openClass(client: Client): Promise<void> {
  await client.click('link', 'Classes');
  await client.click('link', 'Physics class 3 members');
  await client.click('tab', 'Courses');
}

async function choose(client: Client, entry: string): Promise<void> {
  await client.click('button', 'More');
  await client.click('menuitem', entry);
}

async function fill(client: Client, role: 'textbox' | 'combobox', label: string, text: string): Promise<void> {
  await overwrite(await client.see(role, label), text);
}

const listed = ({ main }: Client, list: '.desk-list' | '.class-courses') =>
  main.$$eval(`${list} .desk-row bdi`, (all) => all.map(({ textContent }) => textContent));

test('two tutors plan one course, and neither undoes what the other has changed', async () => {
  const lesson = { name: 'Light', startTime: at(1, 10).toISOString(), endTime: at(1, 11).toISOString() };
  await lena.change('PUT', `${SCHOOL}/series/draft`, { ...plan(), sectionList: [lesson] });
  const [first, second] = await Promise.all([open('lena'), open('omar')]);
  await openClass(second);

  await first.click('button', 'Drafts (1)');
  await first.click('link', '[Draft] Optics');
  const publish = async () => {
    await first.click('button', 'PUBLISH');
    await answers(first, first.main, 'The course will be visible to all students once published.', 'OK');
  };
  loses('series/draft/publish');
  await publish();
  await reads(first.main, OFFLINE);
  await first.click('button', 'SAVE AS DRAFT');
  await reads(first.main, 'Unable to save.');
  await publish();
  await first.see('heading', 'Optics');
  expect(await listed(first, '.desk-list')).toEqual(['Optics', 'Drawing']);

  await second.click('link', 'Courses');
  await second.click('link', 'Optics Class: Physics class');
  await second.see('heading', 'Lessons (1)');
  await second.click('link', 'Classes');
  await second.click('link', 'Optics');
  await clickOn(second.main, '.class-page ::-p-text(Light)');
  await second.see('heading', 'Lesson info');

  await clickOn(first.main, '::-p-text(Light)');
  await first.see('heading', 'Lesson info');
  await choose(first, 'Edit');
  await fill(first, 'combobox', 'End', '15:00');
  await fill(first, 'combobox', 'Start', '14:00');
  await first.click('button', 'OK');
  await reads(first.main, '14:00 - 15:00');

  // Without an answer nobody knows what there is to change.
  loses('section/');
  await choose(second, 'Edit');
  await reads(second.main, OFFLINE);
  expect(await second.main.$('.el-dialog')).toBeNull();
  await choose(second, 'Edit');
  await fill(second, 'textbox', 'Name', 'Colours');
  await second.click('button', 'OK');
  await second.see('heading', 'Colours');
  await reads(second.main, '14:00 - 15:00');
});

test('whoever comes back sees what has become of a course and its class, and can open what they have got back', async () => {
  const { data: course } = await lena.post<{ data: SeriesInfo }>(`${SCHOOL}/series`, plan());
  const change = (plan: object) => lena.change('PUT', `${SCHOOL}/series/${course.id}`, { ...plan, id: course.id });
  const [tutor, student] = await Promise.all([open('omar'), open('mei')]);
  await openClass(tutor);
  await tutor.see('link', 'Optics');
  await tutor.click('link', 'Courses');
  await tutor.click('link', 'Optics Class: Physics class');
  await tutor.see('heading', 'Optics');
  await student.click('link', 'Optics Class: Physics class');
  await student.see('heading', 'Optics');

  const endTime = at(60, 0).toISOString();
  await change({ ...plan(), endTime });
  await choose(tutor, 'Edit course');
  await fill(tutor, 'textbox', 'Course name', 'Colours');
  await tutor.click('button', 'OK');
  await tutor.see('heading', 'Colours');
  expect((await lena.get<{ data: SeriesInfo }>(`${SCHOOL}/series/${course.id}`)).data.endTime).toBe(endTime);

  const comeBack = async (client: Client, page: string, other: string) => {
    await client.click('link', other);
    await client.main.waitForSelector('.class-page, .course-info');
    await client.click('link', page);
  };
  const other = world.service.control.classroom.addClass('lena', [], 'Other class');
  await change({ ...plan(other.id), name: 'Colours' });
  // The course's own page hears of it first.
  world.service.control.fault({ path: `/classroom${SCHOOL}/seriesList`, delay: 3500, times: 1 });
  await comeBack(student, 'Courses', 'Classes');
  await reads(student.main, "Content doesn't exist");
  await student.click('button', 'OK');
  await student.see('heading', 'Drawing');
  await change({ ...plan(), name: 'Colours' });
  await comeBack(student, 'Courses', 'Classes');
  await student.click('link', 'Colours Class: Physics class');
  await student.see('heading', 'Colours');

  await student.click('link', 'Classes');
  await student.click('link', 'Physics class 3 members');
  await student.see('heading', 'Members (3)');
  await choose(student, 'Leave class');
  await student.click('button', 'LEAVE');
  await student.see('heading', 'Drawing class');

  await lena.change('DELETE', `${SCHOOL}/series/${course.id}`);
  await lena.post(`${SCHOOL}/series`, { ...plan(), name: 'Sound' });
  await tutor.click('link', 'Classes');
  await tutor.see('link', 'Sound');
  expect(await listed(tutor, '.class-courses')).toEqual(['Sound']);
  // Nobody has asked for what they had left.
  expect(await student.main.$("::-p-text(Content doesn't exist)")).toBeNull();
});
