import type { ReceivedMedia } from '@/platform/im/common/types';
import { checkFileName } from '../../common/fileNames';
import { parse } from '../../common/peerRecord';

/** What pictures and files have in common when they are received. */
export function mediaFields(message: ReceivedMedia, isOwn: boolean) {
  const { infoType, filekey, iv, size, mimeType, lengthWidth, cryptoVersion } = message;
  const address = (isOwn && message.forwardUrl) || message.fileUrl;
  return {
    picMtsUrl: address,
    picForwardUrl: address,
    mediaSize: `${size};${mimeType}`,
    mediaRemark: checkFileName(message.appName),
    msgInfoType: infoType,
    cryptoVersion,
    iv,
    filekey,
    picLengthWidth: lengthWidth,
  };
}

export const isVoice = ({ extraInfo }: ReceivedMedia): boolean => Number(parse(extraInfo).voiceDuration) > 0;
