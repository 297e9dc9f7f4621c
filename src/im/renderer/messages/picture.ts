import { i18n } from '@/langs';
import { isRefusedName } from '../../common/fileNames';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import type { MessageKind } from './kind';
import { isVoice, mediaFields } from './media';
import { NO_PICTURE } from './pictureLook';

export const picture: MessageKind = {
  read(message, isOwn) {
    if (message.msgType !== 'socialim-mutimedia' || message.infoType !== 'image' || isVoice(message)) return undefined;
    const fields = mediaFields(message, isOwn);
    const msgContent = isRefusedName(fields.mediaRemark) ? 'fileName unpass' : fields.picMtsUrl ? NO_PICTURE.FAILED : 'fileUrl null';
    return { ...fields, msgContentType: MSG_CONTENT_TYPE.RECEIVED_IMAGE, msgContent };
  },
  fetch: (message, { fetchPicture }) => fetchPicture(message),
  preview: () => `[${i18n.t('IM_MODULE.OV_Message_Image')}]`,
  menu: ['forward', 'recall', 'delete'],
  forward: (message, chat, { forwardFile }) => forwardFile(message, chat),
  sendAgain: (message, { sendFileAgain }) => sendFileAgain(message),
  takeBack: (message, { dropFile }) => dropFile(message),
};
