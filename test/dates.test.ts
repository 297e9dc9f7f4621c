/*
 * Checks that days and times typed in one time zone are the same moments for people in others.
 * open gives each client a zone of its own through TZ, so people in Berlin and Kathmandu can look
 * at one meeting. Expected days are reckoned in UTC and turned into text by written, so they don't
 * depend on the zone of the machine. The tests type into the forms, then read the result from the
 * page, from another person's client, or from the service itself.
 */
import type { ElementHandle } from 'puppeteer-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SeriesInfo } from '@/classroom/common/records';
import { classroomPerson } from '../service/classroom/testing';
import type { Client } from './support/client';
import { clickOn, overwrite } from './support/clickOn';
import { enter, isIn } from './support/signIn';
import { eventually, reads } from './support/waiting';
import { World } from './support/world';

const world = new World();
/**
 * A fixed length of 24 hours. Adding it across a change of clocks shifts the local hour, which is
 * why days are reckoned in UTC here.
 */
const DAY = 24 * 60 * 60_000;

async function open(account: string, name: string, TZ: string): Promise<Client> {
  const client = await world.start(undefined, { env: { TZ } });
  await enter(client, account);
  await isIn(client, name);
  return client;
}

/** The fields for a day and for times of the form that is open. */
async function fieldsOf({ main }: Client): Promise<ElementHandle<Element>[]> {
  // The second line doesn't wait and would give an empty list if the form weren't there yet. The
  // fields come in the order of the page: the day first, then the time.
  await main.waitForSelector('[role=combobox][aria-haspopup=dialog]', { visible: true });
  return main.$$('[role=combobox][aria-haspopup=dialog]');
}

/** As English writes it. */
const written = (day: Date) => day.toLocaleDateString('en-US', { timeZone: 'UTC' });

/** The next Sunday at the end of October that leaves ten days before it. */
function nextAutumn(): Date {
  const [now, year] = [Date.now(), new Date().getUTCFullYear()];
  // The month counts from 0, so 9 is October. Taking the weekday of the 31st from 31 gives the
  // last Sunday: if the 31st is a Thursday, which is 4, the result is the 27th.
  const sundays = [year, year + 1].map((each) => new Date(Date.UTC(each, 9, 31 - new Date(Date.UTC(each, 9, 31)).getUTCDay())));
  // Twelve days leave a margin over the ten that the test goes back. If this year's Sunday is too
  // near or over, next year's fits, so something is found in either case.
  return sundays.find((day) => day.getTime() > now + 12 * DAY)!;
}

test('a meeting takes place at the time that was typed, before and after the clocks change, for everybody', async () => {
  const [lena, omar] = await Promise.all([open('lena', 'Lena Brook', 'Europe/Berlin'), open('omar', 'Omar Fields', 'Asia/Kathmandu')]);
  const autumn = nextAutumn().getTime();
  // Ten days before the change Berlin still has summer time, three days after it has winter time.
  const [before, after] = [-10, 3].map((days) => written(new Date(autumn + days * DAY))) as [string, string];
  await lena.click('button', 'Meetings');
  await lena.click('button', 'Schedule');
  await lena.click('button', 'Add');
  const picker = await lena.see('dialog', 'Invite participants');
  await lena.click('checkbox', 'Omar Fields');
  // Looked for inside the picker, because the form behind it has an OK too.
  await clickOn(picker, 'aria/OK[role="button"]');

  const [day, time] = await fieldsOf(lena);
  // The first text lacks a year, the second is a day long over. Each has its own message, and the
  // field must keep what was typed instead of emptying or completing it.
  for (const [text, fault] of [
    ['3/5', 'Please select a start time.'],
    ['3/5/2020', 'The start time cannot be earlier than the current time.'],
  ] as const) {
    await overwrite(day!, text);
    await lena.click('button', 'OK');
    await clickOn(lena.main, '::-p-aria(Note[role="dialog"]) ::-p-aria(OK[role="button"])');
    await lena.main.waitForSelector('aria/Note[role="dialog"]', { hidden: true });
    await lena.main.waitForSelector(`fieldset small ::-p-text(${fault})`);
    expect(await day!.evaluate((field) => (field as HTMLInputElement).value)).toBe(text);
  }
  await overwrite(day!, before);
  await overwrite(time!, '10:00');
  await lena.click('button', 'OK');
  // Only the start was typed; the meeting lasts an hour unless told otherwise.
  await reads(lena.main, `${before} 10:00-11:00`);

  await lena.main.click('li ::-p-text(meeting)');
  await lena.click('button', 'More');
  await lena.click('menuitem', 'EDIT');
  // The fields are fetched anew, since this is another form. Only the day changes: the time has to
  // stay 10:00 although the offset from UTC is now a different one.
  await overwrite((await fieldsOf(lena))[0]!, after);
  await lena.click('button', 'SAVE');
  await reads(lena.main, `${after} 10:00-11:00`);
  await omar.click('button', 'Meetings');
  // 10:00 in Berlin in winter is 9:00 UTC, and Kathmandu is 5:45 ahead, which gives 14:45. With
  // the offset of summer it would wrongly be 13:45.
  await reads(omar.main, `${after} 14:45-15:45`);
});

