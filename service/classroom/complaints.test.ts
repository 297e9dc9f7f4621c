import { afterEach, beforeEach, expect, test } from 'vitest';
import { ComplainErrorCode } from '@/classroom/common/classroomEnums';
import { RESULT_CODE } from '@/classroom/common/records';
import { withFakeTime } from '../../test/support/fakeTime';
import { startService, type Service } from '../index';
import { classroomPerson } from './testing';

const COMPLAIN = '/edu/edge/ecocs/v1/user/complain';
const PNG = '\x89PNG picture';
const { NOT_ATTENDED, NOT_STARTED, PICTURE_LIMIT, UPLOAD_FAILED, ALREADY_REPORTED, ONCE_LIMIT, ALREADY_SUSPENDED, CONTACT_FORMAT, NOT_EXIST } =
  ComplainErrorCode;

let service: Service;
beforeEach(async () => void (service = await startService({ port: 0 })));
afterEach(() => service.close());

function report(objectId: string, change: object = {}, { content = PNG, fileSize = content.length }: { content?: string; fileSize?: number } = {}): FormData {
  const request = { objectId, objectType: 1, category: 3, reason: 'They insult everybody', complainantContact: 'mei@example.org', ...change };
  const form = new FormData();
  form.append('file', new File([Buffer.from(content, 'latin1')], 'proof.png'));
  form.append('userComplainRequest', JSON.stringify(request));
  form.append('fileSize', String(fileSize));
  return form;
}

test('whoever was in a lesson can report it once, and nothing else for a minute', async () => {
  const { classroom } = service.control;
  const mei = await classroomPerson(service.address, 'mei');
  const course = classroom.addCourse('lena', ['mei']);
  const [first, second, strange, later, suspended] = Array.from({ length: 5 }, () => classroom.addLesson(course.id, { startTime: Date.now() }).id);
  for (const id of [first!, second!, suspended!]) await mei.get(`/edu/edge/ecocs/v1/section/join?sectionId=${id}`);
  for (const id of [first!, second!, strange!]) classroom.beginLesson(id);
  classroom.suspendLesson(suspended!);
  const send = async (form: FormData) => (await mei.post(COMPLAIN, form)).result.resultCode;
  const status = () => mei.get(`${COMPLAIN}/status?objectType=1&objectId=${first}`);

  for (const [form, code] of [
    [report('7'), NOT_EXIST],
    [report(strange!), NOT_ATTENDED],
    [report(later!), NOT_STARTED],
    [report(suspended!), ALREADY_SUSPENDED],
    [report(first!, {}, { content: 'only text' }), PICTURE_LIMIT],
    [report(first!, {}, { content: PNG.padEnd(5 * 1024 * 1024 + 1) }), PICTURE_LIMIT],
    [report(first!, {}, { fileSize: 100 }), UPLOAD_FAILED],
    [report(first!, { complainantContact: 'next door' }), CONTACT_FORMAT],
    [report(first!, { reason: 'Bad' }), RESULT_CODE.NOT_ALLOWED],
  ] as const) {
    expect(await send(form)).toBe(code);
  }
  expect(await status()).toMatchObject({ status: 0 });

  expect(await send(report(first!, {}, { content: PNG.padEnd(5 * 1024 * 1024) }))).toBe(0);
  expect(await status()).toMatchObject({ status: 1 });
  expect([await send(report(first!)), await send(report(second!))]).toEqual([ALREADY_REPORTED, ONCE_LIMIT]);
  const [kept] = service.control.received.list('complaint');
  expect(kept).toMatchObject({ fields: { from: 'mei', lessonId: first, category: '3', contact: 'mei@example.org' }, hasFile: true });
  await withFakeTime(async (pass) => {
    const end = Date.now() + 60_000;
    await pass(() => Date.now() >= end, 10_000);
    expect(await send(report(second!, { complainantContact: '+٩٧١ ٥٠ ١٢٣ ٤٥٦٧' }))).toBe(0);
  });
});
