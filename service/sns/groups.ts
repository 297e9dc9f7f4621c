import { hasRefusedWords } from '../clientApi/nickname';
import { onlyOnce } from '../onlyOnce';
import { siteOf, type Group, type GroupRequest, type Member } from '../record';
import { WAY } from '../record/groupRequests';
import { MOST_MEMBERS, TEAM_TAGS } from '../record/groups';
import { PAGE_SIZE } from '../record/page';
import { Refusal } from '../refusal';
import { toId, wrongRequest, type Call, type Operations } from './call';
import { RESULT } from './codes';
import { publicInfo } from './users';

const FIRST_MEMBERS = 4;

/** `result` of an invitation and of a wish to join: in the group, or once somebody has agreed. */
const JOIN = { done: 0, waits: 1, full: 2 };
/** The same of a manager's yes. */
const APPROVAL = { done: 0, expired: 1 };
/** `action` of a notice. */
const ACTION = { invitation: 19, byCode: 20, application: 23 };

const groupInfo = (group: Group) => ({
  grpID: Number(group.id),
  grpManagerUID: Number(group.managerId),
  grpName: group.name,
  grpTags: group.tags,
  image_url: '',
  imageURLDownload: '',
  siteID: group.site,
  rCY: group.country,
  setFlags: group.flags,
  createTime: new Date(group.created).toISOString(),
  crossSite: Number(group.crossSite),
  invitationNeedApproval: Number(group.needsApproval),
  qrCode: '',
  qrExpireTime: '',
  grpMbVersion: group.memberVersion,
  srvAttributes: group.attributes,
});

function memberInfo(call: Call, group: Group, { account, nickname, joined, gone }: Member) {
  return {
    ...publicInfo(call, account),
    mbUID: Number(account.id),
    mbUIDStr: account.id,
    state: Number(gone),
    mbNickName: nickname,
    userNickname: account.nickname,
    joinTime: new Date(joined).toISOString(),
    role: Number(account.id === group.managerId),
  };
}

/** A request as its receiver hears of it. */
function notice(call: Call, { groupId, initiatorId, userId, way, isInvitation, note, time }: GroupRequest) {
  const { accounts, groups } = call.context.record;
  const initiator = publicInfo(call, accounts.get(initiatorId)!);
  const isOther = !isInvitation && way !== WAY.class && way !== WAY.search;
  const changed = isOther ? publicInfo(call, accounts.get(userId)!) : undefined;
  return {
    grpID: Number(groupId),
    grpName: groups.get(groupId)!.name,
    action: isInvitation ? ACTION.invitation : way === WAY.code ? ACTION.byCode : ACTION.application,
    operTime: new Date(time).toISOString(),
    addType: way ?? undefined,
    inviteNote: note,
    initiatorUID: initiator.userID,
    userNickName: initiator.nickName,
    userImageURL: initiator.imageURL,
    initiatorSiteID: initiator.siteID,
    initiatorRCY: initiator.rCY,
    chgUserID: changed?.userID,
    chgUserNickName: changed?.nickName,
    chgUserImageUrl: changed?.imageURL,
    chgUserSiteID: changed?.siteID,
    chgUserRCY: changed?.rCY,
  };
}

function groupName(call: Call): string {
  const name = call.text('grpName', 100);
  if (hasRefusedWords(name)) throw new Refusal(RESULT.refusedName, 'The name has refused words');
  return name;
}

/** Who can be brought into a group: the user's friends, into a team or class everybody. The others are told by name. */
function invitees({ account, context }: Call, ids: string[], isTeam = false): { userIds: string[]; failUserList: number[] } {
  const { friends } = context.record;
  const others = [...new Set(ids)].filter((id) => id !== account.id);
  const isWilling = (id: string) => (isTeam || friends.are(account.id, id)) && !friends.hasBlocked(id, account.id);
  return { userIds: others.filter(isWilling), failUserList: others.filter((id) => !isWilling(id)).map(Number) };
}

