/*
 * Sends the user's answers about group requests to the server and writes the outcome to the
 * database. The methods leave the request they are given unchanged: #note or a delete changes the
 * stored row, and groupNotifySync.show() then reads the rows into the store again, so the write
 * has to come first. A call that fails for another reason than a disbanded group is reported
 * through mesBox and leaves the row as it was, so the same request can be answered again.
 */
import { i18n } from '@/langs';
import type { GroupRequest } from '../../../records';
import type { SnsClient } from '../../../sns/client';
import { timeOf } from '../../names';
import type { SocialParts } from '../../parts';
import type { MemberSync } from '../memberSync';
import { ANSWER, isAnswered, REQUEST_TYPE } from './request';
import type { RequestSync } from './requestSync';

const DISBANDED = 1008;
const ALREADY_MEMBER = 1009;

/** `result` of a manager's yes. */
const APPROVAL = { DONE: 0, EXPIRED: 1, LIMITED: 4, ALREADY_DONE: 5 };
const APPROVED = [APPROVAL.DONE, APPROVAL.LIMITED, APPROVAL.ALREADY_DONE];

/**
 * Has the same value as ANSWER.ACCEPTED, because one column means "seen" for an application and
 * "accepted" for an invitation. see() must therefore get applications: an invitation noted this
 * way would count as accepted.
 */
const SEEN = 1;

interface RequestParts extends Pick<SocialParts, 'database' | 'mesBox'> {
  sns: SnsClient;
  members: MemberSync;
  groupNotifySync: RequestSync;
}

/** The user answers invitations into groups, and those who want to join. Each tells what came of it. */
export class RequestActions {
  constructor(private readonly parts: RequestParts) {}

  /** The user joins the group. */
  async accept(invitation: GroupRequest): Promise<void> {
    const { groupNotifySync, members, sns } = this.parts;
    const grpID = invitation.group_id!;
    const code = Number((await sns.post('IGroup/agreeToJoinGrp', { grpID }))?.resultCode);
    // Without an answer the code is NaN, which equals neither number, so the general failure is
    // told and the invitation stays open. ALREADY_MEMBER counts as success.
    const isIn = code === 0 || code === ALREADY_MEMBER;
    if (!isIn) this.#tellFailure(code);
    if (!isIn && code !== DISBANDED) return;
    if (isIn) await members.syncGroup(grpID);
    // A disbanded group is noted as well. That makes isAnswered true, so the invitation stops
    // waiting, and stateOf shows it as expired.
    await this.#note(invitation, { answer: isIn ? ANSWER.ACCEPTED : ANSWER.DISBANDED });
    await groupNotifySync.show();
  }

  /** The user is in the groups, whoever has brought them there. */
  async joined(groupIds: readonly string[]): Promise<void> {
    const rows = await this.parts.database.queryGroupNotifies();
    const invitations = rows.filter(
      (request) => request.type === REQUEST_TYPE.INVITATION && !isAnswered(request) && groupIds.includes(request.group_id!),
    );
    if (!invitations.length) return;
    for (const invitation of invitations) await this.#note(invitation, { answer: ANSWER.ACCEPTED });
    await this.parts.groupNotifySync.show();
  }

  /** Lets somebody into the user's group. True when the server has decided; otherwise the user can try again. */
  async approve(request: GroupRequest): Promise<boolean> {
    const { groupNotifySync, sns } = this.parts;
    const answer = await sns.post('IGroup/approveGrpApply', {
      grpID: request.group_id,
      applyUserID: request.user_id,
      applyUserSiteID: request.initiator_site_id,
      applyUserRCY: request.initiator_national_code,
      chgUserID: request.change_user_id ?? '',
      chgUserSiteID: request.chg_user_site_id,
      chgUserRCY: request.chg_user_national_code,
      action: request.type,
    });
    const code = Number(answer?.resultCode);
    if (code !== 0) this.#tellFailure(code);
    if (code !== 0 && code !== DISBANDED) return false;
    // A disbanded group ends like an expired request. A missing result becomes -1, which matches
    // no branch below, so the row keeps its type.
    const result = code === DISBANDED ? APPROVAL.EXPIRED : (answer?.ApproveGrpApplyRsp?.result ?? -1);
    if (result === APPROVAL.ALREADY_DONE) await groupNotifySync.delGrpNotifyList([asEntry(request)]);
    // Type 20 becomes 21, and 23 becomes 24. #note also sets the answer to SEEN by default, so an
    // approved request no longer counts as unread.
    const approved = request.type === REQUEST_TYPE.CODE ? REQUEST_TYPE.CODE_APPROVED : REQUEST_TYPE.JOIN_APPROVED;
    if (APPROVED.includes(result)) await this.#note(request, { type: approved });
    else if (result === APPROVAL.EXPIRED) await this.#note(request, { type: REQUEST_TYPE.EXPIRED });
    await groupNotifySync.show();
    return true;
  }

  /** The user has seen who wants to join. */
  async see(requests: readonly GroupRequest[]): Promise<void> {
    const fresh = requests.filter(({ newly_recieved_notify }) => newly_recieved_notify !== SEEN);
    if (!fresh.length) return;
    for (const request of fresh) await this.#note(request, {});
    await this.parts.groupNotifySync.show();
  }

  /** Takes a request off its list. One that still waits stays unless the server forgets it, too, which is told. */
  async dismiss(request: GroupRequest): Promise<void> {
    const { database, groupNotifySync, mesBox } = this.parts;
    // The server is asked about a request that still waits; an answered one is deleted from the
    // database alone.
    if (!isAnswered(request) && !(await groupNotifySync.delGrpNotifyList([asEntry(request)]))) {
      return mesBox(i18n.t('IM_MODULE.OV_Message_Operation_failed'));
    }
    await database.deleteGroupNotify(keyOf(request));
    await groupNotifySync.show();
  }

  #note(request: GroupRequest, { type = request.type, answer = SEEN }: { type?: number | null; answer?: number }): Promise<void> {
    return this.parts.database.setGroupNotify({ ...keyOf(request), type, newlyRecievedNotify: answer });
  }

  #tellFailure(code: number): void {
    const key = code === DISBANDED ? 'IM_MODULE.OV_Message_Group_Disbanded' : 'IM_MODULE.OV_Group_Failed_Tip';
    this.parts.mesBox(i18n.t(key));
  }
}

/**
 * The empty string for a missing change_user_id is what RequestSync stores in that case, so the
 * key finds the row.
 */
const keyOf = ({ group_id, user_id, change_user_id }: GroupRequest) => ({
  grpID: group_id!,
  userID: user_id!,
  changeUserId: change_user_id ?? '',
});

/** As the server knows it. */
const asEntry = (request: GroupRequest) => ({
  action: request.type,
  grpID: request.group_id,
  grpName: request.group_name,
  initiatorUID: request.user_id,
  chgUserID: request.change_user_id || undefined,
  operTime: timeOf(request.send_time),
  userNickName: request.user_nickname,
  userImageURL: request.user_image_url,
  userImageURLDownload: request.user_image_url,
});
