/** Keys of the texts. */
export interface MemberTexts {
  fromFriends: string;
  byHand: string;
  fromSheet: string;

  account: string;
  search: string;
  invite: string;

  sheet: string;
  import: string;
  sheetHint: string;
  template: string;
  /** Its file's name, without the ending. */
  templateName: string;
  isEmpty: string;
  isLarge: string;
  nameIsLong: string;
  nameIsEmpty: string;
  isOther: string;
  nameIsRefused: string;
  nameIsHidden: string;

  /** Its placeholders are the numbers of those who came in and of the others. */
  outcome: string;
  failedAccount: string;
  reason: string;
  isMember: string;
  isUnknown: string;
  groupIsGone: string;
  otherReason: string;
}

/** What came of a sheet. */
export interface Imported {
  successNum: number;
  failedNum: number;
  /** `resultDesc` holds the number of the reason. */
  failedItems: { account: string; resultDesc: string }[];
}

/** Why a file was not taken: a text that is ready to be shown, if any. */
export interface SheetRefusal {
  reason?: string;
  /** The field forgets the file's name. */
  isForgotten?: boolean;
}

/** The group and its server, as the dialog for new members needs them. Its host tells the person what came of an invitation. */
export interface MembersHost {
  texts: MemberTexts;
  /** `siteID` and `setFlags` are those of the social-network service. */
  group: { siteID?: number; setFlags?: string; memberIds: readonly string[] };
  invite(people: readonly { id: string; siteId?: number }[], way: 'friends' | 'account'): Promise<void>;
  /** Without it there are no sheets. */
  sheets?: {
    import(file: File): Promise<Imported | SheetRefusal>;
    /** Nothing where it can't be had, which the person knows then. */
    fetchTemplate(): Promise<Uint8Array<ArrayBuffer> | undefined>;
  };
}

/** Whether the group takes people of other sites than its own. */
export const isSupportCrossStation = (setFlags = '') => setFlags[12] === '0';
