import { i18n } from '@/langs';
import { isMergeSendMsg } from '../../common/mergedRecord';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import type { MessageKind } from './kind';

/** Messages that were forwarded together as one text. */
export const record: MessageKind = {
  read(message, isOwn) {
    if (message.msgType !== 'text' || !isMergeSendMsg(message.body)) return undefined;
    return { msgContentType: isOwn ? MSG_CONTENT_TYPE.FILE : MSG_CONTENT_TYPE.TEXT, msgContent: message.body };
  },
  fetch: (message, { fetchRecord }) => fetchRecord(message),
  preview: () => `[${i18n.t('IM_MODULE.OV_Message_ChatRecords')}]`,
  menu: ['delete', 'recall'],
  takeBack: (message, { dropRecord }) => dropRecord(message),
};
