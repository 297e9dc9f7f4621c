/* What meetings offer the others. */

/** The members are to be told of a meeting to which somebody invites them. */
export interface MeetingInvitation {
  inviter: string;
  inviteMemberList: string[];
}

declare module '@/framework/common/events' {
  interface BusEvents {
    'meeting-invite': [invitation: MeetingInvitation];
  }
}
