/*
 * Writes messages, drafts, conversations, users, groups and version marks through an open
 * connection. Maps from the record definitions tie columns to record fields. Work on several rows
 * runs in `db.transaction`, so that it holds together, and saving a group calls the saving of its
 * members inside its own transaction, so transactions must be able to nest.
 */
import type { DbInsert, MessageInsert } from '../../common/database';
import {
  CONVERSATION, FRIEND_NOTIFY, FRIEND_NOTIFY_NOTE, GROUP, GROUP_NOTIFY, LISTED_GROUP, MEMBER, MESSAGE, REVOKE, SITE_USER, USER,
  type Id,
} from '../../common/databaseRecords';
import type { Connection } from './connection';
import { dbDelete } from './deletes';
import { insert, save, select, type Statements } from './statements';

/**
 * Columns and fields come from the same object in the same order, so the nth placeholder gets the
 * nth field.
 */
const COLUMNS = Object.keys(MESSAGE);
const FIELDS = Object.values(MESSAGE);
const INSERT_MESSAGE = `INSERT INTO t_message (${COLUMNS.join(', ')}) VALUES (${COLUMNS.map(() => '?').join(', ')})`;
/**
 * As text, a number beyond 2^53 reaches JavaScript without rounding. With no rows MAX gives NULL.
 */
const NEXT_SEQ = 'SELECT CAST(MAX(seq) + 1 AS TEXT) AS seq FROM t_message WHERE user_id = ?';

function insertMessage(db: Connection, message: MessageInsert): void {
  // A seq that comes with the message wins unless it is empty or 0. Otherwise a highest stored seq
  // of 41 gives '42', and a conversation without any gives 0.
  const seq = message.seq || db.all<{ seq: string | null }>(NEXT_SEQ, message.userId)[0]?.seq || 0;
  db.run(INSERT_MESSAGE, ...FIELDS.map((field) => (field === 'seq' ? seq : message[field])));
}

export const dbInsert: Statements<DbInsert> = {
  insertMessage,
  // The mark shares the transaction with its messages, so it can't be stored without them. Its seq
  // lands in the update_time column.
  insertMessages(db, messages, mark, conversations = []) {
    db.transaction(() => {
      for (const message of messages) insertMessage(db, message);
      for (const conversation of conversations) dbInsert.saveConversation(db, conversation);
      if (mark) dbInsert.saveVersion(db, 'message', mark.version, mark.seq);
    });
  },
  // The old row goes before the next seq is worked out: without a seq of its own, a replaced last
  // message 41 after 40 gets 41 again.
  replaceMessage(db, message) {
    db.transaction(() => {
      dbDelete.deleteMessage(db, message.msgId as Id);
      insertMessage(db, message);
    });
  },
  insertDraft(db, conversationId, text) {
    db.run('INSERT INTO t_message (user_id, msg_content, msg_status) VALUES (?, ?, 3)', conversationId, text);
  },
  // Empty text just removes the draft.
  saveDraft(db, conversationId, text) {
    db.transaction(() => {
      dbDelete.deleteDraft(db, conversationId);
      if (text) dbInsert.insertDraft(db, conversationId, text);
    });
  },
  insertRevoke(db, revoke) {
    insert(db, 't_msg_revoke', REVOKE, revoke);
  },
  saveConversation(db, conversation) {
    // Of those with the same date the one that was saved last is listed first.
    save(db, 't_conversation', CONVERSATION, conversation, ['_id']);
  },
  saveUser(db, user) {
    save(db, 't_user', USER, user);
  },
  saveUsers(db, users) {
    db.transaction(() => users.forEach((user) => save(db, 't_user', USER, user)));
  },
  saveFriendNotify(db, notify) {
    save(db, 't_user_notify', FRIEND_NOTIFY, notify);
  },
  insertFriendNotifyNote(db, note) {
    insert(db, 't_user_notify_note', FRIEND_NOTIFY_NOTE, note);
  },
  saveVersion(db, name, version, time = Date.now()) {
    db.run('REPLACE INTO t_version (name, version, update_time) VALUES (?, ?, ?)', name, version, time);
  },
  saveGroup(db, { userList, ...group }) {
    db.transaction(() => {
      const [stored] = select(db, 't_group', ['save_to_group_mode'], { group_id: group.grpID });
      // Must be read before the row is saved. A given 0 counts; with nothing given, a stored 1
      // stays 1.
      const saveToGroupMode = group.saveToGroupMode ?? stored?.save_to_group_mode ?? 0;
      save(db, 't_group', GROUP, { ...group, saveToGroupMode });
      dbInsert.saveGroupMembers(db, { grpID: group.grpID, userList });
    });
  },
  saveGroups(db, groups) {
    db.transaction(() => groups.forEach((group) => save(db, 't_group', LISTED_GROUP, group)));
  },
  saveGroupNotifies(db, notifies) {
    db.transaction(() => notifies.forEach((notify) => save(db, 't_group_notify', GROUP_NOTIFY, notify)));
  },
  // Members missing from the list stay stored.
  saveGroupMembers(db, { grpID, userList }) {
    db.transaction(() => {
      for (const member of userList) {
        // An empty group nick name falls back to the user's own.
        save(db, 't_group_member', MEMBER, { ...member, grpID, name: member.mbNickName || member.userNickname || '' });
        // A stored user keeps the nick name, and whatever the list leaves empty.
        db.run(
          `INSERT INTO t_user (user_id, image_url, image_url_download, nick_name, site_id, age_group_flag)
           VALUES (?, ?, ?, ?, ?, ?)
           ON CONFLICT (user_id) DO UPDATE SET
             image_url = COALESCE(NULLIF(excluded.image_url, ''), image_url),
             image_url_download = COALESCE(NULLIF(excluded.image_url_download, ''), image_url_download),
             site_id = COALESCE(excluded.site_id, site_id),
             age_group_flag = COALESCE(excluded.age_group_flag, age_group_flag)`,
          member.mbUID,
          member.imageURL,
          member.imageURLDownload,
          member.userNickname,
          member.siteID,
          member.ageGroupFlag,
        );
      }
    });
  },
  insertSiteUsers(db, users) {
    db.transaction(() => users.forEach((user) => insert(db, 't_user', SITE_USER, user)));
  },
};
