import { shallowReactive, shallowRef } from 'vue';
import { getDefultUrl } from '@/common/defaultPicture';
import type { GroupListItem } from '@/common/offers/im';
import { i18n } from '@/langs';
import type { ConversationInsert, ListedConversation } from '../../common/database';
import type { CONVERSATION, Whole } from '../../common/databaseRecords';
import { CHAT_TYPE } from '../../common/messageValues';
import { GROUP_PICTURE } from '../people/headInfo';
import { isNoNickName } from '../people/names';
import type { ConversationRecord } from '../records';

type Change = Partial<ConversationRecord> & { userId: string };

const dateOf = ({ lastMessageDate }: ConversationRecord) => lastMessageDate ?? 0;

/**
 * All conversations as they are shown, the latest first. A record changes in place, so that only its own row is drawn
 * anew; the list is another one only when its order or its members change.
 */
export function conversationList(tellUnread: (total: number) => void) {
  const conversationListSpec = shallowRef<readonly ConversationRecord[]>([]);
  const records = new Map<string, ConversationRecord>();
  let unread = 0;

  function countUnread(change: number): void {
    unread += change;
    if (change) tellUnread(unread);
  }

  /** Changes the records, or adds them; of those with the same date the last one comes first. */
  function updateConversations(changes: Change[]): void {
    if (!changes.length) return;
    const moved = new Set<ConversationRecord>();
    let more = 0;
    for (const change of changes) {
      const listed = records.get(change.userId);
      const record = listed ?? shallowReactive<ConversationRecord>({ chatType: CHAT_TYPE.SINGLE, msgUnreadNum: 0, ...change });
      more += (change.msgUnreadNum ?? record.msgUnreadNum) - (listed?.msgUnreadNum ?? 0);
      if (listed) Object.assign(listed, change);
      else records.set(change.userId, record);
      moved.delete(record);
      moved.add(record);
    }
    countUnread(more);
    arrange(moved);
  }

  /** Changes a record where it stands. Nothing for a conversation that isn't listed. */
  function changeConversation(userId: string, change: Partial<ConversationRecord>): void {
    const record = records.get(userId);
    if (!record) return;
    if (change.msgUnreadNum !== undefined) countUnread(change.msgUnreadNum - record.msgUnreadNum);
    Object.assign(record, change);
  }

  function removeConversation(userId: string): void {
    const record = records.get(userId);
    if (!record) return;
    records.delete(userId);
    conversationListSpec.value = conversationListSpec.value.filter((each) => each !== record);
    countUnread(-record.msgUnreadNum);
  }

  function clearConversations(): void {
    records.clear();
    conversationListSpec.value = [];
    countUnread(-unread);
  }

  function arrange(moved: ReadonlySet<ConversationRecord>): void {
    const latest = [...moved].reverse().sort((a, b) => dateOf(b) - dateOf(a));
    const list = conversationListSpec.value;
    const next: ConversationRecord[] = [];
    let at = 0;
    for (const record of list) {
      if (moved.has(record)) continue;
      while (at < latest.length && dateOf(latest[at]!) >= dateOf(record)) next.push(latest[at++]!);
      next.push(record);
    }
    while (at < latest.length) next.push(latest[at++]!);
    if (next.length !== list.length || next.some((record, index) => record !== list[index])) conversationListSpec.value = next;
  }

  return {
    conversationListSpec,
    /** Where a view asks, it hears of a conversation that comes or goes, too. */
    conversationOf: (userId: string) => (conversationListSpec.value ? records.get(userId) : undefined),
    updateConversations,
    changeConversation,
    removeConversation,
    clearConversations,
  };
}

export type ConversationList = ReturnType<typeof conversationList>;

/** The conversation below, or the one above the last. */
export function neighbourOf(list: readonly ConversationRecord[], userId: string): ConversationRecord | undefined {
  const at = list.findIndex((conversation) => conversation.userId === userId);
  return at < 0 ? undefined : (list[at + 1] ?? list[at - 1]);
}

/** What the list calls a conversation. */
export function titleOf({ chatType, userName }: Pick<ConversationRecord, 'chatType' | 'userName'>): string {
  if (chatType === CHAT_TYPE.ASSISTANT) return i18n.t('IM_MODULE.OV_Group_Assistant');
  return chatType === CHAT_TYPE.SINGLE ? isNoNickName(userName) : (userName ?? '');
}

type GroupRow = Pick<
  ListedConversation,
  'group_name' | 'group_image_url' | 'group_type' | 'srv_attributes' | 'manager_id'
>;

/** What a conversation shows of its stored group. */
export function groupFields(row: GroupRow | undefined) {
  return {
    grpName: row?.group_name ?? '',
    userName: row?.group_name ?? '',
    image_url: row?.group_image_url || GROUP_PICTURE,
    manager_id: row?.manager_id ?? undefined,
    groupType: row?.group_type ?? undefined,
    srvAttributes: row?.srv_attributes ?? undefined,
  };
}

/** The conversation of a group in which nobody has written yet. */
export const newGroupConversation = (group: Pick<GroupListItem, 'grpID' | 'grpName' | 'grpTags' | 'srvAttributes' | 'grpManagerUID'>): ConversationRecord => ({
  userId: group.grpID,
  userName: group.grpName,
  grpName: group.grpName,
  grpNameType: group.grpName ? 1 : 2,
  image_url: GROUP_PICTURE,
  msgId: '',
  lastMessage: '',
  lastMessageDate: Date.now(),
  msgUnreadNum: 0,
  chatType: CHAT_TYPE.GROUP,
  groupType: group.grpTags,
  manager_id: group.grpManagerUID,
  srvAttributes: group.srvAttributes,
});

/** A stored conversation as the list shows it. */
export function listedRecord(row: ListedConversation): ConversationRecord {
  const record: ConversationRecord = {
    userId: row.user_id ?? '',
    chatType: row.chat_type ?? CHAT_TYPE.SINGLE,
    msgId: row.msg_id ?? '',
    lastMessage: row.last_message ?? '',
    lastMessageDate: Number(row.last_message_date) || 0,
    msgUnreadNum: row.message_unread_number ?? 0,
    grpNameType: row.grp_name_type ?? undefined,
    msgTypeValue: row.message_type ?? undefined,
    sendMsgStatus: row.send_message_status ?? undefined,
  };
  if (record.chatType === CHAT_TYPE.SINGLE) {
    record.userName = row.remark_name || row.nick_name || '';
    record.image_url = row.image_url || getDefultUrl(record.userId);
  } else if (record.chatType === CHAT_TYPE.GROUP) {
    Object.assign(record, groupFields(row));
  } else {
    record.userName = i18n.t('IM_MODULE.OV_Group_Assistant');
  }
  return record;
}

/** The conversation's row as it is stored. */
export function conversationRow(record: ConversationRecord): Whole<typeof CONVERSATION> & ConversationInsert {
  return {
    userId: record.userId,
    msgId: record.msgId,
    lastMessage: record.lastMessage,
    lastMessageDate: record.lastMessageDate,
    messageUnreadNumber: record.msgUnreadNum,
    chatType: record.chatType,
    grpNameType: record.grpNameType,
    msgTypeValue: record.msgTypeValue,
    sendMsgStatus: record.sendMsgStatus,
  };
}
