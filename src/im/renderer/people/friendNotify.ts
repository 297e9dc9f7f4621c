import { eventBus } from '@/framework/common/events';
import { i18n } from '@/langs';
import type { FriendNotifyRecord } from '../records';
import { isOpen as isOpenForGroup, REQUEST_TYPE } from './groups/requests/request';
import { isOld } from './names';
import type { SocialParts } from './parts';

/** `type` of a friend notice whose request was accepted. */
export const ACCEPTED = 3;
/** `notifiedSide` of one that the user got. */
export const RECEIVED = 1;

const SENT = 'OV_Contact_TobeVerified';
const ADDED = 'OV_Contact_Added';
const ACCEPT = 'OV_Contact_Agrees';
const EXPIRED = 'OV_Contact_Expired';

/** By `notifiedSide` and type: what the user's own request shows, and what a received one shows. */
const LABELS: Record<number, string[]> = {
  0: [SENT, ADDED, SENT, ADDED, SENT, SENT, SENT],
  1: [ACCEPT, ADDED, ACCEPT, ADDED, ACCEPT, ADDED, ACCEPT],
};

/** Whether the request waits for the user's answer; it may be too late for that. */
export const canBeAccepted = ({ type, notifiedSide }: Pick<FriendNotifyRecord, 'type' | 'notifiedSide'>): boolean =>
  LABELS[notifiedSide]?.[type] === ACCEPT;

/** Whether the answer can still be given. */
export const isOpen = (request: FriendNotifyRecord): boolean => canBeAccepted(request) && !isOld(request.sendTime);

/** The label of a friend notice; empty for one that nobody knows. */
export function handleInviteFrdType(type: number, notify: { notifiedSide: number | null; send_time?: string | number | null }): string {
  const side = Number(notify.notifiedSide);
  const key = side === 1 && type !== ACCEPTED && isOld(notify.send_time) ? EXPIRED : LABELS[side]?.[type];
  return key ? i18n.t(`IM_MODULE.${key}`) : '';
}

/** Notices about friend requests, and the count of all invitations that are new. */
export class FriendNotify {
  constructor(private readonly parts: Pick<SocialParts, 'store' | 'database'>) {}

  /** Counts anew and tells the store and the menu. */
  async getUnreadNum(): Promise<void> {
    const { database, store } = this.parts;
    const [friends, groups] = await Promise.all([database.queryUnreadFriendNotifies(), database.queryGroupNotifies()]);
    const teams = groups.filter((request) => request.type === REQUEST_TYPE.INVITATION && isOpenForGroup(request)).length;
    const total = friends.filter(({ send_time }) => !isOld(send_time)).length + teams;
    store.updateUnreadFrdInviteNumber(total);
    store.updateUnReadTeamInviteNumber(teams);
    eventBus.emit('get-invite', total);
  }

  /** The stored notices, the latest first. */
  async getLocalMsgNotify(): Promise<FriendNotifyRecord[]> {
    const { database } = this.parts;
    const [rows, notes] = await Promise.all([database.queryFriendNotifies(), database.queryFriendNotifyNotes()]);
    const noteOf = new Map(notes.map(({ user_id, note }) => [user_id, note]));
    return rows
      .filter(({ type }) => type !== null)
      .map((row) => ({
        frdId: row.user_id!,
        imageUrl: row.image_url ?? '',
        nickName: row.nick_name ?? '',
        remarkName: row.remark_name ?? '',
        notifiedSide: Number(row.notifiedSide),
        type: row.type!,
        sendTime: row.send_time ?? '',
        note: noteOf.get(row.user_id) ?? '',
      }));
  }
}
