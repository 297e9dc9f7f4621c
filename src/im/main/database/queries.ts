import type { DbQuery, PageRow } from '../../common/database';
import {
  CONVERSATION_COLUMNS, FOUND_USER_COLUMNS, FRIEND_COLUMNS, GROUP_COLUMNS, GROUP_LIST_COLUMNS, GROUP_NOTIFY,
  MESSAGE_COLUMNS, PAGE_COLUMNS, USER_COLUMNS,
} from '../../common/databaseRecords';
import { TABLES } from '../../common/databaseTables';
import type { Connection } from './connection';
import { idList, select, type Statements } from './statements';

/** Milliseconds after which a version counts no more. */
export const STALE_AFTER = 30 * 24 * 60 * 60 * 1000;

/** Names may be stored as they came, of any length. */
const FILE_NAME = 'safe_name(media_remark) AS media_remark';
const MESSAGE = `SELECT ${MESSAGE_COLUMNS.join(', ')}, ${FILE_NAME}, mts_download_status, media_url, media_thumbnail FROM t_message`;
const READ: Partial<Record<(typeof PAGE_COLUMNS)[number], string>> = { seq: 'CAST(seq AS TEXT) AS seq', media_remark: FILE_NAME };
const PAGE_LIST = PAGE_COLUMNS.map((column) => READ[column] ?? column);
const PAGE = `SELECT ${PAGE_LIST.join(', ')} FROM t_message`;

/** Groups for which a version of 1 is stored under the mark and their id. */
function groupsMarked(db: Connection, mark: string, since: number): { group_id: string }[] {
  return db.all(
    `SELECT substr(name, ?) AS group_id FROM t_version
     WHERE name GLOB ? AND version = '1' AND CAST(update_time AS INTEGER) >= ?`,
    mark.length + 1,
    `${mark}*`,
    since,
  );
}

