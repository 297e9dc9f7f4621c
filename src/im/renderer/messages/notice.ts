import { i18n } from '@/langs';
import { isGroupNotice } from '@/platform/im/common/types';
import { CHAT_TYPE, MSG_CONTENT_TYPE, SEND_MSG_STATUS } from '../../common/messageValues';
import type { MessageKind } from './kind';

/** A line of the chat's own: what happened to a group, who took something back, the client's tips. */
export const notice: MessageKind = {
  read: (message) => (isGroupNotice(message) ? { msgContentType: MSG_CONTENT_TYPE.NOTIFICATION } : undefined),
  preview({ chatType, lastMessage = '', sendMsgStatus }) {
    if (sendMsgStatus === SEND_MSG_STATUS.GROUP_ENCRYPT_TIP) return i18n.t('IM_MODULE.OV_Message_Group_Encrypt_Text');
    if (sendMsgStatus === SEND_MSG_STATUS.GLOBAL_GROUP_TIP && chatType !== CHAT_TYPE.SINGLE) {
      return i18n.t('IM_MODULE.OV_Message_Group_Global_Text');
    }
    return lastMessage;
  },
  menu: [],
};
