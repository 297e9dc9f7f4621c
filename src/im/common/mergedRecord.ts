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
  /** As another client may have written them: `itemOf` reads one. */
  items: readonly unknown[];
  senderName?: string;
  receiverName?: string;
}

/** Of names and times as they are shown. */
const LONGEST = 200;

const inBrackets = (text: string) => (text.includes('[') ? text : `[${text}]`);

/** Every view of a message asks again, and records may be long. */
let lastRead: { text: string; record?: MergedRecord } = { text: '' };

export function isMergeSendMsg(text: unknown): boolean {
  // Most texts are none, and a long one is quickly told apart.
  return typeof text === 'string' && /^\s*\{/.test(text) && readRecord(text) !== undefined;
}

/** Nothing for a text that is no record. */
export function readRecord(text: string): MergedRecord | undefined {
  if (text !== lastRead.text) lastRead = { text, record: parse(text) };
  return lastRead.record;
}

function parse(text: string): MergedRecord | undefined {
  try {
    // Ids have more digits than a number holds.
    const { type, content } = JSON.parse(text.replace(/("senderId":)(\d+)(?![\d.e])/gi, '$1"$2"')) as Record<string, unknown>;
    if (type !== 'forward') return undefined;
    const { senderName, receiverName } = textsOf(content);
    const { description } = Object(content) as { description?: unknown };
    return {
      items: Array.isArray(description) ? description : [],
      senderName: senderName?.slice(0, LONGEST),
      receiverName: receiverName?.slice(0, LONGEST),
    };
  } catch {
    return undefined;
  }
}

/** An item with its text as people read it, whatever else it holds. */
export function itemOf(written: unknown): MergedItem {
  const texts = textsOf(written);
  const { name = '', sendTime, localMediaUrl } = texts;
  const { mediaSize } = Object(written) as { mediaSize?: unknown };
  return {
    ...texts,
    name: name.slice(0, LONGEST),
    sendTime: sendTime?.slice(0, LONGEST),
    description: describe(texts) || i18n.t('IM_MODULE.OV_Message_NotSupported'),
    mediaSize: String(mediaSize ?? ''),
    ...(localMediaUrl && { fileName: fileNameOf(texts) }),
  };
}

/** Another client may have written anything. */
const textsOf = (written: unknown): Partial<Record<string, string>> =>
  Object.fromEntries(Object.entries(Object(written)).filter((field): field is [string, string] => typeof field[1] === 'string'));

export const recordTitle = ({ receiverName, senderName }: MergedRecord): string =>
  receiverName && senderName
    ? i18n.t('IM_MODULE.OV_Message_Chat_Record', [receiverName, senderName])
    : i18n.t('IM_MODULE.OV_Message_Group_Chat_Record');

/** Whether the item brings a picture; nothing for one without media. */
export function isPictureItem(item: MergedItem): boolean | undefined {
  return item.localMediaUrl ? isPictureName(fileNameOf(item)) : undefined;
}

/** Whether there is something to fetch. */
export function hasMedia(written: unknown): boolean {
  const { localMediaUrl, fileMediaUrl, forwardUrl, mtsUrl } = Object(written) as Record<string, unknown>;
  const isText = (value: unknown) => typeof value === 'string' && value !== '';
  return isText(localMediaUrl) && [fileMediaUrl, forwardUrl, mtsUrl].some(isText);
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
