/*
 * Deletes rows from the message database, with the values that select them handed over as columns
 * for `remove` or as bound SQL parameters. No entry opens a transaction, so a caller that pairs a
 * deletion with an insertion has to wrap both itself, as replacing a message or a draft does.
 */
import type { DbDelete } from '../../common/database';
import { remove, type Statements } from './statements';

export const dbDelete: Statements<DbDelete> = {
  deleteGroup: (db, groupId) => remove(db, 't_group', { group_id: groupId }),
  deleteMember: (db, userId, groupId) => remove(db, 't_group_member', { user_id: userId, group_id: groupId }),
  deleteAllMembers: (db, groupId) => remove(db, 't_group_member', { group_id: groupId }),
  // In t_message, user_id holds the conversation, so its draft goes too.
  deleteConversationMessages: (db, conversationId) => remove(db, 't_message', { user_id: conversationId }),
  deleteMessage: (db, msgId) => remove(db, 't_message', { msg_id: msgId }),
  // A draft is a t_message row with status 3; without that condition the whole conversation would
  // go.
  deleteDraft: (db, conversationId) =>
    db.run('DELETE FROM t_message WHERE msg_status = 3 AND user_id = ?', conversationId),
  deleteRevokesOf: (db, conversationId) => remove(db, 't_msg_revoke', { conversation_id: conversationId }),
  deleteConversationRow: (db, conversationId) => remove(db, 't_conversation', { user_id: conversationId }),
  deleteAssistantConversation: (db) => remove(db, 't_conversation', { chat_type: 3 }),
  deleteFriendNotify: (db, userId) => remove(db, 't_user_notify', { user_id: userId }),
  deleteAddedFriendNotify: (db, userId) => remove(db, 't_user_notify', { user_id: userId, type: 3 }),
  deleteGroupNotify: (db, { grpID, userID, changeUserId }) =>
    remove(db, 't_group_notify', { group_id: grpID, user_id: userID, change_user_id: changeUserId }),
  deleteGroupNotifiesOf: (db, groupId) => remove(db, 't_group_notify', { group_id: groupId }),
  // Type 19 stays, type 20 goes.
  deleteAllGroupNotifies: (db) => db.run('DELETE FROM t_group_notify WHERE type > 19'),
};
