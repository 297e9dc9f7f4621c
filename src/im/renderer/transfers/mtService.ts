import { i18n } from '@/langs';
import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import { mesBox } from '../mesBox';
import type { StoredMessage } from '../messages/kind';
import type { Session } from '../session';
import type { OpenChat } from '../store/openChat';
import type { Sending } from '../store/sending';
import { downloads } from './downloads';
import { Ongoing } from './ongoing';
import { uploads } from './uploads';

/**
 * The files of messages on their way: what waits, how far each one is, and what becomes of it. Only this writes the state
 * of a file. One that is on its way is stored as failed, so that it is found so should the program end.
 */
export function mtService(chats: OpenChat, sends: Sending, session: () => Session) {
  const ongoing = new Ongoing();
  const { dropUpload, clearUploads, ...up } = uploads(ongoing, chats, sends, session);
  const { clearDownloads, removeReceived, ...down } = downloads(ongoing, chats, session);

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

    /** A message was taken back: its file comes no more, and what has come goes. */
    async dropFile(message: StoredMessage): Promise<void> {
      if (ongoing.all.has(message.msg_id!)) {
        // Pictures come by themselves: nobody waits for them.
        if (message.msg_content_type === MSG_CONTENT_TYPE.FILE) mesBox(i18n.t('IM_MODULE.OV_Message_Operation_failed'));
        await cancelTransfer(message.msg_id!);
      }
      await removeReceived(message);
    },

    clearTransfers() {
      clearUploads();
      clearDownloads();
      ongoing.clear();
    },
  };
}

export type MtService = ReturnType<typeof mtService>;
