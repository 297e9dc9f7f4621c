import { MAIN_EVENTS } from '@/common/messages';
import type { GroupInfo } from '@/common/socialNetwork';
import { ACCOUNT } from '@/framework/common/account';
import { HttpError } from '@/framework/common/http';
import { eventBus, injector, scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { memberSheets } from '@/renderer/memberSheets';
import type { Imported, MembersHost, MemberTexts, SheetRefusal } from '@/ui/addMembers/host';
import { toast } from '@/ui/toast';
import { ImportAddType, ReportResult } from '../../../common/classroomEnums';
import { CLASS_CODE, RESULT_CODE } from '../../../common/records';
import { tellError, tellOffline } from '../../components/tell';
import { api } from '../../server/api';
import { classroomEventBus } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { request } from '../../server/request';
import { useClassroomStore } from '../../server/store';

const texts: MemberTexts = {
  fromFriends: 'KVT_Add_From_Friend',
  byHand: 'KVT_Add_From_Hand',
  fromSheet: 'KVT_Add_From_Import',
  account: 'KVT_Add_MobileOrEmail',
  search: 'KVT_Add_Search',
  invite: 'KVT_Send_Invitation',
  sheet: 'KVT_Teacher_UploadStudent',
  import: 'KVT_Common_Import',
  sheetHint: 'KVT_Uploaded_Tip',
  template: 'KVT_Common_DownloadTemplate',
  templateName: 'KVT_Import_DefaultName',
  isEmpty: 'KVT_Liveportal_FileRuleNull',
  isLarge: 'KVT_Liveportal_FileRuleSize',
  nameIsLong: 'KTV_Common_FileNameNotMoreCharacters',
  nameIsEmpty: 'KVT_Common_FileNameNotNull',
  isOther: 'KVT_Common_FileTypeIsXLS',
  nameIsRefused: 'KVT_Common_FileNameNotContainSpecialCharater',
  nameIsHidden: 'KVT_Common_FileNameNotStartWith',
  outcome: 'KVT_Liveportal_InviteResult_all',
  failedAccount: 'KVT_Common_Account',
  reason: 'KVT_Common_FailedReason',
  isMember: 'KVT_Liveportal_MemberInClass',
  isUnknown: 'KVT_Liveportal_User_NotExist',
  groupIsGone: 'KVT_Liveportal_Class_NotExist',
  otherReason: 'KVT_Liveportal_Class_ImportError',
};

/** By the social-network service's `errorCode`. */
const INVITATION_FAILURES: Record<number, string> = {
  2: 'KVT_Invite_Limit_User',
  3: 'KVT_Invite_Limit_Invite',
  1005: 'KVT_Liveportal_User_NotExist',
  1009: 'KVT_Invite_Member_Exists',
  1030: 'KVT_Invite_Unbind_phone',
};

const { SUCCEED, FAILED } = ReportResult;
const log = scopedLogger('addStudents', 'classroom');

/** A class with its group, for the dialog that brings people in. `changed` hears when somebody has come. */
export function classMembersHost(
  classId: string,
  { grpID, siteID, setFlags }: GroupInfo,
  memberIds: readonly string[],
  { changed, isTutorRefusal }: { changed(): void; isTutorRefusal(code: number | undefined): boolean },
): MembersHost {
  const store = useClassroomStore();

  async function invite(people: readonly { id: string; siteId?: number }[], way: 'friends' | 'account'): Promise<void> {
    const addType = way === 'friends' ? ImportAddType.FRIENDS : ImportAddType.ACCOUNT;
    if (way === 'account' && people.some(({ siteId }) => siteId !== siteID)) {
      log.info('[addStudents]siteId diff err');
      return tellError('KVT_Send_Diff_Site');
    }
    const userId = injector.get(ACCOUNT)!.getAccountInfo().userInfo.userId!;
    try {
      await api.inviteToJoinGrp(userId, grpID, people.map(({ id }) => id), i18n.locale);
      classroomReporter.reportImportMember(addType, String(grpID), SUCCEED, people.length, 0);
      toast(i18n.t('KVT_Liveportal_InvitationSent'), 'success');
      changed();
    } catch (error) {
      const { errorCode = 0, errorDesc } = Object(error) as { errorCode?: number; errorDesc?: string };
      const refusal = errorDesc ? { resultCode: errorCode, resultDesc: errorDesc } : undefined;
      classroomReporter.reportImportMember(addType, String(grpID), FAILED, undefined, undefined, refusal);
      if (!(error instanceof HttpError)) return tellError(INVITATION_FAILURES[errorCode] ?? 'KVT_Invite_Failed');
      classroomEventBus.emit('change-unanswered');
      tellOffline();
    }
  }

  function refusal(code?: number): SheetRefusal {
    switch (code) {
      case CLASS_CODE.FULL:
        return { reason: i18n.t('KVT_Liveportal_ImportStu_Failed_Limit') };
      case CLASS_CODE.EMPTY_SHEET:
        return { reason: i18n.t('KVT_Liveportal_FileRuleNull'), isForgotten: true };
      case undefined:
        classroomEventBus.emit('change-unanswered');
        return { reason: i18n.t('KVT_Liveportal_WinOfflineRetryDesc') };
      default:
        return isTutorRefusal(code) ? {} : { reason: i18n.t('KVT_Common_FileImportFailed') };
    }
  }

  function templateRefused(code?: number): void {
    if (code === RESULT_CODE.NOT_APPROVED) eventBus.emit('supplement-info');
    if (code === undefined) tellOffline();
    else tellError('KVT_Common_DownloadTemplateFailed');
  }

  const sheets = memberSheets({ client: request, classId, refusal, templateRefused });

  async function importSheet(file: File): Promise<Imported | SheetRefusal> {
    const outcome = await sheets.import(file);
    if ('successNum' in outcome && outcome.successNum) changed();
    return outcome;
  }

  async function fetchTemplate(): Promise<Uint8Array<ArrayBuffer> | undefined> {
    if (!store.templateUrl) return sheets.fetchTemplate();
    await runtime.ask(MAIN_EVENTS.OPEN_EXTERNALLY, store.templateUrl);
    return undefined;
  }

  return { texts, group: { siteID, setFlags, memberIds }, invite, sheets: { import: importSheet, fetchTemplate } };
}
