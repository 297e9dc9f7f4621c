/*
 * Keeps the live room's members, its messages and the unread count, as actions that are spread
 * into the classroom store. A message is added to `msgContainer` and has its status changed there;
 * if it stays unconfirmed, a timer decides later whether to report it as lost. That timer looks
 * into `imMessageSuccessList`, which is how a late confirmation prevents the report. The number of
 * members also goes to the shared state store, for readers outside this one.
 */
import { stateStore } from '@/framework/common/stores';
import type { DiscussionMessage, LiveMember } from '../../../common/live';
import { classroomReporter } from '../reports';
import type { ClassroomState } from './state';

declare module '@/framework/common/stores' {
  interface StateValues {
    /** Members of the live room; teaching tools ask for it. */
    'classroom.studentsLength': number;
  }
}

/** Milliseconds in which a message that could not be confirmed may still be. */
const LAST_CHANCE = 3000;

/** The members of the live room and what they say to each other. */
export const discussionActions = {
  updateMsgStudentList(this: ClassroomState, members: LiveMember[]): void {
    stateStore().setItem('classroom.studentsLength', members.length);
    this.msgStudentList = members;
    // A peak that doesn't fall with the list: two members and then one leave `totals` at 2, while
    // `classroom.studentsLength` is 1.
    this.totals = Math.max(this.totals, members.length);
  },

  updateMsgStudentSingle(this: ClassroomState, { userId, nickName }: { userId: string; nickName: string }): void {
    for (const member of this.msgStudentList) {
      // The spread keeps the member's other extensions and also works when there are none yet.
      if (member.participantId === userId) member.extensions = { ...member.extensions, _nickname_media_service_: nickName };
    }
  },

  updateAskStatus(this: ClassroomState, { uid, askStatus }: Pick<LiveMember, 'askStatus'> & { uid: string }): void {
    for (const member of this.msgStudentList) if (member.participantId === uid) member.askStatus = askStatus;
  },

  clearConContainer(this: ClassroomState, order: string): void {
    if (order !== 'clear') return;
    this.msgContainer = [];
    this.msgStudentList = [];
    this.totals = 0;
  },

  updateMsgContainer(this: ClassroomState, message: DiscussionMessage): void {
    this.msgContainer.push(message);
  },

  updateMessageStatus(
    this: ClassroomState,
    { messageId, messageStatus }: Pick<DiscussionMessage, 'messageId' | 'messageStatus'>,
  ): void {
    for (const message of this.msgContainer) {
      // Without an id nothing changes; otherwise an undefined id would match every message that
      // has none.
      if (messageId && message.messageId === messageId) message.messageStatus = messageStatus;
    }
  },

  /** The message was not confirmed: it counts as lost unless that happens soon. */
  updateMessageTimer(this: ClassroomState, messageId: string): void {
    for (const message of this.msgContainer) {
      if (message.messageId !== messageId) continue;
      message.messageTimer = setTimeout(() => {
        // Looked up when the time is over, not when the timer starts, so a confirmation in between
        // still counts.
        if (!this.imMessageSuccessList.includes(messageId)) classroomReporter.reportIMSendFailed(messageId, -1);
        // Null says that no timer is running; `cleanClassroomCache` stops those that are still
        // set.
        message.messageTimer = null;
      }, LAST_CHANCE);
    }
  },

  deleteMsgContainer(this: ClassroomState, messageId: string): void {
    this.msgContainer = this.msgContainer.filter((message) => message.messageId !== messageId);
  },

  updateImMessageSuccessList(this: ClassroomState, messageId: string): void {
    this.imMessageSuccessList.push(messageId);
  },

  updateLiveTabModle(this: ClassroomState, tab: string): void {
    this.liveTabModle = tab;
    // Opening the discussion counts as having read everything in it.
    if (tab === 'discuss') this.unreadMsgCount = 0;
  },

  updateUnreadMsgCount(this: ClassroomState, change: 'add' | 'clear'): void {
    this.unreadMsgCount = change === 'add' ? this.unreadMsgCount + 1 : 0;
  },
};
