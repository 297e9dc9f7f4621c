import { i18n } from '@/langs';
import { checkFileName, isPictureName } from './fileNames';

/** One message of a merged chat record, as its sender's client wrote it. */
export interface MergedItem {
  description?: string;
  name?: string;
  senderId?: string;
  /** "2021-3-5 14:07:09", by the sender's clock. */
  sendTime?: string;
  /** Of a picture or file, as it may be called here. */
  fileName?: string;
  mediaSize?: string;
  /** With `iv` and `version`, where it is encrypted. */
  fileKey?: string;
  iv?: string;
  version?: string;
  /** Paths on the sender's machine. */
  localMediaUrl?: string;
  localMediaThumbnail?: string;
  fileMediaUrl?: string;
  forwardUrl?: string;
  mtsUrl?: string;
}

/** Messages that were forwarded together as one text. */
export interface MergedRecord {
  type: 'forward';
  content?: { description?: MergedItem[]; senderName?: string; receiverName?: string };
}

const inBrackets = (text: string) => (text.includes('[') ? text : `[${text}]`);

export function isMergeSendMsg(text: unknown): boolean {
  // Most texts are none, and a long one is quickly told apart.
  if (typeof text !== 'string' || !/^\s*\{/.test(text)) return false;
  try {
    return (JSON.parse(text) as Partial<MergedRecord>).type === 'forward';
  } catch {
    return false;
  }
}

/** The record with its items' texts as people read them, whatever else they hold. Fails for a text that is no record. */
export function getHtmlMsg(text: string): MergedRecord {
  // Ids have more digits than a number holds.
  const record = JSON.parse(text.replace(/("senderId":)(\d+)(?![\d.e])/gi, '$1"$2"')) as MergedRecord;
  const content = Object(record.content) as NonNullable<MergedRecord['content']>;
  const items: unknown[] = Array.isArray(content.description) ? content.description : [];
  const description = items.map((item) => {
    const texts = textsOf(item);
    const { mediaSize } = Object(item) as { mediaSize?: unknown };
    const description = describe(texts) || i18n.t('IM_MODULE.OV_Message_NotSupported');
    return { ...texts, name: texts.name ?? '', description, fileName: fileNameOf(texts), mediaSize: String(mediaSize ?? '') } as MergedItem;
  });
  const { senderName, receiverName } = textsOf(content);
  return { ...record, content: { ...content, senderName, receiverName, description } };
}

/** Another client may have written anything. */
const textsOf = (written: unknown): Partial<Record<string, string>> =>
  Object.fromEntries(Object.entries(Object(written)).filter((field): field is [string, string] => typeof field[1] === 'string'));

export const recordTitle = ({ receiverName, senderName }: NonNullable<MergedRecord['content']>): string =>
  receiverName && senderName
    ? i18n.t('IM_MODULE.OV_Message_Chat_Record', [receiverName, senderName])
    : i18n.t('IM_MODULE.OV_Message_Group_Chat_Record');

/** Whether the item brings a picture; nothing for one without media. */
export function isPictureItem(item: MergedItem): boolean | undefined {
  return item.localMediaUrl ? isPictureName(fileNameOf(item)) : undefined;
}

function describe(item: MergedItem): string {
  const { description = '', fileMediaUrl, forwardUrl } = item;
  if (fileMediaUrl || forwardUrl) {
    const isPicture = isPictureItem(item);
    if (isPicture === undefined) return '';
    return isPicture ? inBrackets(i18n.t('IM_MODULE.OV_Message_Image')) : checkFileName(description);
  }
  // Special contents are records of their own, which say their kind.
  const kind = isMergeSendMsg(description) ? RECORD : /"combine_type"\s*:\s*"?(\d+)/.exec(description)?.[1];
  const label = LABELS[kind ?? ''];
  return label ? inBrackets(label()) : description;
}

const RECORD = '0';
const LABELS: Readonly<Record<string, () => string>> = {
  [RECORD]: () => i18n.t('IM_MODULE.OV_Message_ChatRecords'),
  1: () => i18n.t('IM_MODULE.OV_Message_Call_Log'),
  2: () => i18n.t('IM_MODULE.OV_Message_BusinessCard'),
  3: () => i18n.t('IM_MODULE.OV_Message_Special_Message'),
  4: () => i18n.t('IM_MODULE.OV_Message_Special_Message'),
  5: () => i18n.t('IM_MODULE.OV_group_voting'),
  6: () => i18n.t('IM_MODULE.OV_voice'),
};

function fileNameOf({ localMediaUrl = '', localMediaThumbnail = '', description }: MergedItem): string {
  const path = [localMediaUrl, localMediaThumbnail].find((each) => each.startsWith('/'));
  return checkFileName(path ? path.slice(path.lastIndexOf('/') + 1) : description);
}
