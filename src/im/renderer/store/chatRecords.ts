import { shallowReactive, shallowRef } from 'vue';
import { hasMedia, isPictureItem, itemOf, readRecord, recordTitle, type MergedItem } from '../../common/mergedRecord';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MTS_DOWNLOAD_STATUS, SEND_MSG_STATUS } from '../../common/messageValues';
import { parse } from '../../common/peerRecord';
import { quietly } from '../database';
import { NO_PICTURE } from '../messages/pictureLook';
import type { Session } from '../session';
import { shownMessage, type ChatMessage } from './messageWindow';

/** What this device has of a picture or file in a record. */
type Kept = Pick<ChatMessage, 'msg_content' | 'media_url' | 'media_thumbnail' | 'mts_download_status'>;

/** One message of a record. Its picture or file is like a message of its own, which stands in no chat. */
export interface RecordEntry extends Pick<MergedItem, 'senderId' | 'name' | 'sendTime' | 'description'> {
  media?: ChatMessage;
}

/** What was kept with a record's message, by the place in the record. */
export const keptOf = ({ media_thumbnail }: Pick<ChatMessage, 'media_thumbnail'>) =>
  parse(media_thumbnail ?? '') as Readonly<Record<number, Kept | undefined>>;

/** A chat record that was looked at, with what becomes of its pictures and files. */
export class ChatRecord {
  readonly id: string;
  readonly title: string;
  /** Records are long by nature: an entry is read when it is drawn. */
  readonly #items: readonly unknown[];
  readonly #media: ReadonlyMap<number, ChatMessage>;

  constructor(message: ChatMessage, isOwn: boolean, private readonly keep: (kept: string) => void) {
    const record = readRecord(message.msg_content!)!;
    const kept = keptOf(message);
    this.id = message.msg_id!;
    this.title = recordTitle(record);
    this.#items = record.items;
    this.#media = new Map(
      record.items.flatMap((item, at): [number, ChatMessage][] =>
        hasMedia(item) ? [[at, mediaOf(message, isOwn, itemOf(item), at, kept[at])]] : [],
      ),
    );
  }

  get length(): number {
    return this.#items.length;
  }

  entry(at: number): RecordEntry {
    return { ...itemOf(this.#items[at]), media: this.#media.get(at) };
  }

  get media(): ChatMessage[] {
    return [...this.#media.values()];
  }

  change(messageId: string, columns: Partial<ChatMessage>): void {
    const changed = this.#media.get(placeOf(messageId));
    if (!changed) return;
    Object.assign(changed, columns);
    const kept = [...this.#media].map(([at, media]): [number, Kept] => {
      const { msg_content, media_url, media_thumbnail, mts_download_status } = media;
      return [at, { msg_content, media_url, media_thumbnail, mts_download_status }];
    });
    this.keep(JSON.stringify(Object.fromEntries(kept)));
  }
}

// The record's sender could give its pictures and files the ids of any messages.
const idOf = (recordId: string, at: number) => `${recordId}-${at}`;
const recordIdOf = (messageId: string) => messageId.slice(0, Math.max(0, messageId.lastIndexOf('-')));
const placeOf = (messageId: string) => Number(messageId.slice(messageId.lastIndexOf('-') + 1));

function mediaOf(message: ChatMessage, isOwn: boolean, item: MergedItem, at: number, kept?: Kept): ChatMessage {
  const { fileMediaUrl, forwardUrl, mtsUrl } = item;
  const isPicture = isPictureItem(item);
  const media = shownMessage({
    userId: message.user_id!,
    senderId: message.sender_id,
    msgId: idOf(message.msg_id!, at),
    chatType: message.chat_type ?? CHAT_TYPE.SINGLE,
    sendMsgStatus: SEND_MSG_STATUS.SEND_SUCCESS,
    msgContentType: isPicture ? MSG_CONTENT_TYPE.RECEIVED_IMAGE : MSG_CONTENT_TYPE.FILE,
    msgContent: isPicture ? NO_PICTURE.FAILED : '',
    mtsDownloadStatus: isOwn ? MTS_DOWNLOAD_STATUS.SENT : MTS_DOWNLOAD_STATUS.NOT_DOWNLOADED,
    mediaRemark: item.fileName,
    mediaSize: item.mediaSize,
    picMtsUrl: fileMediaUrl || mtsUrl,
    picForwardUrl: forwardUrl,
    filekey: item.fileKey,
    iv: item.iv,
    cryptoVersion: item.version,
  });
  return shallowReactive({ ...media, ...kept });
}

/** The chat records of the chats that have pictures or files, each from when it comes or is opened for the first time. */
export function chatRecords(session: () => Session) {
  const records = new Map<string, ChatRecord>();
  /** The one that is being read. */
  const openedRecord = shallowRef<ChatRecord>();
  return {
    openedRecord,
    closeRecord: () => void (openedRecord.value = undefined),

    recordOf(message: ChatMessage): ChatRecord {
      const id = message.msg_id!;
      const { database, userId } = session();
      const record =
        records.get(id) ?? new ChatRecord(message, message.sender_id === userId, (kept) => void quietly(database.setThumbnail(kept, id)));
      if (record.media.length) records.set(id, record);
      return record;
    },
    changeInRecords(messageId: string, columns: Partial<ChatMessage>) {
      records.get(recordIdOf(messageId))?.change(messageId, columns);
    },
    /** All that stand in a record with this one; nothing for a message of a chat. */
    mediaBeside: (messageId: string) => records.get(recordIdOf(messageId))?.media,

    forgetRecord(messageId: string) {
      records.delete(messageId);
      if (openedRecord.value?.id === messageId) openedRecord.value = undefined;
    },
    clearRecords() {
      records.clear();
      openedRecord.value = undefined;
    },
  };
}

export type ChatRecords = ReturnType<typeof chatRecords>;
