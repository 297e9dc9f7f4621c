import { i18n } from '@/langs';
import { MSG_CONTENT_TYPE, MTS_DOWNLOAD_STATUS } from '../../common/messageValues';
import type { MessageKind } from './kind';
import { isVoice, mediaFields } from './media';

/** Also audio and video. */
export const file: MessageKind = {
  read(message, isOwn) {
    if (message.msgType !== 'socialim-mutimedia') return undefined;
    if (isVoice(message)) return { msgContentType: MSG_CONTENT_TYPE.UNSUPPORTED, msgInfoType: 'voice' };
    const fields = mediaFields(message, isOwn);
    const { filekey, iv, picMtsUrl } = fields;
    return {
      ...fields,
      msgContentType: MSG_CONTENT_TYPE.FILE,
      msgContent: filekey ? [picMtsUrl, filekey, iv].join(';') : '',
      mtsDownloadStatus: isOwn ? MTS_DOWNLOAD_STATUS.SENT : MTS_DOWNLOAD_STATUS.NOT_DOWNLOADED,
    };
  },
  preview: () => `[${i18n.t('IM_MODULE.OV_File_File')}]`,
  menu: ['forward', 'recall', 'delete'],
  forward: (message, chat, { forwardFile }) => forwardFile(message, chat),
  sendAgain: (message, { sendFileAgain }) => sendFileAgain(message),
  takeBack: (message, { dropFile }) => dropFile(message),
};