test('a lesson is moved by keyboard alone, and by mouse alone', async () => {
  const { classroom } = world.service.control;
  // Both at 10:00 UTC. The clients of this test run in UTC, so the page shows the same hour.
  const [soon, later] = [40, 41].map((days) => new Date(new Date(Date.now() + days * DAY).setUTCHours(10, 0, 0, 0))) as [Date, Date];
  // The last day lies far beyond both dates, so that it doesn't stand in the way when the lesson
  // is moved to the end of the next month.
  const course = classroom.addCourse('lena', ['omar'], { name: 'Physics', lastDay: later.getTime() + 90 * DAY });
  classroom.addLesson(course.id, { name: 'Light', startTime: soon.getTime() });
  const lena = await open('lena', 'Lena Brook', 'UTC');
  const { keyboard } = lena.main;
  await lena.click('button', 'Desk');
  await lena.click('button', 'Online classroom');
  await clickOn(lena.main, '::-p-text(Physics)');
  await clickOn(lena.main, '::-p-text(Light)');
  await lena.see('heading', 'Lesson info');
  await reads(lena.main, '10:00 - 11:00');

  await lena.click('button', 'More');
  await lena.click('menuitem', 'Edit');
  // Keys pressed before the focus is inside the dialog would go to the page behind it.
  await lena.main.waitForFunction(() => document.activeElement?.matches('.el-dialog input'));
  // One turn for each field, in the order of Tab: the name is passed over unchanged, then come the
  // day, the start and the end.
  for (const text of ['', written(later), '14:00', '15:00']) {
    if (text) await keyboard.type(text);
    await keyboard.press('Tab');
  }
  await (await lena.see('button', 'OK')).press('Enter');
  await reads(lena.main, '14:00 - 15:00');
  await reads(lena.main, written(later));

  const omar = await open('omar', 'Omar Fields', 'UTC');
  await omar.click('button', 'Desk');
  await omar.click('button', 'Online classroom');
  await clickOn(omar.main, '::-p-text(Physics)');
  await reads(omar.main, '14:00 - 15:00');
  // He has seen the old times and goes elsewhere, so that his return further down shows whether
  // the list is brought up to date.
  await omar.click('button', 'Contacts');

  await lena.click('button', 'More');
  await lena.click('menuitem', 'Edit');
  // The last day of the next month, which may stand in a sixth week.
  const last = new Date(Date.UTC(later.getUTCFullYear(), later.getUTCMonth() + 2, 0));
  // Day 0 of a month is the last day of the one before. If later is in March, index 2, then 2 + 2
  // is May, and its day 0 is 30 April.
  await lena.click('combobox', 'Date');
  // The button named after the next month turns the calendar to it; the one with the full date
  // then picks the day.
  await lena.click('button', last.toLocaleDateString('en-US', { timeZone: 'UTC', month: 'long', year: 'numeric' }));
  await lena.click('button', last.toLocaleDateString('en-US', { timeZone: 'UTC', dateStyle: 'full' }));
  // The end goes first: the lesson stands at 14:00 to 15:00, and a start of 15:45 would for a
  // moment lie behind its end.
  for (const [field, hour, minute] of [['End', '16', '30'], ['Start', '15', '45']] as const) {
    await lena.click('combobox', field);
    await clickOn(lena.main, `::-p-aria(hour[role="listbox"]) ::-p-aria(${hour}[role="option"])`);
    await clickOn(lena.main, `::-p-aria(minute[role="listbox"]) ::-p-aria(${minute}[role="option"])`);
  }
  await lena.click('button', 'OK');
  await reads(lena.main, '15:45 - 16:30');
  await reads(lena.main, written(last));
  await omar.click('button', 'Desk');
  await omar.click('button', 'Online classroom');
  await clickOn(omar.main, '::-p-text(Physics)');
  await reads(omar.main, '15:45 - 16:30');
});

