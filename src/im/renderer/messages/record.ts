import { i18n } from '@/langs';
import { getHtmlMsg, isMergeSendMsg, isPictureItem } from '../../common/mergedRecord';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import type { MessageKind } from './kind';
import { NO_PICTURE } from './pictureLook';

/** Messages that were forwarded together as one text. */
export const record: MessageKind = {
  read(message, isOwn) {
    if (message.msgType !== 'text' || !isMergeSendMsg(message.body)) return undefined;
    return {
      msgContentType: isOwn ? MSG_CONTENT_TYPE.FILE : MSG_CONTENT_TYPE.TEXT,
      msgContent: message.body,
      picMtsUrl: `${NO_PICTURE.FAILED};`.repeat(countPictures(message.body)),
    };
  },
  preview: () => `[${i18n.t('IM_MODULE.OV_Message_ChatRecords')}]`,
  menu: ['delete', 'recall'],
};

function countPictures(mergedRecord: string): number {
  try {
    const items = getHtmlMsg(mergedRecord).content?.description ?? [];
    return items.filter((item) => item.mtsUrl && isPictureItem(item) !== false).length;
  } catch {
    // Another client wrote it, in a form of its own.
    return 0;
  }
}
