import { HomeCountryUtils } from '@/common/homeCountry';
import { i18n } from '@/langs';
import type { RootStore } from '@/renderer/store/root';
import { mesBox } from '../../mesBox';
import type { GroupMemberRecord } from '../../records';

/** A person as a contact, a stored user or a member of a group. */
export interface AnyPerson {
  user_id?: string | null;
  frdUID?: string | number;
  mbUID?: string | number;
  remark_name?: string | null;
  remarkName?: string;
  nick_name?: string | null;
  nickName?: string;
  imageURL?: string;
  img_url?: string;
  siteId?: number;
  nationalCode?: string;
  site_id?: number | null;
  national_code?: string | null;
}

/** A member for the social network's group operations. */
export interface SnsMember {
  mbUID: string;
  userNickname: string;
  joinTime: '';
  siteId?: number;
  nationalCode?: string;
  imageURL?: string;
}

export const idOf = ({ user_id, frdUID }: AnyPerson) => String(user_id || frdUID);
export const nameOf = ({ remark_name, remarkName, nick_name, nickName }: AnyPerson) =>
  remark_name || remarkName || nick_name || nickName || '';

/** The people as members of a group to be made, and their ids by site. */
export function setUserList(people: AnyPerson[], user: RootStore['userInfo']) {
  const userList: Record<number, string[]> = { 1: [], 5: [], 7: [], 8: [] };
  const userListSql = people.map((person): SnsMember => {
    const siteId = person.siteId || user.siteId;
    userList[siteId ?? 0]?.push(idOf(person));
    return {
      mbUID: idOf(person),
      userNickname: nameOf(person),
      joinTime: '',
      siteId,
      nationalCode: person.nationalCode || user.countryCode,
      imageURL: person.imageURL,
    };
  });
  return { userListSql, userList };
}

const CREATED: Record<string, string> = {
  1: 'OV_Message_TooManyMembers',
  2: 'OV_Message_FamilyGroupsLimit',
  3: 'OV_Message_CommomGroupsLimit',
  4: 'OV_Message_MemberNeedConfirm',
  5: 'OV_Message_MaximumNumber_Of_SharedGroups',
  6: 'OV_Message_Minor_Creator',
  1001: 'OV_Message_SystemError',
  1002: 'OV_Message_SessionNotExist',
  nofriend: 'OV_Message_PleaseSelectFriend',
};

const INVITED: Record<string, string> = {
  1: 'OV_Message_WaitingFor_Consent_New',
  2: 'OV_Message_TooManyMembersInvited',
  3: 'OV_Message_TooManyInvitations',
  4: 'OV_Message_Invite_NeedConfirm',
  5: 'OV_Message_Invite_User_HasJoined',
  6: 'OV_Message_Invite_Child_Transfer',
  7: 'OV_Message_Invite_Contains_accounts',
  8: 'OV_Message_Invite_blocklist_user',
};

function tell(key: string | undefined): void {
  if (key) mesBox(i18n.t(`IM_MODULE.${key}`));
}

/** Tells what came of making a group, where there is something to tell. */
export function inviteSuccessTips(code: number | string): void {
  const isAbroad = code === 'nofriend' && HomeCountryUtils.getHomeCountry() !== 'CN';
  tell(isAbroad ? 'OV_Message_PleaseSelectFriend_EUR' : CREATED[code]);
}

/** Tells what came of an invitation into a group. */
export function inviteToJoinGrpTips(code: number | string): void {
  tell(INVITED[code]);
}

/* Nothing calls these yet. */

export function setChatMembers(people: AnyPerson[]): GroupMemberRecord[] {
  return people.map((person) => ({
    user_id: idOf(person),
    nick_name: nameOf(person),
    image_url: person.imageURL || person.img_url,
    site_id: person.site_id,
    national_code: person.national_code,
  }));
}

/** Marks the candidates who are in the group already. */
export function judgeGroupHasHim(
  members: AnyPerson[] | undefined,
  candidates: (AnyPerson & { hasInGroup?: boolean })[] | undefined,
): void {
  const ids = new Set(members?.map(({ user_id, mbUID, frdUID }) => String(user_id || mbUID || frdUID)));
  for (const candidate of candidates ?? []) if (ids.has(idOf(candidate))) candidate.hasInGroup = true;
}

export function invitFailTips(result: string): void {
  if (result === 'error') tell('OV_Message_InviteFailedTip');
}
