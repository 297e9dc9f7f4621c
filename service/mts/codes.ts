/** `res` of an answer, and `x-him-errno` of a download. */
export const MTS_CODE = {
  OK: 0,
  REVIEW_PENDING: 116,
  REVIEW_REFUSED: 117,
  NOT_THERE: 201,
  EXPIRED: 202,
  INVALID_FILE: 301,
  WRONG_PARAMETER: 402,
  NOT_SIGNED_IN: 1003,
} as const;
