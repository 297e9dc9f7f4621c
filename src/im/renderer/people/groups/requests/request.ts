import { i18n } from '@/langs';
import type { Person } from '@/ui/person';
import type { ConversationRecord, GroupRequest } from '../../../records';
import { isNoNickName, isOld } from '../../names';

/** `type` of a request. Each way to join has a type of its own while the request waits, and once it is approved. */
export const REQUEST_TYPE = { INVITATION: 19, CODE: 20, CODE_APPROVED: 21, JOIN: 23, JOIN_APPROVED: 24, EXPIRED: 1001 } as const;
/** `newly_recieved_notify` of an invitation. */
export const ANSWER = { NONE: 0, ACCEPTED: 1, DISBANDED: 2 } as const;

/** `add_type`: how somebody came to a group. Whom a member brings has none. */
const WAY = { CODE: 0, CLASS: 1, LINK: 2, SEARCH: 3 };
const FROM_CLASS: readonly (number | null)[] = [WAY.CLASS, WAY.SEARCH];

/** Between the applicant's name and the group's, in the last message of the group assistant. */
const GRP_CONVERSATION_FLAG = '2%+SpeCiAl+5_E+sIgn+%8';

/** Whether nobody waits for the user's yes any more. */
export const isAnswered = ({ type, newly_recieved_notify }: GroupRequest): boolean =>
  type === REQUEST_TYPE.INVITATION
    ? newly_recieved_notify !== ANSWER.NONE
    : type !== REQUEST_TYPE.CODE && type !== REQUEST_TYPE.JOIN;

/** Whether the user can still say yes. */
export const isOpen = (request: GroupRequest): boolean => !isAnswered(request) && !isOld(request.send_time);

export function stateOf(request: GroupRequest): string {
  if (isOpen(request)) return i18n.t('IM_MODULE.OV_Contact_Agrees');
  const { type, newly_recieved_notify } = request;
  const isAccepted =
    type === REQUEST_TYPE.INVITATION
      ? newly_recieved_notify === ANSWER.ACCEPTED
      : type === REQUEST_TYPE.CODE_APPROVED || type === REQUEST_TYPE.JOIN_APPROVED;
  return isAccepted ? i18n.t('IM_MODULE.OV_Group_Consented') : i18n.t('IM_MODULE.OV_Contact_Expired');
}

/** Who is to join the group. */
export function applicantOf(request: GroupRequest): Person {
  const isInitiator = request.add_type === WAY.CODE || FROM_CLASS.includes(request.add_type);
  return isInitiator
    ? { id: request.user_id ?? '', name: isNoNickName(request.user_nickname), picture: request.user_image_url ?? '' }
    : { id: request.change_user_id ?? '', name: isNoNickName(request.change_user_nick_name), picture: request.change_user_image_url ?? '' };
}

/** Why somebody wants to join, where they say so, and how they came to the group. */
export function reasonsOf({ add_type, group_name, invite_note, user_nickname }: GroupRequest): string[] {
  const way =
    add_type === WAY.CODE ? i18n.t('IM_MODULE.OV_Group_Scan_Group_QR_Code')
    : FROM_CLASS.includes(add_type) ? i18n.t('IM_MODULE.OV_Group_Class', [group_name ?? ''])
    : i18n.t('IM_MODULE.OV_Group_Member', [isNoNickName(user_nickname)]);
  const from = i18n.t('IM_MODULE.OV_Group_From', [way]);
  return invite_note ? [i18n.t('IM_MODULE.OV_Group_Reasons_for_Application', [invite_note]), from] : [from];
}

/** What the group assistant's conversation keeps of the newest request. */
export const assistantMessage = (request: GroupRequest) =>
  applicantOf(request).name + GRP_CONVERSATION_FLAG + (request.group_name ?? '');

/** The last message of the group assistant's conversation, as people read it. */
export function assistantPreview({ groupType, lastMessage = '' }: ConversationRecord): string {
  if (groupType === WAY.CODE) return i18n.t('IM_MODULE.OV_Group_Scan_Group_QR_Code');
  if (groupType === WAY.LINK) return i18n.t('IM_MODULE.OV_Group_Share_Link_Invitation');
  const [name, group = ''] = lastMessage.split(GRP_CONVERSATION_FLAG);
  return i18n.t('IM_MODULE.OV_Group_Application_Join', [isNoNickName(name), group]);
}