export const groupOperations: Operations<'IGroup'> = {
  GetUserGrpList(call) {
    const { version, total, entries } = call.page((page) => call.context.record.groups.list(call.account.id, page));
    const userGroupList = entries.map(({ group, gone, setFlags }) => ({
      grpID: Number(group.id),
      grpName: group.name,
      grpTags: group.tags,
      state: Number(gone),
      srvAttributes: group.attributes,
      setFlags,
    }));
    return { newVersion: version, totalNum: total, userGroupList };
  },

  getGrpMemberList(call) {
    const group = call.group();
    const { version, total, entries } = call.page((page) => call.context.record.groups.members(group.id, page));
    return {
      newVersion: version,
      totalNum: total,
      grpMemberList: entries.map((member) => memberInfo(call, group, member)),
    };
  },

  getGroupInfo: (call) => ({ groupInfo: groupInfo(call.group()) }),

  /** Numbers of groups can be guessed: only who has to do with one reads who is in it. */
  findGroup(call) {
    const { groupRequests, groups } = call.context.record;
    const { id: userId } = call.account;
    const group = call.existingGroup();
    if (!groups.isOpen(group.id) && !groups.hasMember(group.id, userId) && !groupRequests.isFor(group.id, userId))
      throw new Refusal(RESULT.notAllowed, 'The group is not open');
    const { entries } = groups.members(group.id, {});
    const first = entries.filter(({ gone }) => !gone).slice(0, FIRST_MEMBERS);
    return {
      group: { grpID: Number(group.id), grpName: group.name },
      firstMemberList: first.map((member) => memberInfo(call, group, member)),
    };
  },

  createGroup: onlyOnce((call) => {
    call.checkPhone();
    const name = groupName(call);
    const { userIds, failUserList } = invitees(call, call.ids('userList'));
    const { groupRequests, groups } = call.context.record;
    const freeMembers = groupRequests.freeSize - 1;
    const group = groups.create({
      name,
      managerId: call.account.id,
      memberIds: userIds.slice(0, freeMembers),
    });
    groupRequests.invite(group, call.account.id, userIds.slice(freeMembers));
    const { grpID, createTime } = groupInfo(group);
    return { result: 0, grpID, createTime, failUserList, failUserCauses: [] };
  }),

  inviteToJoinGrp(call) {
    call.checkPhone();
    const { accounts, groupRequests, groups } = call.context.record;
    const group = call.group();
    const isTeam = group.tags === TEAM_TAGS;
    const ids = [...call.ids('userList'), ...call.records('crossSiteUserList').map(({ userID }) => toId(userID))];
    const newIds = ids.filter((id) => !groups.hasMember(group.id, id));
    if (ids.length && !newIds.length) throw new Refusal(RESULT.alreadyMember, 'All are members already');
    if (newIds.some((id) => !accounts.get(id))) throw new Refusal(RESULT.unknownUser, 'Nobody has this id');
    if (isTeam && groups.memberIds(group.id).length + newIds.length > MOST_MEMBERS)
      throw new Refusal(RESULT.groupFull, 'The group is full');
    const { userIds, failUserList } = invitees(call, newIds, isTeam);
    const areIn = groupRequests.invite(group, call.account.id, userIds, call.text('inviteNote', 50));
    return { result: areIn ? JOIN.done : JOIN.waits, failUserList };
  },

  /** Only open classes are found by searching. Chat groups are joined by a code or a link, which phones show and read. */
  applyForJoinGrp(call) {
    const { groupRequests, groups } = call.context.record;
    const { id: userId } = call.account;
    const group = call.existingGroup();
    if (groups.hasMember(group.id, userId)) return { result: JOIN.done };
    if (!groups.isOpen(group.id) || call.number('addType') !== WAY.search)
      throw new Refusal(RESULT.notOpen, 'Nobody finds this group by searching');
    if (groups.memberIds(group.id).length >= MOST_MEMBERS) return { result: JOIN.full };
    return { result: groupRequests.apply(group, userId, WAY.search) ? JOIN.done : JOIN.waits };
  },

  agreeToJoinGrp(call) {
    const { id: userId } = call.account;
    const { groupRequests, groups } = call.context.record;
    const group = call.existingGroup();
    if (groups.hasMember(group.id, userId)) throw new Refusal(RESULT.alreadyMember, 'A member already');
    const invitation = groupRequests.list(userId).find((each) => each.groupId === group.id && each.isInvitation);
    if (!invitation || !groupRequests.accept(userId, invitation))
      throw new Refusal(RESULT.notAllowed, 'No invitation, or an old one');
    return {};
  },

  approveGrpApply(call) {
    const { groupRequests, groups } = call.context.record;
    const { id: groupId } = call.ownGroup();
    const initiatorId = call.id('applyUserID');
    const userId = call.text('chgUserID') ? call.id('chgUserID') : initiatorId;
    const isIn = groups.hasMember(groupId, userId) || groupRequests.accept(call.account.id, { groupId, initiatorId, userId });
    return { result: isIn ? APPROVAL.done : APPROVAL.expired };
  },

  getGrpNotifyList(call) {
    const { accounts, groupRequests } = call.context.record;
    const country = call.text('rCY');
    // Each site's server knows of its own people.
    const isNear = ({ initiatorId }: GroupRequest) => !country || accounts.get(initiatorId)!.site === siteOf(country);
    const waiting = groupRequests.list(call.account.id).filter(isNear);
    return {
      hasMore: Number(waiting.length > PAGE_SIZE),
      groupNotifyList: waiting.slice(0, PAGE_SIZE).map((request) => notice(call, request)),
    };
  },

  delGrpNotifyList(call) {
    const { id: receiverId } = call.account;
    for (const { action, grpID, initiatorUID, chgUserID } of call.records('delGroupNotifyList')) {
      const initiatorId = toId(initiatorUID);
      const userId = Number(action) === ACTION.invitation ? receiverId : toId(chgUserID || initiatorId);
      call.context.record.groupRequests.remove(receiverId, { groupId: toId(grpID), initiatorId, userId });
    }
    return {};
  },

  updateGroupInfo(call) {
    const { groups } = call.context.record;
    const group = call.group();
    const isManager = group.managerId === call.account.id;
    const name = call.has('grpName') ? groupName(call) : undefined;
    const needsApproval = call.has('invitationNeedApproval') ? call.number('invitationNeedApproval') === 1 : undefined;
    if (!isManager && (group.tags || needsApproval !== undefined)) call.ownGroup();
    groups.change(group.id, call.account.id, { name, needsApproval });
    return {};
  },

  transferGroup(call) {
    const { groups } = call.context.record;
    const group = call.ownGroup();
    const [managerId = ''] = call.ids('dstUID');
    if (!groups.hasMember(group.id, managerId)) throw new Refusal(RESULT.notAllowed, 'The new manager is no member');
    groups.change(group.id, call.account.id, { managerId });
    return {};
  },

  delGrpMember(call) {
    const { groups } = call.context.record;
    const group = call.ownGroup();
    groups.remove(group.id, call.account.id, call.ids('userList'));
    return { grpMbVersion: groups.get(group.id)!.memberVersion };
  },

  quitGroup(call) {
    const group = call.group();
    if (group.managerId === call.account.id)
      throw new Refusal(RESULT.notAllowed, 'The group needs another manager first');
    call.context.record.groups.remove(group.id, call.account.id, [call.account.id]);
    return {};
  },

  DismissGroup(call) {
    call.context.record.groups.dismiss(call.ownGroup().id, call.account.id);
    return {};
  },

  modifyMbNickname(call) {
    call.context.record.groups.rename(call.group().id, call.account.id, call.text('mbNickName', 50));
    return {};
  },

  getUserGrpSettings: (call) => call.context.record.groups.ownSettings(call.group().id, call.account.id)!,

  updateUserGrpSettings(call) {
    const { groups } = call.context.record;
    const group = call.group();
    const setFlags = call.has('setFlags') ? call.text('setFlags') : undefined;
    if (setFlags !== undefined && !/^\d{1,20}$/.test(setFlags)) throw wrongRequest('setFlags are no flags');
    groups.setOwnSettings(group.id, call.account.id, {
      setFlags,
      stickFlag: call.has('stickFlag') ? call.number('stickFlag') : undefined,
    });
    return {};
  },
};
