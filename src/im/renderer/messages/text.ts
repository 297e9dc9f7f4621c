import { i18n } from '@/langs';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import type { MessageKind } from './kind';

export const text: MessageKind = {
  read: (message) =>
    message.msgType === 'text' ? { msgContentType: MSG_CONTENT_TYPE.TEXT, msgContent: message.body } : undefined,
  preview: ({ lastMessage = '' }) => lastMessage,
  says: ({ msg_content }) => msg_content ?? '',
  menu: ['copy', 'forward', 'recall', 'delete'],
  forward: ({ msg_content }, chat, { sendText }) => sendText(chat, msg_content ?? ''),
  sendAgain: (message, { resendText }) => resendText(message),
  // To be written anew.
  takeBack: async ({ msg_id: msgId, user_id: conversationId, msg_content: content }, { database }, isHere) =>
    isHere && database.insertRevoke({ conversationId, msgId: msgId!, content }),
};

const awaiting = () => i18n.t('IM_MODULE.OV_Message_AwaitingMessage');

/** Waits for its key. */
export const cipherText: MessageKind = {
  // The IM client module asks for it again once it has the key.
  read: (message) =>
    message.msgType === 'cipherText'
      ? { msgContentType: MSG_CONTENT_TYPE.CIPHER_TEXT, extraData: JSON.stringify(message) }
      : undefined,
  preview: awaiting,
  says: awaiting,
  menu: ['recall', 'delete'],
};
