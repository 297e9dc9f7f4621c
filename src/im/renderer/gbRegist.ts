import type { ReceivedMessage } from '@/platform/im/common/types';
import type { Chat } from './session';
import type { ImsnsStore } from './store';

/** What messaging offers to meetings: `GB_REGIST`. Nothing asks for it yet. */
export class GbRegist {
  #meetingMessage?: ReceivedMessage;
  #members: unknown[] = [];
  #checked: unknown[] = [];

  constructor(private readonly store: ImsnsStore) {}

  async sendMsg(text: string, userId: string): Promise<void> {
    await this.store.sendText({ chatType: 'chat', id: userId }, text);
  }

  sendMeetingInviteMsg(meeting: object, chat: Chat): Promise<void> {
    return this.store.sendUnlisted(chat, { msg: meeting, customType: 'meeting-invite' });
  }

  sendMeetingMsg(message: ReceivedMessage): void {
    this.#meetingMessage = message;
  }
  getMeetingMsg(): ReceivedMessage | undefined {
    return this.#meetingMessage;
  }

  sendMeetingList(members: readonly unknown[]): void {
    this.#members = [...this.#members, ...members];
  }
  getMeetingList(): readonly unknown[] {
    return this.#members;
  }

  sendCheckedList(members: readonly unknown[]): void {
    this.#checked = [...members];
    if (!members.length) this.#members = [];
  }
  getCheckedList(): readonly unknown[] {
    return this.#checked;
  }
}
