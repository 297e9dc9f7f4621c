import { CLASS_CODE, RESULT_CODE, type ClassRole } from '@/classroom/common/records';
import { portraitAddress } from '../account/portrait';
import { hasRefusedWords } from '../clientApi/nickname';
import { textsIn } from '../langs';
import { onlyOnce } from '../onlyOnce';
import { MOST_MEMBERS } from '../record/groups';
import { Refusal } from '../refusal';
import type { Call, Operations } from './call';
import { isLive, mustBeTutor } from './planning';
import type { SchoolClass } from './school';
import { makeTemplate, readAccounts } from './sheets';

const CLASS = '/edu/edge/ecocs/v1/class';
const MOST_CLASSES = 50;
const LONGEST_NAME = 100;
/** Bytes. */
const LARGEST_SHEET = 10 * 1024 * 1024;
/** Accounts that one sheet can bring in. */
const MOST_IN_SHEET = 1000;

/** Clients look for these numbers in the reasons why somebody is not brought in. */
const REASON = { unknown: '1005 unknown user', member: '1009 member already', unwilling: '1003 not allowed', tooMany: 'too many at once' };

const notAllowed = (description: string) => new Refusal(RESULT_CODE.NOT_ALLOWED, description);

function nameIn(call: Call): string {
  const name = call.text('name').trim();
  if (!name || name.length > LONGEST_NAME || hasRefusedWords(name)) {
    throw new Refusal(CLASS_CODE.NAME_REFUSED, 'The name is refused');
  }
  return name;
}

/** The class, of which the user is a member. */
function classOf(call: Call): SchoolClass & { role: ClassRole } {
  const own = call.school.classes.of(call.userId).find(({ id }) => id === call.text('classId'));
  if (!own) throw new Refusal(CLASS_CODE.GONE, 'The class is not there for this user');
  return own;
}

/** The class, which the user has made. */
function ownClass(call: Call): SchoolClass {
  const own = classOf(call);
  if (own.role !== 'creator') throw notAllowed('Somebody else has made this class');
  return own;
}

const isInLesson = ({ courses, lessons }: Call['school'], classId: string) =>
  courses.ofClass(classId).some(({ id }) => lessons.of(id).some(isLive));

const isCertified = ({ school }: Call, userId: string) =>
  school.tutors.isActive(userId) && school.tutors.get(userId).trialStatus === 0;

