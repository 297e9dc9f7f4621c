import { i18n } from '@/langs';
import { isMergeSendMsg } from '../../common/mergedRecord';
import { CHAT_TYPE, MSG_CONTENT_TYPE, SEND_MSG_STATUS } from '../../common/messageValues';
import type { ConversationRecord } from '../records';

type Last = Pick<ConversationRecord, 'chatType' | 'userName' | 'lastMessage' | 'msgTypeValue' | 'sendMsgStatus'>;

const inBrackets = (text: string) => `[${text}]`;

/** What a conversation's last message says, in one line. Nothing for one that this client can't show. */
export function previewOf({ chatType, userName, lastMessage = '', msgTypeValue, sendMsgStatus }: Last): string | undefined {
  if (isMergeSendMsg(lastMessage)) return inBrackets(i18n.t('IM_MODULE.OV_Message_ChatRecords'));
  const isSingle = chatType === CHAT_TYPE.SINGLE;
  switch (msgTypeValue) {
    case MSG_CONTENT_TYPE.UNSUPPORTED:
    case MSG_CONTENT_TYPE.OTHER_CARD:
      return undefined;
    case MSG_CONTENT_TYPE.IMAGE:
    case MSG_CONTENT_TYPE.RECEIVED_IMAGE:
      return inBrackets(i18n.t('IM_MODULE.OV_Message_Image'));
    case MSG_CONTENT_TYPE.FILE:
      return inBrackets(i18n.t('IM_MODULE.OV_File_File'));
    case MSG_CONTENT_TYPE.CIPHER_TEXT:
      return i18n.t('IM_MODULE.OV_Message_AwaitingMessage');
    case MSG_CONTENT_TYPE.MEETING_CARD:
      return isSingle ? i18n.t('IM_MODULE.OV_Meeting_Invitation', [userName]) : lastMessage;
    case MSG_CONTENT_TYPE.NOTIFICATION:
      if (sendMsgStatus === SEND_MSG_STATUS.GROUP_ENCRYPT_TIP) return i18n.t('IM_MODULE.OV_Message_Group_Encrypt_Text');
      if (sendMsgStatus === SEND_MSG_STATUS.GLOBAL_GROUP_TIP && !isSingle) {
        return i18n.t('IM_MODULE.OV_Message_Group_Global_Text');
      }
  }
  return lastMessage;
}
