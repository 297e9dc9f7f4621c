import { ComplainErrorCode, ComplainObjectType } from '@/classroom/common/classroomEnums';
import { LESSON_STATUS, RESULT_CODE } from '@/classroom/common/records';
import { pictureTypeOf } from '@/common/pictureType';
import { fieldsOf } from '../checks';
import { Refusal } from '../refusal';
import { textIn, type Call, type Operations } from './call';
import { statusOf, type Lesson } from './school';

const COMPLAIN = '/edu/edge/ecocs/v1/user/complain';

/** Milliseconds between two reports of one person. */
const PAUSE = 60_000;
const CATEGORIES = ['1', '2', '3', '99'];
const PICTURES = ['image/jpeg', 'image/png', 'image/gif'];
/** Bytes. */
const LARGEST_PICTURE = 5 * 1024 * 1024;
const LONGEST_CONTACT = 50;
/** An email address, or a phone number in the digits of any language. */
const CONTACT = /^([^\s@]+@[^\s@]+\.[^\s@]+|\+?[\p{Nd}\s().-]{5,})$/u;

function readReport(call: Call) {
  const fields = fieldsOf(call.text('userComplainRequest'));
  const report = { category: textIn(fields, 'category'), reason: textIn(fields, 'reason'), contact: textIn(fields, 'complainantContact') };
  const { length } = report.reason.trim();
  if (fields.objectType !== ComplainObjectType.COURSE || !CATEGORIES.includes(report.category) || length < 10 || length > 200) {
    throw new Refusal(RESULT_CODE.NOT_ALLOWED, 'The report says too little or too much');
  }
  if (report.contact.length > LONGEST_CONTACT || !CONTACT.test(report.contact)) {
    throw new Refusal(ComplainErrorCode.CONTACT_FORMAT, 'Nobody can be reached there');
  }
  return { ...report, lessonId: textIn(fields, 'objectId') };
}

async function readPicture(call: Call): Promise<Uint8Array> {
  const [file] = call.files('file');
  if (!file || file.size > LARGEST_PICTURE || !PICTURES.includes((await pictureTypeOf(file)) ?? '')) {
    throw new Refusal(ComplainErrorCode.PICTURE_LIMIT, 'The picture is missing, too large or of another kind');
  }
  if (file.size !== Number(call.text('fileSize'))) throw new Refusal(ComplainErrorCode.UPLOAD_FAILED, 'A part of the picture is missing');
  return new Uint8Array(await file.arrayBuffer());
}

function refuseUnfit({ school: { lessons, complaints }, userId }: Call, lesson: Lesson): void {
  const status = statusOf(lesson);
  const faults: [isSo: boolean, code: number, description: string][] = [
    [status === LESSON_STATUS.SUSPENDED, ComplainErrorCode.ALREADY_SUSPENDED, 'The lesson has been suspended'],
    [status === LESSON_STATUS.NOT_STARTED, ComplainErrorCode.NOT_STARTED, 'The lesson has not begun'],
    [!lessons.attendees(lesson.id).includes(userId), ComplainErrorCode.NOT_ATTENDED, 'The user was not there'],
    [complaints.has(userId, lesson.id), ComplainErrorCode.ALREADY_REPORTED, 'The user has reported this lesson before'],
    [Date.now() - complaints.lastTime(userId) < PAUSE, ComplainErrorCode.ONCE_LIMIT, 'The user has just reported another lesson'],
  ];
  const fault = faults.find(([isSo]) => isSo);
  if (fault) throw new Refusal(fault[1], fault[2]);
}

/** People report lessons to whoever looks after the service. */
export const complaintOperations: Operations = {
  [`GET ${COMPLAIN}/status`]: (call) => ({ status: Number(call.school.complaints.has(call.userId, call.text('objectId'))) }),

  async [`POST ${COMPLAIN}`](call) {
    const { lessonId, ...report } = readReport(call);
    const picture = await readPicture(call);
    const lesson = call.school.lessons.get(lessonId);
    if (!lesson) throw new Refusal(ComplainErrorCode.NOT_EXIST, 'The lesson does not exist any more');
    refuseUnfit(call, lesson);
    call.school.complaints.add(call.userId, lessonId);
    call.context.received.add('complaint', { from: call.account.name, lesson: lesson.name, lessonId, ...report }, picture);
    return {};
  },
};