/** Classes, their people, and how these come in. */
export const classOperations: Operations = {
  [`GET ${CLASS}`]: ({ school, userId }) => ({
    classItems: school.classes.of(userId).map(({ id, name, groupId, memberCount, role }) => ({
      classId: id,
      className: name,
      groupId,
      totalMemberCount: memberCount,
      role,
    })),
  }),

  [`POST ${CLASS}`]: onlyOnce((call) => {
    const { classes } = call.school;
    mustBeTutor(call, CLASS_CODE.NO_CERTIFICATE);
    const name = nameIn(call);
    const own = classes.of(call.userId).filter(({ role }) => role === 'creator');
    if (own.length >= MOST_CLASSES) throw new Refusal(CLASS_CODE.LIMIT_REACHED, 'Too many classes');
    const { id, groupId } = classes.create({ name, managerId: call.userId, memberIds: [] });
    return { classId: id, groupId, createTime: new Date().toISOString() };
  }),

  [`PUT ${CLASS}`](call) {
    const { classes } = call.school;
    const own = ownClass(call);
    mustBeTutor(call);
    const name = nameIn(call);
    if (name !== own.name) call.context.record.groups.change(own.groupId, call.userId, { name });
    const { allowJoinRequest } = call.fields;
    if (allowJoinRequest !== undefined) classes.setOpen(own, allowJoinRequest === true);
    return { displayId: classes.displayId(own.id) };
  },

  [`POST ${CLASS}/search/`](call) {
    const { accounts, groups } = call.context.record;
    const displayId = call.text('displayId');
    const found = call.school.classes.find(displayId);
    if (!found) throw new Refusal(CLASS_CODE.NOT_FOUND, 'Nobody can join by this number');
    return {
      className: found.name,
      displayId,
      classIcon: '',
      creatorName: accounts.get(found.creatorId)!.nickname,
      creatorPortrait: portraitAddress(call.context, found.creatorId),
      groupId: found.groupId,
      isAlreadyIn: groups.hasMember(found.groupId, call.userId),
      classDetailUri: `class|${found.id}`,
    };
  },

  [`POST ${CLASS}/dismiss`](call) {
    const own = ownClass(call);
    if (isInLesson(call.school, own.id)) throw new Refusal(CLASS_CODE.DISBAND_LIVE, 'A lesson is going on');
    call.context.record.groups.dismiss(own.groupId, call.userId);
    return {};
  },

  [`POST ${CLASS}/quit`](call) {
    const { id, groupId, role } = classOf(call);
    if (role === 'creator') throw notAllowed('Who has made the class can only disband it');
    if (isInLesson(call.school, id)) throw new Refusal(CLASS_CODE.QUIT_LIVE, 'A lesson is going on');
    call.context.record.groups.remove(groupId, call.userId, [call.userId]);
    return {};
  },

  [`GET ${CLASS}/:classId/memberlist`](call) {
    const { classes } = call.school;
    const own = classOf(call);
    const { entries } = call.context.record.groups.members(own.groupId, { limit: Number.MAX_SAFE_INTEGER });
    const tutorIds = classes.tutorIds(own.id);
    const roleOf = (userId: string): ClassRole =>
      userId === own.creatorId ? 'creator' : tutorIds.includes(userId) ? 'teacher' : 'student';
    return {
      role: own.role,
      displayId: classes.displayId(own.id),
      allowJoinRequest: classes.isOpen(own),
      classMemberList: entries
        .filter(({ gone }) => !gone)
        .map(({ account, nickname }) => ({
          userId: account.id,
          role: roleOf(account.id),
          userNickname: account.nickname,
          mbNickName: nickname,
          imageURL: portraitAddress(call.context, account.id),
        })),
    };
  },

  [`DELETE ${CLASS}/:classId/member`](call) {
    const { groupId } = ownClass(call);
    mustBeTutor(call, CLASS_CODE.NO_CERTIFICATE);
    call.context.record.groups.remove(groupId, call.userId, call.texts('memberIdList'));
    return {};
  },

  [`GET ${CLASS}/:classId/teacher`](call) {
    const memberIds = call.context.record.groups.memberIds(ownClass(call).groupId);
    return { teacherInfoList: memberIds.filter((id) => isCertified(call, id)).map((userId) => ({ userId })) };
  },

  [`PUT ${CLASS}/:classId/teacher`](call) {
    const { classes } = call.school;
    const { id, groupId } = ownClass(call);
    mustBeTutor(call, CLASS_CODE.NO_CERTIFICATE);
    const memberIds = call.context.record.groups.memberIds(groupId);
    const tutorIds = classes.tutorIds(id);
    const others = call.texts('userIdList').filter((userId) => userId !== call.userId);
    const isFit = (userId: string) => memberIds.includes(userId) && (tutorIds.includes(userId) || isCertified(call, userId));
    if (!others.every(isFit)) throw notAllowed('Somebody is no certified tutor of the class');
    classes.setTutors(id, others);
    return {};
  },

  [`POST ${CLASS}/:classId/data`](call) {
    const { id, name } = ownClass(call);
    mustBeTutor(call);
    const invitationText = textsIn(call.language)['class.invitation'].replace('{1}', call.school.classes.displayId(id)).replace('{0}', () => name);
    return { invitationText };
  },

  async [`POST ${CLASS}/:classId/member/import`](call) {
    const { accounts, friends, groups } = call.context.record;
    const { groupId } = ownClass(call);
    mustBeTutor(call, CLASS_CODE.NO_CERTIFICATE);
    const [file] = call.files('file');
    const names = file && file.size <= LARGEST_SHEET ? await readAccounts(call.userId, file) : undefined;
    if (!names) throw notAllowed('The file is no sheet');
    if (!names.length) throw new Refusal(CLASS_CODE.EMPTY_SHEET, 'The sheet names nobody');

    const memberIds = groups.memberIds(groupId);
    const found = names.map((account, index) => {
      const id = index < MOST_IN_SHEET ? accounts.find(account)?.id : undefined;
      const resultDesc =
        index >= MOST_IN_SHEET ? REASON.tooMany
        : id === undefined ? REASON.unknown
        : memberIds.includes(id) ? REASON.member
        : friends.hasBlocked(id, call.userId) ? REASON.unwilling
        : '';
      return { account, id, resultDesc };
    });
    const added = found.flatMap(({ id, resultDesc }) => (id === undefined || resultDesc ? [] : id));
    if (memberIds.length + added.length > MOST_MEMBERS) throw new Refusal(CLASS_CODE.FULL, 'The class is full');
    groups.add(groupId, call.userId, added);
    const failedItems = found.filter(({ resultDesc }) => resultDesc).map(({ account, resultDesc }) => ({ account, resultDesc }));
    return { successNum: added.length, failedNum: failedItems.length, failedItems };
  },

  'GET /edu/edge/ecocs/v1/template': ({ language }) => makeTemplate(language),
};
