/** `appId` of a service. */
export const TeamServiceType = {
  GROUP_PUBLIC: '1011',
  GROUP_VOTING: '1012',
  GROUP_LIVE_BROADCAST: '1013',
  GROUP_TOPICE: '1014',
  /** `isAdmin`. */
  ADMIN_SERVICE_FLAG: 1,
  /** `needAck`: whoever opens the service has heard of it. */
  NEED_ACK_FLAG: 1,
  /** `id` of a template. */
  CLASS_GROUP_TEMPLATE_ID: 1001,
  NRMAL_GROUP_TEMPLATE_ID: 1002,
  TEAM_GROUP_TEMPLATE_ID: 1003,
} as const;

/** `displayAt`: where a service is offered. */
export const DISPLAY_AT = {
  SETTINGS: 1,
  /** One page of it, above the chat's box. */
  DETAIL: 3,
  PLUS_PANEL: 4,
} as const;

/** `rtnCode` of client.createTeam. */
export const CreateTeamErrorCode = {
  CONTAINS_ILLEGAL_CHARACTERS: 874647824,
  CREATE_TEAM_GROUP_UPPER_LIMIT: 874647828,
  NAME_RESTRICTED: 874647829,
} as const;

/** `rtnCode` of a notice whose text has words that the service refuses. */
export const SENSITIVE_CONTENT = 874644468;

/** `action` of client.updateGroupTodo. */
export const NOTICE_ACTION = { SAVE: 1, CLEAR: 2 } as const;

/** `layoutId` of the templates among what the desk's request brings. */
export const TEMPLATES_LAYOUT = 6;

/** `resultCode` of a class that wasn't made. */
export const CreateClassErrorCode = {
  CREATE_CLASS_GROUP_UPPER_LIMIT: 1076101123,
  CREATECLASS_FAILED_LIMIT: 1076105221,
  CONTAINS_ILLEGAL_CHARACTERS: 1076105984,
} as const;

/** `resultCode` of a sheet that wasn't taken. */
export const ImportMemberErrorCode = {
  IMPORTSTU_FAILED_LIMIT: 1076105218,
  IMPORTSTU_FAILED_RULENULL: 1076106004,
} as const;
