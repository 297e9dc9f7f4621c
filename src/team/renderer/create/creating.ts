import type { SceneGroup } from '@/common/offers/team';
import { report } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { Submission } from '@/renderer/submissions';
import { CreateClassErrorCode, CreateTeamErrorCode } from '../../common/constants';
import { requestCreateTeam } from '../imsnsServices';
import { teamRequest } from '../teamRequest';

interface Result {
  resultCode: number;
  resultDesc: string;
}

export type Made = Required<Pick<SceneGroup, 'type' | 'classId' | 'groupId' | 'createTime' | 'groupName'>>;

/** Why there is no group: beside the name, or in passing. */
export type Refusal = { field: string } | { toast: string };

const EVENTS = ['12020601', '671810601'];
const [SUCCEED, FAILED] = [1, 2];

const toast = (key: string): Refusal => ({ toast: i18n.t(key) });
const badName = (): Refusal => ({ field: i18n.t('OV_Liveportal_Invalid_Name') });

export async function createTeam(groupName: string, submit: Submission): Promise<Made | Refusal> {
  const reply = await submit({ groupName }, requestCreateTeam);
  switch (reply?.rtnCode) {
    case undefined:
      return toast('OV_Network_error_message');
    case 0: {
      const { teamId: classId, groupId, createTime } = reply;
      return { type: 'team', classId, groupId, createTime, groupName };
    }
    case CreateTeamErrorCode.NAME_RESTRICTED:
    case CreateTeamErrorCode.CONTAINS_ILLEGAL_CHARACTERS:
      return badName();
    case CreateTeamErrorCode.CREATE_TEAM_GROUP_UPPER_LIMIT:
      return toast('OV_Liveportal_CreateTeam_Failed_Limit');
    default:
      return toast('OV_create_group_fail');
  }
}

export async function createClass(groupName: string, orgId: string, submit: Submission): Promise<Made | Refusal> {
  const answer = await submit({ name: groupName.trim(), orgId }, (request) =>
    teamRequest.post<{ result: Result; classId: string; groupId: string; createTime: number } | undefined>('/edu/edge/ecocs/v1/class', request),
  ).then(({ data }) => data, () => 'timeout' as const);
  if (!answer || answer === 'timeout') {
    tell({ resultCode: -1, resultDesc: answer ? 'create Course timeout' : 'create Course fail' });
    return toast('OV_Network_error_message');
  }
  tell(answer.result);
  switch (answer.result.resultCode) {
    case 0: {
      const { classId, groupId, createTime } = answer;
      return { type: 'class', classId, groupId, createTime, groupName };
    }
    case CreateClassErrorCode.CONTAINS_ILLEGAL_CHARACTERS:
      return badName();
    case CreateClassErrorCode.CREATECLASS_FAILED_LIMIT:
    case CreateClassErrorCode.CREATE_CLASS_GROUP_UPPER_LIMIT:
      return toast('OV_Liveportal_CreateClass_Failed_Limit');
    default:
      return toast('OV_Liveportal_CreateClass_Failed_Other');
  }
}

function tell({ resultCode, resultDesc }: Result): void {
  const outcome = resultCode === 0 ? { result: SUCCEED } : { result: FAILED, resultCode, resultDesc };
  for (const event of EVENTS) report(event, 'CreateClass', outcome);
}
