/** `resultCode` of the answers. Clients tell those apart that have a comment; all others are failures alike. */
export const RESULT = {
  ok: 0,
  /** A team or class takes nobody else. */
  groupFull: 2,
  wrongRequest: 1001,
  /** The client signs in again and repeats its request. */
  sessionExpired: 1002,
  notAllowed: 1003,
  /** Nobody can join by themselves. */
  notOpen: 1004,
  unknownUser: 1005,
  /** Counts as done when a friend is to be removed. */
  notFriends: 1007,
  groupGone: 1008,
  alreadyMember: 1009,
  /** In the note of a friend request. */
  refusedNote: 1026,
  /** In a group's name. */
  refusedName: 1029,
  /** The account must get a phone number first. */
  phoneNeeded: 1030,
} as const;
