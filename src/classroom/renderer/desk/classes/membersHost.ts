import { MAIN_EVENTS } from '@/common/messages';
import { ACCOUNT } from '@/framework/common/account';
import { eventBus, injector, scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import type { Imported, MembersHost, MemberTexts, SheetRefusal } from '@/ui/addMembers/host';
import { isSupportCrossStation } from '@/ui/addMembers/host';
import { toast } from '@/ui/toast';
import { ImportAddType, ReportResult } from '../../../common/classroomEnums';
import { CLASS_CODE, RESULT_CODE, type Answer } from '../../../common/records';
import { tellError } from '../../components/tell';
import { api } from '../../server/api';
import type { GroupInfo } from '../../server/api/groups';
import { classroomReporter } from '../../server/reports';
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

/** The class whose group this is, for the dialog that brings people in. `changed` hears when somebody has come. */
export function classMembersHost({ grpID, siteID, setFlags }: GroupInfo, memberIds: readonly string[], changed: () => void): MembersHost {
  const store = useClassroomStore();
  const classId = store.selectClassId;

  async function invite(people: readonly { id: string; siteId?: number }[], way: 'friends' | 'account'): Promise<void> {
    const addType = way === 'friends' ? ImportAddType.FRIENDS : ImportAddType.ACCOUNT;
    const isDistant = people.some(({ siteId }) => siteId !== siteID);
    if (way === 'account' && isDistant && !isSupportCrossStation(setFlags)) {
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
      tellError(INVITATION_FAILURES[errorCode] ?? 'KVT_Invite_Failed');
    }
  }

  async function importSheet(file: File): Promise<Imported | SheetRefusal> {
    const form = new FormData();
    form.append('file', file);
    form.append('fileSize', String(file.size));
    const data = await api.importClassMember(classId, form).then((answer) => answer.data, () => undefined);
    if (data?.result?.resultCode === RESULT_CODE.OK) {
      const { successNum, failedNum, failedItems } = data;
      classroomReporter.reportImportMember(ImportAddType.ACCOUNT, classId, SUCCEED, successNum, failedNum);
      if (successNum) changed();
      return { successNum, failedNum, failedItems };
    }
    classroomReporter.reportImportMember(ImportAddType.ACCOUNT, classId, FAILED, undefined, undefined, data?.result);
    switch (data?.result?.resultCode) {
      case CLASS_CODE.FULL:
        return { reason: i18n.t('KVT_Liveportal_ImportStu_Failed_Limit') };
      case CLASS_CODE.EMPTY_SHEET:
        return { reason: i18n.t('KVT_Liveportal_FileRuleNull'), isForgotten: true };
      case CLASS_CODE.NO_CERTIFICATE:
        eventBus.emit('supplement-info');
        return {};
      default:
        return { reason: i18n.t('KVT_Common_FileImportFailed') };
    }
  }

  async function fetchTemplate(): Promise<Uint8Array<ArrayBuffer> | undefined> {
    if (store.templateUrl) {
      runtime.send(MAIN_EVENTS.OPEN_EXTERNALLY, store.templateUrl);
      return undefined;
    }
    const told = (outcome: unknown) => classroomReporter.reportDevEvent('ImportStudents', 'download', 'getTemplate', outcome);
    const bytes = await api.getTemplate().then(({ data }) => data, () => undefined);
    const refusal = bytes && refusalIn(bytes);
    told(refusal?.result ?? (bytes ? 'success' : 'enter catch failed!'));
    if (bytes && !refusal) return bytes;
    if (refusal?.result.resultCode === RESULT_CODE.NOT_APPROVED) eventBus.emit('supplement-info');
    tellError('KVT_Common_DownloadTemplateFailed');
    return undefined;
  }

  return { texts, group: { siteID, setFlags, memberIds }, invite, sheets: { import: importSheet, fetchTemplate } };
}

/** The service's answer in place of the file. */
function refusalIn(bytes: Uint8Array): Answer | undefined {
  try {
    return JSON.parse(new TextDecoder().decode(bytes)) as Answer;
  } catch {
    return undefined;
  }
}
