import { GROUP_SERVICE_LIST } from '@/common/offers/team';
import { injector } from '@/framework/common/injector';
import { i18n } from '@/langs';
import type { Submission } from '@/renderer/submissions';
import { SEND_MSG_STATUS } from '../../../common/messageValues';
import { quietly } from '../../database';
import type { SnsClient } from '../../sns/client';
import type { InvitationReply } from '@/common/socialNetwork';
import { newGroupConversation } from '../../store/conversations';
import { UntilDone } from '../../untilDone';
import type { DeletedChats } from '../deletedChats';
import { GROUP_PICTURE, type HeadInfoCache } from '../headInfo';
import { isNoNickName } from '../names';
import type { SocialParts } from '../parts';
import { idOf, inviteSuccessTips, inviteToJoinGrpTips, nameOf, setUserList, type AnyPerson } from './groupOperation';
import type { ChangedGroups } from './changedGroups';
import type { GroupService } from './groupService';
import type { MemberSync } from './memberSync';
import type { RequestSync } from './requests/requestSync';

/** Ends without a word: the group is gone, or everybody is in it. */
const SILENT = [1008, 1009];
const REFUSED_NAME = 1029;

type Handover = 'done' | 'refused' | 'unanswered';

interface GroupParts extends Pick<SocialParts, 'store' | 'root' | 'database' | 'mesBox'> {
  sns: SnsClient;
  groupService: GroupService;
  changedGroups: ChangedGroups;
  members: MemberSync;
  headInfo: HeadInfoCache;
  groupNotifySync: RequestSync;
  deletedChats: DeletedChats;
}

/** What the user does with groups. Each tells what came of it; who is in a group then is what the server says. */
export class GroupActions {
  /** By new group, those of other sites, whom its first line names: the server's notice of them would say the same again. */
  readonly #named = new Map<string, Set<string>>();
  /** New groups that still need their services. */
  readonly #services: UntilDone<{ groupId: string; siteId?: number }>;

  constructor(private readonly parts: GroupParts) {
    const serve = async (group: { groupId: string; siteId?: number }) => (await injector.get(GROUP_SERVICE_LIST)?.transSyncTeam(group)) ?? true;
    this.#services = new UntilDone('unserved_groups', parts.database, ({ groupId }) => groupId, serve);
  }

  /** Goes on with what the last session has left. */
  resume(): Promise<void> {
    return this.#services.resume();
  }

  end(): void {
    this.#services.end();
  }

  /** Whether the new group's first line has named all of them. */
  hasNamed(grpID: string, userIds: readonly string[]): boolean {
    const named = this.#named.get(grpID);
    return userIds.length > 0 && userIds.every((id) => named?.delete(id));
  }

