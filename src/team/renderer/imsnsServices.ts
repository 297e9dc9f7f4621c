import type { TeamServiceItem } from '@/common/offers/team';
import { RZP_SERVICE, rzpUtil } from '@/common/rzpUtil';
import { tokenFirst } from '@/common/login/endpoints';
import { ACCOUNT } from '@/framework/common/account';
import { injector, scopedLogger, stateStore } from '@/framework/renderer';
import { createHttpClient } from '@/framework/renderer/http';
import { i18n } from '@/langs';
import { signService } from '@/renderer/login/services';
import { useRootStore } from '@/renderer/store/root';
import { toast } from '@/ui/toast';
import { NOTICE_ACTION, SENSITIVE_CONTENT, TeamServiceType } from '../common/constants';

const log = scopedLogger('imsns-services', 'team');
const client = createHttpClient({ timeout: 15_000 });

/** The group, and the site whose server knows it. */
interface Place {
  groupId: string;
  siteId?: number | null;
}

interface Reply {
  rtnCode: number;
  rtnDesc?: string;
  resultDesc?: string;
}

const TEAM_TAGS = 5;
/** Seconds: for good. */
const NEVER_EXPIRES = 3_153_600_000;

const addressOf = (siteId?: number | null) =>
  siteId ? rzpUtil.getRzpServiceUrlBySite(siteId, RZP_SERVICE.ORVANE) : (stateStore().getItem('my.rzp.userInfoUrl') ?? '');

/** Nothing where no answer came. */
async function send<T>(method: string, fields: Record<string, unknown>, siteId?: number | null): Promise<(Reply & T) | undefined> {
  try {
    const authorization = tokenFirst(injector.get(ACCOUNT)!.getAT());
    const sign = await signService.getSign();
    const { data } = await client.post<Reply & T>(addressOf(siteId), { method, authorization, sign, ...fields });
    if (data?.rtnCode !== 0) log.error(`${method} has answered ${data?.rtnCode}: ${data?.rtnDesc ?? data?.resultDesc}`);
    return data;
  } catch (error) {
    log.error(`${method} has failed:`, error);
    return undefined;
  }
}

/** Nothing for a refusal, either. */
async function read<T>(method: string, { groupId, siteId }: Place, fields: Record<string, unknown> = {}): Promise<(Reply & T) | undefined> {
  const reply = await send<T>(method, { groupId, ...fields }, siteId);
  return reply?.rtnCode === 0 ? reply : undefined;
}

/** Items without a page for this client are none. */
const shown = (services?: readonly TeamServiceItem[]) => services?.filter(({ platformUri }) => platformUri?.pc) ?? [];

/** What becomes of a notice that was to be written; the person has read why it wasn't. */
export type NoticeOutcome = 'done' | 'sensitive' | 'failed';

async function write(method: string, place: Place, fields: { content: string } & Record<string, unknown>): Promise<NoticeOutcome> {
  const { groupId, siteId } = place;
  const code = (await send(method, { groupId, appId: TeamServiceType.GROUP_PUBLIC, ...fields }, siteId))?.rtnCode;
  // Without an answer the notice may have been written all the same.
  const isDone = code === undefined ? (await requestGroupTodo(place))?.content === fields.content : code === 0;
  if (isDone) return 'done';
  toast(i18n.t(code === SENSITIVE_CONTENT ? 'OV_Sensitive_content' : 'OV_group_owner_pulish_fail'), 'error');
  return code === SENSITIVE_CONTENT ? 'sensitive' : 'failed';
}

/** What is new for the user in the group, and after how many seconds to ask again. */
export async function requestTeamServicesTodo(place: Place): Promise<{ services: TeamServiceItem[]; expiresIn?: number } | undefined> {
  const reply = await read<{ services?: TeamServiceItem[]; expiresIn?: number }>('client.teamServicesTodo', place);
  return reply && { services: shown(reply.services), expiresIn: reply.expiresIn };
}

export async function requestTeamInfo(place: Place): Promise<TeamServiceItem[] | undefined> {
  const reply = await read<{ services?: TeamServiceItem[] }>('client.teamInfo', place);
  return reply && shown(reply.services);
}

export async function requestTeamServicesTodoAck(place: Place, todoId: string, serviceId: string): Promise<boolean> {
  return (await read('client.teamServicesTodoAck', place, { todoId, serviceId })) !== undefined;
}

/** The group's notice: neither field while there is none. */
export function requestGroupTodo(place: Place): Promise<{ id?: string; content?: string } | undefined> {
  const appId = TeamServiceType.GROUP_PUBLIC;
  return read<{ id?: string; content?: string }>('client.getGroupTodo', place, { appId, serviceId: appId });
}

export function requestCreateGroupTodo(place: Place, content: string): Promise<NoticeOutcome> {
  const fields = { content, serviceId: TeamServiceType.GROUP_PUBLIC, needAck: 0, expiresIn: NEVER_EXPIRES };
  return write('client.createGroupTodo', place, fields);
}

/** A text of blanks clears the notice. */
export function requestUpdateGroupTodo(place: Place, todoId: string, content: string): Promise<NoticeOutcome> {
  const action = content.trim() ? NOTICE_ACTION.SAVE : NOTICE_ACTION.CLEAR;
  return write('client.updateGroupTodo', place, { todoId, content, action, serviceId: TeamServiceType.GROUP_PUBLIC });
}

/** Gives a chat group its services. */
export async function requestSyncTeam(place: Place): Promise<boolean> {
  const country = useRootStore().userInfo.userCountryCode;
  return (await read('client.syncTeam', place, { templateId: TeamServiceType.NRMAL_GROUP_TEMPLATE_ID, country })) !== undefined;
}

/** Always at the user's own site. */
export function requestCreateTeam(given: { groupName: string; requestId: string }): Promise<(Reply & { teamId: string; groupId: string; createTime: number }) | undefined> {
  return send('client.createTeam', { ...given, templateId: TeamServiceType.TEAM_GROUP_TEMPLATE_ID, grpTags: TEAM_TAGS });
}
