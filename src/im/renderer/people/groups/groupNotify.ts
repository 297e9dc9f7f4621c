import { i18n } from '@/langs';
import type { Person } from '@/ui/person';
import type { ConversationRecord, GroupNotifyRecord } from '../../records';
import { isNoNickName, isOld } from '../names';

/** `type` of a group notice. Each way to join has a type of its own while the request waits, and once it is approved. */
export const NOTIFY_TYPE = { INVITATION: 19, CODE: 20, CODE_APPROVED: 21, JOIN: 23, JOIN_APPROVED: 24, EXPIRED: 1001 } as const;
/** `newly_recieved_notify` of an invitation. */
export const ANSWER = { NONE: 0, ACCEPTED: 1, DISBANDED: 2 } as const;

/** `add_type`: how somebody came to a group. Whom a member brings has none. */
const WAY = { CODE: 0, CLASS: 1, LINK: 2, SEARCH: 3 };
const FROM_CLASS: readonly (number | null)[] = [WAY.CLASS, WAY.SEARCH];

/** Between the applicant's name and the group's, in the last message of the group assistant. */
const GRP_CONVERSATION_FLAG = '2%+SpeCiAl+5_E+sIgn+%8';

/** Whether nobody waits for the user's yes any more. */
export const isAnswered = ({ type, newly_recieved_notify }: GroupNotifyRecord): boolean =>
  type === NOTIFY_TYPE.INVITATION
    ? newly_recieved_notify !== ANSWER.NONE
    : type !== NOTIFY_TYPE.CODE && type !== NOTIFY_TYPE.JOIN;

/** Whether the user can still say yes. */
export const isOpen = (notify: GroupNotifyRecord): boolean => !isAnswered(notify) && !isOld(notify.send_time);

export function stateOf(notify: GroupNotifyRecord): string {
  if (isOpen(notify)) return i18n.t('IM_MODULE.OV_Contact_Agrees');
  const { type, newly_recieved_notify } = notify;
  const isAccepted =
    type === NOTIFY_TYPE.INVITATION
      ? newly_recieved_notify === ANSWER.ACCEPTED
      : type === NOTIFY_TYPE.CODE_APPROVED || type === NOTIFY_TYPE.JOIN_APPROVED;
  return isAccepted ? i18n.t('IM_MODULE.OV_Group_Consented') : i18n.t('IM_MODULE.OV_Contact_Expired');
}

/** Who is to join the group. */
export function applicantOf(notify: GroupNotifyRecord): Person {
  const isInitiator = notify.add_type === WAY.CODE || FROM_CLASS.includes(notify.add_type);
  return isInitiator
    ? { id: notify.user_id ?? '', name: isNoNickName(notify.user_nickname), picture: notify.user_image_url ?? '' }
    : { id: notify.change_user_id ?? '', name: isNoNickName(notify.change_user_nick_name), picture: notify.change_user_image_url ?? '' };
}

/** Why somebody wants to join, where they say so, and how they came to the group. */
export function reasonsOf({ add_type, group_name, invite_note, user_nickname }: GroupNotifyRecord): string[] {
  const way =
    add_type === WAY.CODE ? i18n.t('IM_MODULE.OV_Group_Scan_Group_QR_Code')
    : FROM_CLASS.includes(add_type) ? i18n.t('IM_MODULE.OV_Group_Class', [group_name ?? ''])
    : i18n.t('IM_MODULE.OV_Group_Member', [isNoNickName(user_nickname)]);
  const from = i18n.t('IM_MODULE.OV_Group_From', [way]);
  return invite_note ? [i18n.t('IM_MODULE.OV_Group_Reasons_for_Application', [invite_note]), from] : [from];
}

/** What the group assistant's conversation keeps of the newest request. */
export const assistantMessage = (notify: GroupNotifyRecord) =>
  applicantOf(notify).name + GRP_CONVERSATION_FLAG + (notify.group_name ?? '');

/** The same as people read it. */
export function assistantPreview({ groupType, lastMessage = '' }: ConversationRecord): string {
  if (groupType === WAY.CODE) return i18n.t('IM_MODULE.OV_Group_Scan_Group_QR_Code');
  if (groupType === WAY.LINK) return i18n.t('IM_MODULE.OV_Group_Share_Link_Invitation');
  const [name, group = ''] = lastMessage.split(GRP_CONVERSATION_FLAG);
  return i18n.t('IM_MODULE.OV_Group_Application_Join', [isNoNickName(name), group]);
}