export const dbQuery: Statements<DbQuery> = {
  queryMessage: (db, msgId) => db.all(`${MESSAGE} WHERE msg_id = ? AND msg_status IS NOT 3`, msgId),
  queryMessagesByIds: (db, msgIds) =>
    db.all(`${MESSAGE} WHERE msg_id IN (SELECT value FROM json_each(?)) AND msg_status IS NOT 3`, idList(msgIds)),
  queryMessagePage(db, page, size, orderColumn = 'msg_date', direction = 'DESC', conversationId = '') {
    // Both come from other processes and stand in the statement's text.
    if (!Object.hasOwn(TABLES.t_message, orderColumn)) throw new Error(`t_message has no column ${orderColumn}`);
    if (direction !== 'ASC' && direction !== 'DESC') throw new Error(`Rows are not ordered ${String(direction)}`);
    // With its table's name the column is meant; `seq` alone would be the text of the result.
    const order = `ORDER BY t_message.${orderColumn} ${direction}, _id ${direction} LIMIT ?, ?`;
    const place = [(page - 1) * size, size];
    return conversationId
      ? db.all<PageRow>(`${PAGE} WHERE user_id = ? AND msg_status IS NOT 3 ${order}`, conversationId, ...place)
      : db.all<PageRow>(`${PAGE} WHERE msg_status IS NOT 3 ${order}`, ...place);
  },
  queryMessagesBefore(db, conversationId, size, oldest) {
    const before = oldest ? 'AND (t_message.seq, _id) < (CAST(? AS INTEGER), ?)' : '';
    return db.all(
      `${PAGE} WHERE user_id = ? AND msg_status IS NOT 3 ${before} ORDER BY t_message.seq DESC, _id DESC LIMIT ?`,
      conversationId,
      ...(oldest ? [oldest.seq, oldest._id] : []),
      size,
    );
  },
  queryCipherMessages: (db, chatType, conversationId) =>
    db.all(
      `SELECT msg_data1 FROM t_message
       WHERE msg_content_type = 19 AND user_id = ? AND chat_type = ? AND msg_status IS NOT 3 ORDER BY _id`,
      conversationId,
      chatType,
    ),
  queryDraft: (db, conversationId) =>
    db.all('SELECT msg_content FROM t_message WHERE msg_status = 3 AND user_id = ?', conversationId),
  queryMessagesByContent: (db, content) =>
    db.all(
      `SELECT ${MESSAGE_COLUMNS.join(', ')} FROM t_message
       WHERE msg_content_type = 5 AND msg_content = ? AND msg_status IS NOT 7`,
      content,
    ),
  queryTipStatuses(db, conversationId, sendStates) {
    // States above 3 are those of tips, which have an index.
    const tips = sendStates.every((state) => state > 3) ? 'AND send_msg_status > 3' : '';
    return db.all(
      `SELECT send_msg_status FROM t_message
       WHERE user_id = ? AND send_msg_status IN (SELECT value FROM json_each(?)) ${tips}`,
      conversationId,
      JSON.stringify(sendStates),
    );
  },

  queryConversations: (db) =>
    db.all(`SELECT ${CONVERSATION_COLUMNS.join(', ')} FROM t_conversation ORDER BY last_message_date DESC`),
  queryConversationList: (db, from, count) =>
    db.all(
      `SELECT ${CONVERSATION_COLUMNS.map((column) => `t_conversation.${column}`).join(', ')},
         t_user.nick_name, t_user.remark_name, t_user.image_url,
         group_name, group_image_url, group_type, srv_attributes, manager_id
       FROM t_conversation
         LEFT JOIN t_user ON t_conversation.chat_type = 1 AND t_user.user_id = t_conversation.user_id
         LEFT JOIN t_group ON t_conversation.chat_type = 2 AND group_id = t_conversation.user_id
       ORDER BY last_message_date DESC, t_conversation._id DESC LIMIT ?, ?`,
      from,
      count,
    ),
  queryAssistantConversations: (db) => db.all('SELECT * FROM t_conversation WHERE chat_type >= 3'),
  queryConversationByMsg: (db, msgId) => select(db, 't_conversation', '*', { msg_id: msgId }),

  queryUser: (db, userId) => select(db, 't_user', USER_COLUMNS, { user_id: userId }),
  queryUsersBy(db, column, value) {
    if (!Object.hasOwn(TABLES.t_user, column)) throw new Error(`t_user has no column ${column}`);
    return select(db, 't_user', FOUND_USER_COLUMNS, { [column]: value });
  },
  queryUserName: (db, userId) =>
    select(db, 't_user', ['nick_name', 'remark_name', 'image_url_download'], { user_id: userId }),
  queryUserHead: (db, userId) =>
    select(db, 't_user', ['user_id', 'nick_name', 'remark_name', 'image_url_download', 'image_url'], {
      user_id: userId,
    }),
  queryUserSite: (db, userId) => select(db, 't_user', ['national_code', 'site_id'], { user_id: userId }),
  queryFriends: (db, isFriend) =>
    select(db, 't_user', FRIEND_COLUMNS, isFriend === undefined ? undefined : { is_friend: isFriend }),
  queryUsersByIds: (db, userIds) =>
    db.all('SELECT * FROM t_user WHERE user_id IN (SELECT value FROM json_each(?))', idList(userIds)),
  queryAllUsers: (db) => select(db, 't_user', '*'),

  queryGroup: (db, groupId) => select(db, 't_group', GROUP_COLUMNS, { group_id: groupId }),
  queryGroupRow: (db, groupId) => select(db, 't_group', '*', { group_id: groupId }),
  queryGroupHead: (db, groupId) =>
    select(db, 't_group', ['group_name', 'group_image_url', 'group_image_download_url'], { group_id: groupId }),
  queryGroupSite: (db, groupId) => select(db, 't_group', ['national_code', 'site_id'], { group_id: groupId }),
  queryMemberVersion: (db, groupId) =>
    select(db, 't_group', ['group_member_version', 'group_state'], { group_id: groupId }),
  queryGroupList: (db) => select(db, 't_group', GROUP_LIST_COLUMNS),
  queryAllGroups: (db) => select(db, 't_group', '*'),
  queryGroupManagerName: (db, groupId) =>
    db.all(
      `SELECT t_user.nick_name, t_user.remark_name
       FROM t_group LEFT JOIN t_user ON t_user.user_id = t_group.manager_id WHERE t_group.group_id = ?`,
      groupId,
    ),
  queryMembers: (db, groupId) =>
    db.all(
      `SELECT t_group_member.*, t_user.site_id, t_user.national_code, t_user.remark_name, t_user.nick_name
       FROM t_group_member LEFT JOIN t_user USING (user_id) WHERE group_id = ? ORDER BY join_time`,
      groupId,
    ),
  queryMemberUsers: (db, groupId) =>
    db.all(
      `SELECT t_user.user_id, t_user.nick_name, t_user.image_url
       FROM t_group_member JOIN t_user USING (user_id) WHERE group_id = ? ORDER BY join_time`,
      groupId,
    ),
  queryMembersWithGroup: (db, groupId) =>
    db.all(
      `SELECT t_group_member.*, t_group.group_name, t_group.group_type
       FROM t_group_member LEFT JOIN t_group USING (group_id) WHERE t_group_member.group_id = ? ORDER BY join_time`,
      groupId,
    ),
  queryMember: (db, groupId, userId) => select(db, 't_group_member', '*', { group_id: groupId, user_id: userId }),
  queryMembershipsOfUser: (db, userId) => select(db, 't_group_member', '*', { user_id: userId }),

  queryGroupNotifies: (db) =>
    db.all(`SELECT ${Object.keys(GROUP_NOTIFY).join(', ')} FROM t_group_notify WHERE type >= 19`),
  queryFriendNotifies: (db) =>
    db.all(
      `SELECT t_user_notify.*, t_user.* FROM t_user_notify JOIN t_user ON t_user.user_id = t_user_notify.user_id
       ORDER BY t_user_notify.send_time DESC`,
    ),
  queryFriendNotifyNotes: (db) =>
    db.all(
      `SELECT t_user_notify.user_id, t_user_notify_note.note, t_user_notify_note.sender
       FROM t_user_notify JOIN t_user_notify_note ON t_user_notify_note.user_id = t_user_notify.user_id
       GROUP BY t_user_notify.user_id, t_user_notify_note.note, t_user_notify_note.sender
       ORDER BY MAX(t_user_notify_note.id)`,
    ),
  queryUnreadFriendNotifies: (db) =>
    db.all("SELECT * FROM t_user_notify WHERE newly_recieved_notify = 0 AND type NOT LIKE '%u%'"),

  queryMentioningGroups: (db) => groupsMarked(db, 'at_', Date.now() - STALE_AFTER),
  queryChangedGroups: (db) => groupsMarked(db, 'changed_', 0),
  queryVersion: (db, name) => select(db, 't_version', '*', { name }),
  queryRevokedContent: (db, msgId) => select(db, 't_msg_revoke', ['content'], { msg_id: msgId }),
};
