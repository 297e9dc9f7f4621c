import { getDefultUrl } from '@/common/defaultPicture';
import { sceneAttributes, type SceneGroup } from '@/common/offers/team';
import { CHAT_TYPE, GROUP_TYPE } from '../../../common/messageValues';
import type { SocialParts } from '../parts';

/** Stores the new group with its conversation, which is shown at once. */
export async function addSceneGroup(
  { database, root, store }: Pick<SocialParts, 'database' | 'root' | 'store'>,
  group: SceneGroup,
) {
  const { userId = '', portraitIcon, siteId, userCountryCode } = root.userInfo;
  const id = String(group.groupId);
  const name = group.groupName ?? '';
  const attributes = sceneAttributes(group.type);
  const last = {
    msgId: group.msgId ?? '',
    lastMessage: group.lastMessage ?? '',
    lastMessageDate: Math.floor(Date.now() / 1000) * 1000,
    chatType: CHAT_TYPE.GROUP,
  };
  await database.saveGroup({
    grpID: id,
    userID: userId,
    grpName: name,
    grpTags: GROUP_TYPE.TEAM,
    grpImgUrl: portraitIcon || getDefultUrl(userId),
    userList: [],
    siteID: siteId,
    nationalCode: userCountryCode,
    groupFlag: group.setFlags ?? '',
    qrExpireTime: group.qrExpireTime,
    createTime: group.createTime,
    crossSite: 0,
    invitationNeedApproval: 1,
    imageURLDownload: group.imageURLDownload ?? '',
    qrCode: group.qrCode ?? '',
    grpMbVersion: group.grpMbVersion ?? '',
    attributes,
    groupState: 0,
  });
  await database.saveConversation({
    userId: id,
    ...last,
    messageUnreadNumber: group.msgUnreadNum ?? 0,
    grpNameType: group.grpNameType ?? 1,
    msgTypeValue: group.msgTypeValue ?? 1,
    sendMsgStatus: group.sendMsgStatus,
  });
  store.updateConversationListSpec({
    userId: id,
    userName: name,
    grpName: name,
    grpNameType: 1,
    ...last,
    msgUnreadNum: 0,
    chatMembers: group.chatMembers ?? [],
    groupType: GROUP_TYPE.TEAM,
    srvAttributes: attributes,
  });
}
