import { i18n } from '@/langs';
import { CHAT_TYPE, MSG_CONTENT_TYPE } from '../../common/messageValues';
import { parse } from '../../common/peerRecord';
import { isNoNickName } from '../people/names';
import type { MessageKind } from './kind';

const invitation = (name = '') => i18n.t('IM_MODULE.OV_Meeting_Invitation', [name]);

export const meetingCard: MessageKind = {
  read(message, isOwn, sender) {
    if (message.msgType !== 'custom') return undefined;
    const { action } = Object(parse(message.content).content) as { action?: unknown };
    if (!String(action).includes('conference')) return undefined;
    // In a group nothing else says later who has sent it.
    return { msgContentType: MSG_CONTENT_TYPE.MEETING_CARD, msgInfoType: 'link', msgContent: isOwn ? '' : invitation(isNoNickName(sender)) };
  },
  preview: ({ chatType, userName, lastMessage }) => (chatType === CHAT_TYPE.SINGLE ? invitation(userName) : lastMessage || undefined),
  says: (_, isOwn, sender) => (isOwn ? undefined : invitation(sender)),
  menu: ['recall', 'delete'],
};

/** Only other clients show it. */
export const otherCard: MessageKind = {
  read: ({ msgType }) => (msgType === 'custom' ? { msgContentType: MSG_CONTENT_TYPE.OTHER_CARD, msgInfoType: 'link' } : undefined),
  preview: () => undefined,
  menu: ['recall', 'delete'],
};
