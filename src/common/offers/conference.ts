import type { Component } from 'vue';
import { serviceKey } from '@/framework/common/service';

/* What meetings offer the others. */

/**
 * Shown while `confJoinConfirmVisible`. `confDialogType` 0: a new meeting begins at once. `closeConfJoinConfirm`: it is to be
 * taken away.
 */
export const CONF_JOIN_CONFIRM = serviceKey<Component<{ confJoinConfirmVisible: boolean; confDialogType: number }>>('ConfJoinConfirm');

/** A card with the person's next meetings. */
export const CONF_SCHEDULE = serviceKey<Component>('ConfSchedule');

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
