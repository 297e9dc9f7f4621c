import type { DbUpdate } from '../../common/database';
import { GROUP_INFO, type Value } from '../../common/databaseRecords';
import { update, type Statements } from './statements';

/** The server has numbered a message: what was written after it and isn't sent gets the number behind. */
const STAY_BEHIND = `
  WITH sent AS (SELECT user_id, seq, _id, CAST(? AS INTEGER) AS number FROM t_message WHERE msg_id = ?)
  UPDATE t_message SET seq = number + 1 FROM sent
  WHERE t_message.user_id = sent.user_id AND (t_message.seq, t_message._id) > (sent.seq, sent._id) AND t_message.seq <= number
    AND send_msg_status IN (1, 3)`;

export const dbUpdate: Statements<DbUpdate> = {
  setSendStatus(db, { msgid, status, seq, sendedTime = Date.now() }) {
    db.transaction(() => {
      if (seq && status === 2) db.run(STAY_BEHIND, seq, msgid);
      update(
        db,
        't_message',
        { send_msg_status: status, msg_date: sendedTime, ...(seq ? { seq } : {}) },
        { msg_id: msgid },
      );
    });
  },
  failAllSending: (db) => db.run('UPDATE t_message SET send_msg_status = 3 WHERE send_msg_status = 1'),
  failIfSending: (db, msgId) =>
    db.run('UPDATE t_message SET send_msg_status = 3 WHERE send_msg_status = 1 AND msg_id = ?', msgId),
  setCipherText: (db, { msgId, msgContent }) =>
    update(db, 't_message', { msg_content: msgContent, msg_content_type: 1 }, { msg_id: msgId }),
  setMessageContent: (db, content, msgId) => update(db, 't_message', { msg_content: content }, { msg_id: msgId }),
  setThumbnail: (db, thumbnail, msgId) => update(db, 't_message', { media_thumbnail: thumbnail }, { msg_id: msgId }),
  setMediaUrl: (db, path, msgId) => update(db, 't_message', { media_url: path }, { msg_id: msgId }),
  setDownloadStatus: (db, state, msgId) => update(db, 't_message', { mts_download_status: state }, { msg_id: msgId }),
  setForwardUrl: (db, url, msgId) => update(db, 't_message', { pic_forward_url: url }, { msg_id: msgId }),
  setMtsUrl: (db, url, msgId) => update(db, 't_message', { pic_mts_url: url }, { msg_id: msgId }),
  setMediaResult: (
    db,
    { msgId, state, mid, url, forwardUrl, infoType, duration, cryptoVersion, iv, filekey, content },
  ) =>
    update(
      db,
      't_message',
      {
        mts_download_status: state,
        msg_file_mid: mid,
        pic_mts_url: url,
        pic_forward_url: forwardUrl,
        msg_info_type: infoType,
        media_time: duration,
        msg_crypto_version: cryptoVersion,
        msg_iv: iv,
        msg_file_key: filekey,
        msg_content: content,
      },
      { msg_id: msgId },
    ),
  setRevoked: (db, { revokeTime, msgContentType, msgContent, msgId }) =>
    update(
      db,
      't_message',
      { revoke_time: revokeTime, msg_content_type: msgContentType, msg_content: msgContent },
      { msg_id: msgId },
    ),
  setDraftContent: (db, conversationId, text) =>
    db.run('UPDATE t_message SET msg_content = ? WHERE msg_status = 3 AND user_id = ?', text, conversationId),

  setConversationDraft: (db, conversationId, text) =>
    update(db, 't_conversation', { conversation_draft_message_text: text }, { user_id: conversationId }),
  setConversationUnread: (db, conversationId, count) =>
    update(db, 't_conversation', { message_unread_number: count }, { user_id: conversationId }),
  setAssistantUnread: (db, count) => update(db, 't_conversation', { message_unread_number: count }, { chat_type: 3 }),
  setConversationText: (db, msgId, text) =>
    update(db, 't_conversation', { last_message: text, message_type: 1 }, { msg_id: msgId }),
  setConversationByKey: (db, { latestMessage, latestMessageDate, messageUnreadNumber, primaryKey }) =>
    update(
      db,
      't_conversation',
      { last_message: latestMessage, last_message_date: latestMessageDate, message_unread_number: messageUnreadNumber },
      { _id: primaryKey },
    ),

  setUserRelation: (db, { userId, isFriend, relation, blacklist, nationalCode, siteId }) =>
    update(
      db,
      't_user',
      { is_friend: isFriend, relation, black_list_state: blacklist, national_code: nationalCode, site_id: siteId },
      { user_id: userId },
    ),
  setFriendship: (db, { isFriend, relation, uid }) =>
    update(db, 't_user', isFriend === 0 ? { is_friend: 0, relation } : { relation }, { user_id: uid }),
  setUserProfile: (db, user) =>
    update(
      db,
      't_user',
      {
        image_url: user.imageURL,
        image_url_download: user.imageURLDownload,
        nick_name: user.nickName,
        national_code: user.nationalCode,
        site_id: user.siteId,
        login_id: user.loginID,
        account: user.userAccount,
      },
      { user_id: user.userID },
    ),
  setUserHead: (db, { userId, nickName, imageURL, imageURLDownload }) =>
    update(
      db,
      't_user',
      { nick_name: nickName, image_url: imageURL, image_url_download: imageURLDownload },
      { user_id: userId },
    ),
  setUserNick: (db, { userId, nickName }) => update(db, 't_user', { nick_name: nickName }, { user_id: userId }),
  setUserImageDownload: (db, { userId, imageUrlDownload }) =>
    update(db, 't_user', { image_url_download: imageUrlDownload }, { user_id: userId }),
  setBlackListState: (db, { userId, blackListState }) =>
    update(db, 't_user', { black_list_state: blackListState }, { user_id: userId }),
  setRemarkName: (db, remarkName, userId) => update(db, 't_user', { remark_name: remarkName }, { user_id: userId }),

  setGroupState: (db, { grpID, state }) =>
    update(
      db,
      't_group',
      state === 1 ? { group_state: state, save_to_group_mode: 0 } : { group_state: state },
      { group_id: grpID },
    ),
  setGroupBase: (db, { grpID, grpName, imageURL, state }) =>
    update(db, 't_group', { group_name: grpName, group_image_url: imageURL, group_state: state }, { group_id: grpID }),
  setGroupName: (db, { grpID, groupName }) => update(db, 't_group', { group_name: groupName }, { group_id: grpID }),
  setGroupManager: (db, { grpID, managerId }) => update(db, 't_group', { manager_id: managerId }, { group_id: grpID }),
  setGroupImageDownload: (db, { grpID, imageUrlDownload }) =>
    update(db, 't_group', { group_image_download_url: imageUrlDownload }, { group_id: grpID }),
  setInvitationApproval: (db, { groupId, invite }) =>
    update(db, 't_group', { invitation_need_approval: invite }, { group_id: groupId }),
  setSaveToGroupMode: (db, groupId, mode) =>
    update(db, 't_group', { save_to_group_mode: mode }, { group_id: groupId, group_type: 0 }),
  setCrossSite: (db, groupId, crossSite) => update(db, 't_group', { cross_site: crossSite }, { group_id: groupId }),
  setGroupInfoRow(db, group) {
    const values = Object.entries(GROUP_INFO).map(([column, field]): [string, Value] => [column, group[field]]);
    update(db, 't_group', Object.fromEntries(values), { group_id: group.grpID });
  },

  setMemberNickname: (db, nickName, userId, groupId) =>
    update(db, 't_group_member', { user_group_nickname: nickName }, { user_id: userId, group_id: groupId }),
  restoreMemberNickname: (db, nickName, userId, remark) =>
    update(db, 't_group_member', { user_group_nickname: nickName }, { user_id: userId, user_group_nickname: remark }),
  setFriendNotify: (db, { frdId, type, newlyRecievedNotify }) =>
    update(db, 't_user_notify', { type, newly_recieved_notify: newlyRecievedNotify }, { user_id: frdId }),
  setGroupNotify: (db, { grpID, userID, changeUserId, type, newlyRecievedNotify }) =>
    update(
      db,
      't_group_notify',
      { type, newly_recieved_notify: newlyRecievedNotify },
      { group_id: grpID, user_id: userID, change_user_id: changeUserId },
    ),

  setVersionRow: (db, name, version) => update(db, 't_version', { version, update_time: Date.now() }, { name }),
};