  /** Makes a group and lists its chat. Its id; nothing when there is none. */
  async create(people: readonly AnyPerson[], grpName: string, submit: Submission): Promise<string | undefined> {
    const { database, groupService, mesBox, root, sns, store } = this.parts;
    const { userList } = setUserList([...people], root.userInfo);
    const near = userList[root.userInfo.siteId ?? 0] ?? [];
    const far = people.filter((person) => !near.includes(idOf(person)));
    const wanted = { grpName, grpTags: 0, grpImgUrl: GROUP_PICTURE, userList: near, supportCrossSite: '0' };
    const created = await submit(wanted, (request) => sns.post('IGroup/createGroup', request));
    const reply = created?.CreateGroupRsp;
    if (reply?.result) inviteSuccessTips(reply.result);
    else if (Number(created?.resultCode) === REFUSED_NAME) mesBox(i18n.t('IM_MODULE.OV_Contain_Limited_text'));
    else if (!reply?.grpID) mesBox(i18n.t('IM_MODULE.OV_Message_FailedCreateGroup'));
    if (!reply?.grpID || reply.result) return undefined;

    const grpID = String(reply.grpID);
    // The group's chat needn't wait for its services.
    void quietly(this.#services.do({ groupId: grpID, siteId: root.userInfo.siteId }));
    // People of other sites can only be asked once the group is there.
    const named = new Set(far.map(idOf));
    this.#named.set(grpID, named);
    const answer = far.length ? (await this.#invite(grpID, far, '', 1))?.InviteToJoinGrpRsp : {};
    await groupService.ensureGroup(grpID);
    const group = { grpID, grpName, grpTags: 0, srvAttributes: '', grpManagerUID: root.userInfo.userId ?? '' };
    await store.ConvListFromFriendList(newGroupConversation(group));
    const replies = [reply, answer ?? { failUserList: far.map(idOf) }];
    const failed = new Set(replies.flatMap(refusedBy).map(String));
    const asked = people.filter((person) => !failed.has(idOf(person)));
    const members = new Set((await database.queryMembers(grpID)).map(({ user_id }) => user_id));
    // Nobody is known to be missing while the members can't be had.
    const isWaiting = (person: AnyPerson) => members.size > 0 && !members.has(idOf(person));
    const namesOf = (some: readonly AnyPerson[]) => some.map((person) => isNoNickName(nameOf(person)));
    const invited = namesOf(asked.filter((person) => !isWaiting(person)));
    if (invited.length) await this.#say(grpID, SEND_MSG_STATUS.INVITED_TIP, i18n.t('IM_MODULE.OV_Notify_You_Invites', [invited]));
    for (const person of asked.filter(isWaiting)) named.delete(idOf(person));
    const waiting = namesOf(asked.filter(isWaiting));
    if (waiting.length) await this.#say(grpID, SEND_MSG_STATUS.REFUSED_TIP, i18n.t('IM_MODULE.OV_Notify_Not_Accepted_Yet', [waiting]));
    await this.#tellRefusals(grpID, replies);
    return grpID;
  }

  /** Brings friends into a group, or asks whoever has to agree. */
  async invite(grpID: string, people: readonly AnyPerson[], reason = ''): Promise<void> {
    const { members, mesBox } = this.parts;
    const answer = await this.#invite(grpID, people, reason, 0);
    const reply = answer?.InviteToJoinGrpRsp;
    if (!reply) {
      if (!SILENT.includes(Number(answer?.resultCode))) mesBox(i18n.t('IM_MODULE.OV_Message_InviteFailedTip'));
      return;
    }
    inviteToJoinGrpTips(reply.result ?? 0);
    if (!reply.result) await members.syncGroup(grpID);
    await this.#tellRefusals(grpID, [reply]);
  }

  /** False when the server refuses, which is told. */
  async rename(grpID: string, grpName: string): Promise<boolean> {
    const { changedGroups, database, mesBox, sns, store } = this.parts;
    const code = Number((await sns.post('IGroup/updateGroupInfo', { grpID, grpName }))?.resultCode);
    if (code !== 0) {
      mesBox(i18n.t(code === REFUSED_NAME ? 'IM_MODULE.OV_Contain_Limited_text' : 'IM_MODULE.OV_Groupinfo_Change_Groupname_Fail'));
      return false;
    }
    await database.setGroupName({ grpID, groupName: grpName });
    await store.renameGroup(grpID, grpName);
    // Somebody else may have given it a later one, whose notice was here first.
    await changedGroups.add(grpID);
    return true;
  }

  async removeMember(grpID: string, userId: string): Promise<void> {
    const { members, mesBox, sns } = this.parts;
    if (await sns.ask('IGroup/delGrpMember', { grpID, userList: [userId] })) await members.syncGroup(grpID);
    else mesBox(i18n.t('IM_MODULE.OV_Message_Operation_failed'));
  }

  /** Makes somebody else the manager. False when the server refuses, which is told. */
  async transfer(grpID: string, userId: string): Promise<boolean> {
    const { groupNotifySync, members, mesBox, sns } = this.parts;
    const isDone = Boolean(await sns.ask('IGroup/transferGroup', { grpID, dstUID: [userId] }));
    if (isDone) {
      await members.syncGroup(grpID);
      // Who wants to join waits for the new manager now.
      await groupNotifySync.delGrpApplication(grpID);
    } else mesBox(i18n.t('IM_MODULE.OV_Message_Failed_transfer'));
    return isDone;
  }

  /** Leaves a group. The manager hands it over first; who is alone disbands it. False when that failed, which is told. */
  leave(grpID: string): Promise<boolean> {
    return this.parts.deletedChats.byUser(grpID, () => this.#leave(grpID));
  }

  /** The group is over for everybody. False when the server refuses, which is told. */
  dismiss(grpID: string): Promise<boolean> {
    return this.parts.deletedChats.byUser(grpID, () => this.#dismiss(grpID, 'IM_MODULE.OV_Message_SuccessGroup'));
  }

  async #leave(grpID: string): Promise<boolean> {
    const { database, members, mesBox, root, sns } = this.parts;
    const isManager = async () => (await database.queryGroup(grpID))[0]?.manager_id === root.userInfo.userId;
    const others = async () => (await database.queryMembers(grpID)).flatMap(({ user_id }) => (user_id === root.userInfo.userId ? [] : user_id!));
    let outcome: Handover = (await isManager()) ? await this.#handOver(grpID, await others()) : 'done';
    // The notice of who has just left, or manages the group now, may still be on its way.
    if (outcome === 'refused' && (await members.syncGroup(grpID)) === 'unanswered') outcome = 'unanswered';
    if (outcome === 'refused' && (await isManager())) {
      if (!(await others()).length) return this.#dismiss(grpID, 'IM_MODULE.OV_Message_QuitGroupChat_Success');
      mesBox(i18n.t('IM_MODULE.OV_Message_ExitFailedAndGogroupManagement'));
      return false;
    }
    const isDone = outcome !== 'unanswered' && Boolean(await sns.ask('IGroup/quitGroup', { grpID }));
    mesBox(isDone ? i18n.t('IM_MODULE.OV_Message_QuitGroupChat_Success') : i18n.t('IM_MODULE.OV_Message_ExitFailed'));
    if (isDone) await this.#forget(grpID);
    return isDone;
  }

  async #dismiss(grpID: string, success: string): Promise<boolean> {
    const { mesBox, sns } = this.parts;
    const isDone = Boolean(await sns.ask('IGroup/DismissGroup', { grpID }));
    mesBox(isDone ? i18n.t(success) : i18n.t('IM_MODULE.OV_Message_FailGroup'));
    if (isDone) await this.#forget(grpID);
    return isDone;
  }

  /** To the first member whom the server takes. Where it doesn't answer, nobody waits for it once more. */
  async #handOver(grpID: string, candidates: readonly string[]): Promise<Handover> {
    for (const dstUID of candidates) {
      const answer = await this.parts.sns.post('IGroup/transferGroup', { grpID, dstUID });
      if (!answer) return 'unanswered';
      if (Number(answer.resultCode) === 0) return 'done';
    }
    return 'refused';
  }

  async #forget(grpID: string): Promise<void> {
    const { deletedChats, groupNotifySync, headInfo, members, store } = this.parts;
    await members.deleteGroup(grpID);
    // Only now: the server's notice of this would list a group that is stored again.
    await deletedChats.delete(grpID);
    await groupNotifySync.delGrpApplication(grpID);
    headInfo.deletGrpInStroe(grpID);
    store.setGroupList(store.groupList.filter((group) => group.grpID !== grpID));
  }

