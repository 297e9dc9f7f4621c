/** `rtnCode` of the replies. A client tells the first four apart and treats all others alike. */
export const RESULT = {
  ok: 0,
  /** The client is too old and should look for an update. */
  updateNeeded: 5,
  sessionInvalid: 875036929,
  refusedWords: 70005003,
  tokenInvalid: 875036930,
  codeInvalid: 875036931,
  signInvalid: 875036932,
  wrongRequest: 70005001,
} as const;

/** `loginState` of a sign-in. */
export const LOGIN_STATE = {
  normal: 0,
  newUser: 1,
  banned: 5,
  /** The account belongs to another site, where the client tries again. */
  otherSite: 6,
} as const;
