import type { LiveParticipant } from '@/platform/media/common/lives';

/** As the list of students shows them. */
export interface LiveMember extends LiveParticipant {
  /** On the stage, invited there, or neither. */
  askStatus: 'connected' | 'wait' | 'disconnect';
}

/** One stream of the lesson with its addresses. */
export interface CdnLiveInfo {
  streamId: number;
  cdnLivePlay?: { playUrls: { playFormat: string; url: string }[] };
  cdnLivePush?: { pushUrl: string; rtcMedia?: { mediaUid: number } };
}

/** Something that was asked for in the lesson, or done. */
export interface OrderCommand {
  cmdType:
    | 'mutemessage'
    | 'unmutemessage'
    | 'raisehand'
    | 'streamcontrol';
  /** "add"; anything else takes it back. */
  status?: unknown;
  type?: number;
  typeid?: number;
  userid?: string;
  userId?: string;
  userName?: string;
  time?: unknown;
  isAgree?: boolean;
  portraitIcon?: string;
}

/** What a text can carry in place of words; each is JSON. */
export interface PhoneCommands {
  sendgift?: { userName: string };
  /** `uid`: who is praised. */
  praisestudent?: { userName: string; uid: string };
  modifyName?: { userName: string; uid: string };
}

/** One line of the lesson's discussion: a text, or with `command` a gift or praise. */
export interface DiscussionMessage {
  messageId: string;
  userName: string;
  command?: Exclude<keyof PhoneCommands, 'modifyName'>;
  /** As it was typed, with the codes of emoji. */
  msgContent?: string;
  /** Who has written it. */
  userId?: string;
  portraitIcon?: string;
  isTeacher?: boolean;
  /** None for what others have written. */
  messageStatus?: 'sending' | 'success';
  /** Runs while a text that wasn't confirmed still may be; null: it counts as lost. */
  messageTimer?: ReturnType<typeof setTimeout> | null;
}
