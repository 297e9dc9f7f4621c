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
  const { clearDownloads, ...down } = downloads(ongoing, chats, session);

  return {
    /** By message id: what is on its way now. */
    transfers: ongoing.all,
    noteProgress: (id: string, percent: number) => ongoing.noteProgress(id, percent),
    ...up,
    ...down,

    async cancelTransfer(id: string): Promise<void> {
      if (await dropUpload(id)) return;
      ongoing.cancel(id);
      await session().transfers.cancel(id);
    },

    clearTransfers() {
      clearUploads();
      clearDownloads();
      ongoing.clear();
    },
  };
}

export type MtService = ReturnType<typeof mtService>;
