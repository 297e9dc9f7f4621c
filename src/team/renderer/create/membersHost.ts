import { SNS_GROUP_API } from '@/common/offers/im';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import { memberSheets } from '@/renderer/memberSheets';
import { RendererUtils } from '@/renderer/RendererUtils';
import type { MembersHost, MemberTexts, SheetRefusal } from '@/ui/addMembers/host';
import { toast } from '@/ui/toast';
import { ImportMemberErrorCode } from '../../common/constants';
import { teamRequest } from '../teamRequest';
import type { Made } from './creating';

const texts: MemberTexts = {
  fromFriends: 'OV_Add_From_Friend',
  byHand: 'OV_Add_From_Hand',
  fromSheet: 'OV_Add_From_Import',
  account: 'OV_addMember_MobileOrEmail',
  search: 'OV_add_members_search',
  invite: 'OV_Send_Invitation',
  sheet: 'OV_addMember_UploadStudent',
  import: 'OV_Add_From_Import',
  sheetHint: 'OV_Uploaded_Tip',
  template: 'OV_Common_DownloadTemplate',
  templateName: 'OV_Import_DefaultName',
  isEmpty: 'OV_Liveportal_FileRuleNull',
  isLarge: 'OV_Liveportal_FileRuleSize',
  nameIsLong: 'OV_Common_FileNameNotMoreCharacters',
  nameIsEmpty: 'OV_Common_FileNameNotNull',
  isOther: 'OV_Common_FileTypeIsXLS',
  nameIsRefused: 'OV_Common_FileNameNotContainSpecialCharater',
  nameIsHidden: 'OV_Common_FileNameNotStartWith',
  outcome: 'OV_Liveportal_InviteResult_all',
  failedAccount: 'OV_Common_Account',
  reason: 'OV_Common_FailedReason',
  isMember: 'OV_Liveportal_MemberInGroup',
  isUnknown: 'OV_Liveportal_User_NotExist',
  groupIsGone: 'OV_Liveportal_Group_NotExist',
  otherReason: 'OV_Liveportal_Group_ImportError',
};

/** By the social network's `errorCode`. */
const INVITATION_FAILURES: Record<string, string> = {
  2: 'OV_Invite_Limit_User',
  3: 'OV_Invite_Limit_Invite',
  1009: 'OV_Invite_Member_Exists',
  1030: 'OV_Invite_Unbind_phone',
};

/** `addType` and `result` of the usage event. */
const WAYS = { friends: 1, account: 2 };
const [SUCCEED, FAILED, CANCELED] = [1, 2, 3] as const;

export const reportCancel = (groupId: string) => RendererUtils.reportImportMember(WAYS.friends, groupId, CANCELED);

/** The new team or class, for the dialog that brings people in. */
export async function teamMembersHost({ type, classId, groupId: id }: Made): Promise<MembersHost> {
  const groupId = String(id);
  const api = injector.get(SNS_GROUP_API)!;
  const start = Date.now();
  // Without it friends of other sites can't be chosen.
  const group = await api.requestGroupInfo(groupId).catch(() => undefined);
  const call = [crypto.randomUUID(), 'getGroupInfo', start, Date.now()] as const;
  if (group) RendererUtils.reportSNSSucceed({ data: { resultCode: 0 } }, ...call);
  else RendererUtils.reportSNSFailed({}, ...call);

  async function invite(people: readonly { id: string }[], way: keyof typeof WAYS): Promise<void> {
    const answer = await api.requestInviteToJoinGrp(groupId, people.map((person) => person.id)).catch(() => undefined);
    if (answer?.resultCode === 0) {
      RendererUtils.reportImportMember(WAYS[way], groupId, SUCCEED, people.length, 0);
      toast(i18n.t('OV_Liveportal_InvitationSent'), 'success');
      return;
    }
    const { errorCode, errorDesc } = answer?.CException ?? {};
    const error = errorCode && errorDesc ? { resultCode: errorCode, resultDesc: errorDesc } : undefined;
    RendererUtils.reportImportMember(WAYS[way], groupId, FAILED, undefined, undefined, error);
    toast(i18n.t(INVITATION_FAILURES[String(errorCode)] ?? 'OV_Invite_Failed'), 'error');
  }

  function refusal(code?: number): SheetRefusal {
    switch (code) {
      case undefined:
        return { reason: i18n.t('OV_Network_error_message') };
      case ImportMemberErrorCode.IMPORTSTU_FAILED_LIMIT:
        return { reason: i18n.t('OV_Liveportal_ImportStu_Failed_Limit') };
      case ImportMemberErrorCode.IMPORTSTU_FAILED_RULENULL:
        return { reason: i18n.t('OV_Liveportal_FileRuleNull'), isForgotten: true };
      default:
        return { reason: i18n.t('OV_Common_FileImportFailed') };
    }
  }

  const templateRefused = (code?: number) =>
    toast(i18n.t(code === undefined ? 'OV_Network_error_message' : 'OV_Common_DownloadTemplateFailed'), 'error');

  return {
    texts,
    group: { siteID: group?.siteID, setFlags: group?.setFlags, memberIds: [] },
    invite,
    ...(type === 'class' && {
      sheets: memberSheets({ client: teamRequest, classId: String(classId), refusal, templateRefused }),
    }),
  };
}