  #invite(grpID: string, people: readonly AnyPerson[], inviteNote: string, ifInviteWhenCreate: number) {
    const { userListSql } = setUserList([...people], this.parts.root.userInfo);
    return this.parts.sns.post('IGroup/inviteToJoinGrp', {
      grpID,
      userList: userListSql.map(({ mbUID }) => mbUID),
      crossSiteUserList: userListSql.map(({ mbUID, siteId, nationalCode }) => ({ userID: mbUID, siteID: siteId, rCY: nationalCode })),
      ifInviteWhenCreate,
      inviteNote,
    });
  }

  /** Names those who are not in the group after all. */
  async #tellRefusals(id: string, replies: readonly InvitationReply[]): Promise<void> {
    const { headInfo } = this.parts;
    const nameById = async (userId: string) => isNoNickName((await headInfo.getHeadInfo(userId, 1)).name);
    const failed = [...new Set(replies.flatMap(({ failUserList = [] }) => failUserList).map(String))];
    if (failed.length) {
      const users = await Promise.all(failed.map(async (uid) => ({ uid, uname: await nameById(uid) })));
      await this.#say(id, SEND_MSG_STATUS.NOT_FRIENDS_GROUP_TIP, JSON.stringify(users));
    }
    const unwilling = replies.flatMap(({ failUserCauses = [] }) => failUserCauses);
    if (unwilling.length) {
      const names = await Promise.all(unwilling.map(({ userID }) => nameById(String(userID))));
      await this.#say(id, SEND_MSG_STATUS.REFUSED_TIP, i18n.t('IM_MODULE.OV_Message_RejectsJoin_Group', [names]));
    }
  }

  /** The list goes on showing what somebody has written there already. */
  #say(id: string, status: number, text: string): Promise<void> {
    const { store } = this.parts;
    return store.addLocalTip({ chatType: 'groupchat', id }, { status, text, isUnlisted: Boolean(store.conversationOf(id)?.msgId) });
  }
}

const refusedBy = ({ failUserList = [], failUserCauses = [] }: InvitationReply) => [
  ...failUserList,
  ...failUserCauses.map(({ userID }) => userID),
];
