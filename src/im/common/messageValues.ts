/** `chat_type` of messages and conversations. */
export const CHAT_TYPE = {
  SINGLE: 1,
  GROUP: 2,
  /** Join requests and invitations, in the conversation list only. */
  ASSISTANT: 3,
} as const;

/** `group_type` of a group; the servers call it `grpTags`. */
export const GROUP_TYPE = {
  CHAT: 0,
  FAMILY: 1,
  FAMILY_AND_SCHOOL: 2,
  SCHOOL_CLASS: 4,
  /** A team, or the class of a tutor: `srv_attributes` tells which. */
  TEAM: 5,
} as const;

/** `state` of what the social network has taken off a list, and `group_state` of a group that was dismissed or left. */
export const GONE = 1;

/** `user_id` of the group assistant's one row in the conversation list; no user or group has this id. */
export const ASSISTANT_CONVERSATION_ID = 'group-assistant';

/** `msg_status`: what a row of `t_message` is. */
export const MSG_STATUS = { LOCAL: 1, MESSAGE: 2, DRAFT: 3, TIP: 7 } as const;

/** `msg_content_type` of a message and `message_type` of its conversation. */
export const MSG_CONTENT_TYPE = {
  UNSUPPORTED: -1,
  TEXT: 1,
  IMAGE: 2,
  /** Also audio, video, and merged chat records that the user sent. */
  FILE: 3,
  NOTIFICATION: 5,
  /** Waits for its key; becomes `TEXT`. */
  CIPHER_TEXT: 19,
  RECEIVED_IMAGE: 87,
  MEETING_CARD: 701,
  OTHER_CARD: 702,
} as const;

/** `send_msg_status`: the send state of a message, or the kind of a notification. */
export const SEND_MSG_STATUS = {
  NEW_FRIEND: 0,
  SEND_ING: 1,
  /** Sent, or received. */
  SEND_SUCCESS: 2,
  SEND_FAIL: 3,
  ENCRYPT_TIP: 5,
  NOT_FRIEND_TIP: 7,
  NOT_FRIENDS_GROUP_TIP: 8,
  INVITED_TIP: 9,
  /** Who isn't in the group, or not yet. */
  REFUSED_TIP: 10,
  GROUP_ENCRYPT_TIP: 11,
  GLOBAL_GROUP_TIP: 12,
} as const;

/** `mts_download_status`: the transfer state of a file or picture. */
export const MTS_DOWNLOAD_STATUS = {
  UPLOADING: 0,
  SENT: 1,
  UPLOAD_FAILED: 2,
  UPLOAD_CANCELLED: 3,
  ON_DISK: 4,
  EXPIRED: 5,
  DOWNLOAD_FAILED: 6,
  DOWNLOADING: 7,
  NOT_DOWNLOADED: 8,
  SAVED_ELSEWHERE: 9,
} as const;