test('a course keeps its last day when it is renamed far away, and gets no day that is over', async () => {
  // Midnight in Berlin; there is a lesson on that day, and in New York it begins the evening before.
  const lastDay = new Date(Date.now() + 40 * DAY).setUTCHours(22, 0, 0, 0);
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', [], { name: 'Physics', lastDay });
  // Twelve hours after that midnight, so within the last day as Berlin counts it.
  classroom.addLesson(course.id, { startTime: lastDay + DAY / 2 });
  const lena = await open('lena', 'Lena Brook', 'America/New_York');
  // Half a day later it is 10:00 UTC of the day that begins at that midnight, so written gives
  // Berlin's date. Without the addition it would be the day before.
  const shown = written(new Date(lastDay + DAY / 2));
  await lena.click('button', 'Desk');
  await lena.click('button', 'Online classroom');
  await clickOn(lena.main, '::-p-text(Physics)');
  await reads(lena.main, shown);
  const edit = async () => {
    await clickOn(lena.main, '.course-info header button');
    await lena.click('menuitem', 'Edit course');
    return lena.see('combobox', 'End date');
  };
  // The field that edit gives back isn't touched: only the name changes, and the day is sent along
  // or left out as the client sees fit.
  await edit();
  await overwrite(await lena.see('textbox', 'Course name'), 'Optics');
  await lena.click('button', 'OK');
  await lena.see('heading', 'Optics');
  // Asks the service with a session of its own, because the page shows a day and would hide a
  // shift of some hours.
  const kept = async () => (await (await classroomPerson(world.service.address, 'lena')).get<{ data: SeriesInfo }>(`/edu/edge/ecocs/v1/series/${course.id}`)).data.endTime;
  expect(Date.parse(await kept())).toBe(lastDay);

  const day = await edit();
  await overwrite(day, '3/5/2020');
  await lena.click('button', 'OK');
  await lena.main.waitForSelector('.el-dialog small ::-p-text(Course end date cannot be earlier than today.)');
  // If lastDay is 9 June, 22:00 UTC, the lesson is on 10 June and this types 8 June. That is well
  // after today, so the refusal can only be about the lesson.
  await overwrite(day, written(new Date(lastDay - DAY)));
  await lena.click('button', 'OK');
  await lena.main.waitForSelector('.el-dialog small ::-p-text(Course end date cannot be earlier than scheduled lessons.)');
  expect(Date.parse(await kept())).toBe(lastDay);
});

/** One where it is that hour now. */
function zoneAt(hour: number): string {
  // Brings the difference into the range from -12 to 11. For hour 21 at 15:00 UTC: 21 - 15 + 36 is
  // 42, modulo 24 is 18, less 12 is 6. The names of these zones have the sign reversed, so six
  // hours east is Etc/GMT-6.
  const east = ((hour - new Date().getUTCHours() + 36) % 24) - 12;
  return `Etc/GMT${east > 0 ? '-' : '+'}${Math.abs(east)}`;
}

test('the desk has the lessons of the day that it is for the person, not for the service', async () => {
  // Gives the test process the same day as the late client, so a list made by that day would lack
  // a lesson for the early one.
  vi.stubEnv('TZ', zoneAt(21));
  // Registered at once, so the zone is put back even when the test fails, and the tests after it
  // aren't affected.
  onTestFinished(() => void vi.unstubAllEnvs());
  const { classroom } = world.service.control;
  const course = classroom.addCourse('lena', ['mei'], { name: 'Physics' });
  // Twenty hours on, it is 21 o'clock of the same day where it is 1 now, but 17 o'clock of the
  // next day where it is 21. So Light belongs to today for one person and not for the other.
  classroom.addLesson(course.id, { name: 'Light', startTime: Date.now() + (20 / 24) * DAY });
  const [early, late] = await Promise.all([open('lena', 'Lena Brook', zoneAt(1)), open('mei', 'Mei Rivers', zoneAt(21))]);
  const ready = classroom.nextLesson().name;
  for (const [client, lessons] of [[early, [ready, 'Light']], [late, [ready]]] as const) {
    await client.click('button', 'Desk');
    // The names are read at one moment and may not have come yet, so the comparison is repeated
    // until it holds.
    await eventually(async () =>
      expect(await client.main.$$eval('.desk-lesson strong', (all) => all.map(({ textContent }) => textContent))).toEqual(lessons),
    );
  }
});
