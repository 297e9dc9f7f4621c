/*
 * Runs sign-ins against a real service: tutor and students call the HTTP operations, while the
 * same people sit in the lesson and hear START and STOP there. The answers are judged by their
 * result codes, the notices by the history that `instructions` takes from them. A sign-in belongs
 * to the lesson its caller is in, so a test begins the lesson before it expects a sign-in to
 * start.
 */
import { read, utils } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { withFakeTime } from '../../test/support/fakeTime';
import { soon, TestLesson } from '../../test/support/liveLesson';
import type { LivePerson } from '../../test/support/livePerson';
import { classroomPerson } from '../classroom/testing';

const CALL_ROLL = '/edu/edge/ecocs/v1/callRoll';

const world = new TestLesson();

type Reply = { callRollId: string; status: number; ongoingCallRoll: object; finishedCallRoll: object };
/**
 * The action of each notice, in order. The notice carries its data as a JSON string, so it has to
 * be parsed first.
 */
const instructions = (person: LivePerson) =>
  person.heard('onAppDataNotify').map((notice) => JSON.parse((notice as { data: string }).data).attr.action as string);

/**
 * The same two people as callers of the HTTP operations. This alone puts nobody into the lesson.
 */
async function ask() {
  const [lena, omar] = await Promise.all(['lena', 'omar'].map((name) => classroomPerson(world.service.address, name)));
  return { lena: lena!, omar: omar! };
}
const codeOf = async (reply: Promise<{ result: { resultCode: number } }>) => (await reply).result.resultCode;

test('a student signs in once, the tutor ends it early, and the sheet tells who was there', async () => {
  const [lenaInLesson, omarInLesson] = await world.begin();
  const { lena, omar } = await ask();
  expect(await codeOf(omar.post(CALL_ROLL, { duration: 30 }))).toBe(-65533);
  expect(await lena.get(`${CALL_ROLL}/last`)).toMatchObject({ status: 0 });
  const { callRollId } = await lena.post<Reply>(CALL_ROLL, { duration: 30 });
  await soon(() => expect(instructions(omarInLesson)).toEqual(['START']));
  // The first one is still running, and that is checked before the duration.
  expect(await codeOf(lena.post(CALL_ROLL, { duration: 60 }))).toBe(1076107008);

  const respond = () => codeOf(omar.post(`${CALL_ROLL}/${callRollId}/respond`));
  // Answering twice is no error, and the next request shows that it counts once.
  expect([await respond(), await respond()]).toEqual([0, 0]);
  expect(await codeOf(lena.post(`${CALL_ROLL}/${callRollId}/respond`))).toBe(-65533);
  // The tutor isn't counted among the students, hence a total of 1. The time left is rounded up,
  // so it reads 30 while less than a second has passed.
  expect((await omar.get<Reply>(`${CALL_ROLL}/last`)).ongoingCallRoll).toEqual({ callRollId, totalCount: 1, respondedCount: 1, leftTime: 30 });

  expect(await codeOf(omar.change('DELETE', `${CALL_ROLL}/${callRollId}`))).toBe(-65533);
  expect(await codeOf(lena.change('DELETE', `${CALL_ROLL}/${callRollId}`))).toBe(0);
  await soon(() => expect(instructions(omarInLesson)).toEqual(['START', 'STOP']));
  // The tutor hears neither START nor STOP.
  expect(instructions(lenaInLesson)).toEqual([]);
  expect(await respond()).toBe(1076369153);
  // An unknown id has a code of its own, apart from that of a sign-in that has ended.
  expect(await codeOf(lena.change('DELETE', `${CALL_ROLL}/1`))).toBe(1076369154);
  const { finishedCallRoll } = await lena.get<Reply>(`${CALL_ROLL}/last`);
  expect(finishedCallRoll).toMatchObject({ callRollId, totalCount: 1, respondedCount: 1, onlineCount: 1 });

  expect(await codeOf(omar.get(`${CALL_ROLL}/${callRollId}/result`))).toBe(-65533);
  const { Sheets, SheetNames } = read(await (await lena.send(`${CALL_ROLL}/${callRollId}/result`)).arrayBuffer());
  const [headings, ...rows] = utils.sheet_to_json<string[]>(Sheets[SheetNames[0]!]!, { header: 1 });
  expect(headings).toEqual(['Name', 'Account', 'Signed in at']);
  expect(rows).toEqual([['Omar Fields', 'omar', expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)]]);
});

test('a sign-in ends with its time; a lesson has ten at most, and there is none without a lesson', async () => {
  const { lena } = await ask();
  // Lena has no place in a lesson yet, so the request fails before its duration is looked at.
  expect(await codeOf(lena.post(CALL_ROLL, { duration: 30 }))).toBe(1076367361);
  const [, omarInLesson] = await world.begin();
  for (let round = 0; round < 9; round++) {
    const { callRollId } = await lena.post<Reply>(CALL_ROLL, { duration: 30 });
    await lena.change('DELETE', `${CALL_ROLL}/${callRollId}`);
  }
  // Nine rounds with a START and a STOP each make 18. The tenth sign-in then brings the count to
  // 20.
  await soon(() => expect(instructions(omarInLesson)).toHaveLength(18));
  await withFakeTime(async (pass) => {
    expect(await codeOf(lena.post(CALL_ROLL, { duration: 90 }))).toBe(0);
    // Nobody ends this one, so its STOP comes from the timer after 90 seconds.
    await pass(() => instructions(omarInLesson).length === 20);
    // The tenth is over, so it is the limit that refuses the eleventh and not a running sign-in.
    expect(await codeOf(lena.post(CALL_ROLL, { duration: 30 }))).toBe(1076107012);
  });
});

test('who fell out of a lesson signs in in the next one', async () => {
  const [, fallen] = await world.begin();
  const { lesson } = world;
  // The lost line leaves Omar's place in the old room for a while, so he has two places once the
  // next lesson begins.
  fallen.page.isCut = true;
  fallen.page.cut();
  world.lesson = world.service.control.classroom.addLesson(lesson.courseId, { startTime: Date.now() });
  const [, omarInLesson] = await world.begin();
  const { lena, omar } = await ask();
  const { callRollId } = await lena.post<Reply>(CALL_ROLL, { duration: 30 });
  await soon(() => expect(instructions(omarInLesson)).toEqual(['START']));
  // Had the old room been chosen, the sign-in would not belong to its lesson and the answer would
  // be refused.
  expect(await codeOf(omar.post(`${CALL_ROLL}/${callRollId}/respond`))).toBe(0);
});
