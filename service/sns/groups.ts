import { hasRefusedWords } from '../clientApi/nickname';
import type { Group, Member } from '../record';
import { Refusal } from '../refusal';
import { toId, wrongRequest, type Call, type Operation } from './call';
import { RESULT } from './codes';
import { publicInfo } from './users';

const FIRST_MEMBERS = 4;

const groupInfo = (group: Group) => ({
  grpID: Number(group.id),
  grpManagerUID: Number(group.managerId),
  grpName: group.name,
  grpTags: group.tags,
  image_url: group.imageUrl,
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

function groupName(call: Call): string {
  const name = call.text('grpName', 100);
  if (hasRefusedWords(name)) throw new Refusal(RESULT.refusedName, 'The name has refused words');
  return name;
}

/** Who can be brought into a group: the user's friends. The others are told by name. */
function invitees({ account, context }: Call, ids: string[]): { userIds: string[]; failUserList: number[] } {
  const { friends } = context.record;
  const others = [...new Set(ids)].filter((id) => id !== account.id);
  const isWilling = (id: string) => friends.are(account.id, id) && !friends.hasBlocked(id, account.id);
  return { userIds: others.filter(isWilling), failUserList: others.filter((id) => !isWilling(id)).map(Number) };
}

export const groupOperations: Record<string, Operation> = {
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

  findGroup(call) {
    const group = call.existingGroup();
    const { entries } = call.context.record.groups.members(group.id, {});
    const first = entries.filter(({ gone }) => !gone).slice(0, FIRST_MEMBERS);
    return {
      group: { grpID: Number(group.id), grpName: group.name },
      firstMemberList: first.map((member) => memberInfo(call, group, member)),
    };
  },

  createGroup(call) {
    call.checkPhone();
    const name = groupName(call);
    const { userIds: memberIds, failUserList } = invitees(call, call.ids('userList'));
    const group = call.context.record.groups.create({
      name,
      managerId: call.account.id,
      memberIds,
      tags: call.number('grpTags'),
      imageUrl: call.text('grpImgUrl'),
    });
    const { grpID, createTime } = groupInfo(group);
    return { result: 0, grpID, createTime, failUserList, failUserCauses: [] };
  },

  inviteToJoinGrp(call) {
    call.checkPhone();
    const { groups } = call.context.record;
    const group = call.group();
    const ids = [...call.ids('userList'), ...call.records('crossSiteUserList').map(({ userID }) => toId(userID))];
    const newIds = ids.filter((id) => !groups.hasMember(group.id, id));
    if (ids.length && !newIds.length) throw new Refusal(RESULT.alreadyMember, 'All are members already');
    // Where the manager has to agree, only the manager can bring people in.
    const isFree = !group.needsApproval || group.managerId === call.account.id;
    if (!isFree) return { result: 0, failUserList: [...new Set(newIds)].map(Number) };
    const { userIds, failUserList } = invitees(call, newIds);
    groups.add(group.id, call.account.id, userIds);
    return { result: 0, failUserList };
  },

  /** Friends are brought in at once, so that nobody has an invitation or a request to answer. */
  agreeToJoinGrp(call) {
    const group = call.existingGroup();
    const isMember = call.context.record.groups.hasMember(group.id, call.account.id);
    throw new Refusal(
      isMember ? RESULT.alreadyMember : RESULT.notAllowed,
      isMember ? 'A member already' : 'No invitation',
    );
  },
  approveGrpApply(call) {
    call.ownGroup();
    return { result: 1 };
  },
  getGrpNotifyList: () => ({ hasMore: 0, groupNotifyList: [] }),
  delGrpNotifyList: () => ({}),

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
    const userIds = call.ids('userList').filter((id) => id !== call.account.id);
    groups.remove(group.id, call.account.id, userIds);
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
