import type { ReceivedCustom, ReceivedMedia, ReceivedMessage } from '@/platform/im/common/types';
import type { MessageInsert } from '../../common/database';
import { checkFileName, isRefusedName } from '../../common/fileNames';
import { getHtmlMsg, isMergeSendMsg, isPictureItem } from '../../common/mergedRecord';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MSG_STATUS, MTS_DOWNLOAD_STATUS, SEND_MSG_STATUS } from '../../common/messageValues';

/** Stands for a picture that has not been fetched; its address is stored with it. */
const NOT_FETCHED = 'failed';

/** A received message as it is stored, and what decides how it is shown. */
export interface Arrival {
  /** The peer's or the group's id. */
  conversationId: string;
  isGroup: boolean;
  /** The user wrote it on another device. */
  isOwn: boolean;
  /** Says what happened to a group, and counts as nobody's message. */
  isNotice: boolean;
  /** A notice that concerns others in the group. */
  isAboutOthers?: boolean;
  /** The user is mentioned in it. */
  isMentioning: boolean;
  row: MessageInsert & { msgId: string; msgContent: string; msgContentType: number; msgDate: number; seq: string };
}

/** `text`: what a notice says. */
export function readArrival(message: ReceivedMessage, ownId: string, nameOf: (userId: string) => string, text = ''): Arrival {
  const { chatType, msgType, sender, receiver } = message;
  const isGroup = chatType !== 'chat';
  const [first = '', member] = sender.split('/');
  const senderId = msgType === 'notify-groupinfo' ? message.operatorId : (member ?? first);
  const isOwn = senderId === ownId;
  const conversationId = isGroup || isOwn ? receiver : senderId;
  return {
    conversationId,
    isGroup,
    isOwn,
    isNotice: chatType === 'normal',
    isMentioning: !isOwn && msgType === 'text' && message.refer.split('|').includes(ownId),
    row: {
      senderId,
      userId: conversationId,
      msgId: message.msgId,
      chatType: isGroup ? CHAT_TYPE.GROUP : CHAT_TYPE.SINGLE,
      msgDate: Number.parseInt(message.ts, 10),
      msgStatus: MSG_STATUS.MESSAGE,
      sendMsgStatus: SEND_MSG_STATUS.SEND_SUCCESS,
      msgSenderName: nameOf(senderId),
      msgReceicerId: receiver,
      seq: String(message.seq),
      msgContent: text,
      ...content(message, isOwn),
    },
  };
}

type Content = Pick<Arrival['row'], 'msgContentType'> & { msgContent?: string } & Omit<
    Partial<MessageInsert>,
    keyof Arrival['row'] & ('userId' | 'msgId' | 'msgContent' | 'msgContentType' | 'msgDate' | 'seq')
  >;

function content(message: ReceivedMessage, isOwn: boolean): Content {
  switch (message.msgType) {
    case 'text':
      return textContent(message.body, isOwn);
    case 'cipherText':
      // The IM client module asks for it again once it has the key.
      return { msgContentType: MSG_CONTENT_TYPE.CIPHER_TEXT, extraData: JSON.stringify(message) };
    case 'custom':
      return { msgContentType: cardType(message), msgInfoType: 'link' };
    case 'socialim-mutimedia':
      return mediaContent(message, isOwn);
    case 'notify-groupmember':
    case 'notify-groupinfo':
      return { msgContentType: MSG_CONTENT_TYPE.NOTIFICATION };
    default:
      return { msgContentType: MSG_CONTENT_TYPE.UNSUPPORTED };
  }
}

function textContent(body: string, isOwn: boolean): Content {
  if (!isMergeSendMsg(body)) return { msgContentType: MSG_CONTENT_TYPE.TEXT, msgContent: body };
  return {
    msgContentType: isOwn ? MSG_CONTENT_TYPE.FILE : MSG_CONTENT_TYPE.TEXT,
    msgContent: body,
    picMtsUrl: `${NOT_FETCHED};`.repeat(countPictures(body)),
  };
}

function countPictures(mergedRecord: string): number {
  try {
    const items = getHtmlMsg(mergedRecord).content?.description ?? [];
    return items.filter((item) => item.mtsUrl && isPictureItem(item) !== false).length;
  } catch {
    // Another client wrote it, in a form of its own.
    return 0;
  }
}

function mediaContent(message: ReceivedMedia, isOwn: boolean): Content {
  const { infoType, filekey, iv, size, mimeType, lengthWidth, cryptoVersion } = message;
  if (isVoice(message)) return { msgContentType: MSG_CONTENT_TYPE.UNSUPPORTED, msgInfoType: 'voice' };
  const isPicture = infoType === 'image';
  const name = checkFileName(message.appName);
  const address = (isOwn && message.forwardUrl) || message.fileUrl;
  const media: Content = {
    msgContentType: isPicture ? MSG_CONTENT_TYPE.RECEIVED_IMAGE : MSG_CONTENT_TYPE.FILE,
    picMtsUrl: address,
    picForwardUrl: address,
    mediaSize: `${size};${mimeType}`,
    mediaRemark: name,
    msgInfoType: infoType,
    cryptoVersion,
    iv,
    filekey,
    picLengthWidth: lengthWidth,
  };
  if (!isPicture) {
    const msgContent = filekey ? [address, filekey, iv].join(';') : '';
    return { ...media, msgContent, mtsDownloadStatus: isOwn ? MTS_DOWNLOAD_STATUS.SENT : MTS_DOWNLOAD_STATUS.NOT_DOWNLOADED };
  }
  if (isRefusedName(name)) return { ...media, msgContent: 'fileName unpass' };
  return { ...media, msgContent: address ? NOT_FETCHED : 'fileUrl null' };
}

function isVoice({ extraInfo }: ReceivedMedia): boolean {
  return Number(parse(extraInfo).voiceDuration) > 0;
}

function cardType(message: ReceivedCustom): number {
  const { action } = Object(parse(message.content).content) as { action?: unknown };
  return String(action).includes('conference') ? MSG_CONTENT_TYPE.MEETING_CARD : MSG_CONTENT_TYPE.OTHER_CARD;
}

/** The record that a peer wrote; an empty one if it wrote something else. */
export function parse(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text)) as Record<string, unknown>;
  } catch {
    return {};
  }
}
