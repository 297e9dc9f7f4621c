import { i18n } from '@/langs';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import { mesBox } from '../mesBox';
import type { StoredMessage } from '../messages/kind';
import { NO_PICTURE } from '../messages/pictureLook';
import type { Session } from '../session';
import { keptOf, type ChatRecords } from '../store/chatRecords';
import type { ChatMessage } from '../store/messageWindow';
import type { OpenChat } from '../store/openChat';
import type { Sending } from '../store/sending';
import { downloads } from './downloads';
import { Ongoing } from './ongoing';
import { uploads } from './uploads';

const RECORD_PICTURES = 100;

/**
 * The files of messages on their way: what waits, how far each one is, and what becomes of it. Only this writes the state
 * of a file. One that is on its way is stored as failed, so that it is found so should the program end.
 */
export function mtService(chats: OpenChat, records: ChatRecords, sends: Sending, session: () => Session) {
  const ongoing = new Ongoing();
  const { dropUpload, clearUploads, ...up } = uploads(ongoing, chats, sends, session);
  const { clearDownloads, removeFiles, removeReceived, ...down } = downloads(ongoing, chats, session);

  async function cancelTransfer(id: string): Promise<void> {
    if (await dropUpload(id)) return;
    ongoing.cancel(id);
    await session().transfers.cancel(id);
  }

  return {
    /** By message id: what is on its way now. */
    transfers: ongoing.all,
    noteProgress: (id: string, percent: number) => ongoing.noteProgress(id, percent),
    ...up,
    ...down,

    cancelTransfer,
    async cancelTransfersOf(chat: string): Promise<void> {
      for (const [id, { chatId }] of ongoing.all) if (chatId === chat) await cancelTransfer(id);
    },

    /** A message was taken back: its file comes no more, and what has come goes. */
    async dropFile(message: StoredMessage): Promise<void> {
      if (ongoing.all.has(message.msg_id!)) {
        // Pictures come by themselves: nobody waits for them.
        if (message.msg_content_type === MSG_CONTENT_TYPE.FILE) mesBox(i18n.t('IM_MODULE.OV_Message_Operation_failed'));
        await cancelTransfer(message.msg_id!);
      }
      await removeReceived(message);
    },

    /** Fetches the first pictures of a chat record that aren't here. The others come when they are seen. */
    fetchRecord(message: ChatMessage) {
      for (const media of records.recordOf(message).media.slice(0, RECORD_PICTURES)) if (media.msg_content === NO_PICTURE.FAILED) down.fetchPicture(media);
    },

    /** A chat record was taken back, and with it what was saved from it. */
    async dropRecord(message: StoredMessage): Promise<void> {
      records.forgetRecord(message.msg_id!);
      for (const id of ongoing.all.keys()) if (id.startsWith(`${message.msg_id}-`)) await cancelTransfer(id);
      const kept = Object.values(keptOf(message)).flatMap((each) => (each ? [each.msg_content, each.media_url, each.media_thumbnail] : []));
      await removeFiles(session(), kept);
    },

    clearTransfers() {
      clearUploads();
      clearDownloads();
      ongoing.clear();
    },
  };
}

export type MtService = ReturnType<typeof mtService>;
