import { scopedLogger } from '@/framework/common/logger';
import { MESSAGING_FOLDERS } from '../../common/files';
import { isRefusedName } from '../../common/fileNames';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MTS_DOWNLOAD_STATUS } from '../../common/messageValues';
import { LEAST_PICTURE, pictureAddress } from '../../common/pictures';
import { MTS_CODE, type Download, type DownloadAnswer } from '../../common/transfers';
import { SignedOut } from '../database';
import type { StoredMessage } from '../messages/kind';
import { isPath, NO_PICTURE } from '../messages/pictureLook';
import type { Session } from '../session';
import type { ChatMessage } from '../store/messageWindow';
import type { OpenChat } from '../store/openChat';
import { DOWNLOAD_BROKEN, tellCode } from './codes';
import { checkSize, keepSmallCopy, readPicture, Undrawable } from './drawPicture';
import { Cancelled, type Ongoing } from './ongoing';
import { Turns } from './turns';

const log = scopedLogger('mtService', 'imsns');

/** So many received pictures are fetched at a time. */
const PICTURES_AT_ONCE = 3;

/** Fetches the files and pictures of messages. */
export function downloads(ongoing: Ongoing, chats: OpenChat, session: () => Session) {
  const turns = new Turns(PICTURES_AT_ONCE);

  const isOwn = ({ sender_id }: Pick<ChatMessage, 'sender_id'>) => sender_id === session().userId;

  async function fetch(current: Session, message: ChatMessage, request: Pick<Download, 'to' | 'op' | 'size'>): Promise<DownloadAnswer> {
    const id = message.msg_id!;
    const { msg_file_key: filekey, msg_iv: iv } = message;
    const source = {
      address: (isOwn(message) && message.pic_forward_url) || message.pic_mts_url || '',
      groupId: message.chat_type === CHAT_TYPE.GROUP ? message.user_id! : '',
      senderId: message.sender_id!,
      ...(filekey && iv && { key: { filekey, iv } }),
    };
    const mcode = await current.getMCode();
    return ongoing.carry(current, id, async () => {
      const [answer] = await current.transfers.download({ id, mcode, ...source, ...request });
      // It came in the same moment.
      if (ongoing.isCancelled(id)) await removeFiles(current, [answer.path]);
      return answer;
    });
  }

  async function setState({ database }: Session, id: string, state: number): Promise<void> {
    chats.changeMessage(id, { mts_download_status: state });
    await database.setDownloadStatus(state, id);
  }

  /** What was taken back says so, and goes on saying it. */
  async function setContent({ database }: Session, id: string, content: string): Promise<void> {
    if (ongoing.isCancelled(id)) return;
    chats.changeMessage(id, { msg_content: content });
    await database.setMessageContent(content, id);
  }

  async function downloadFile(message: ChatMessage, place?: string): Promise<void> {
    const current = session();
    const id = message.msg_id!;
    if (!ongoing.begin(message, 'down')) return;
    try {
      const to = place ? { place } : { folder: MESSAGING_FOLDERS.FILES, name: message.media_remark ?? '' };
      const [{ res, path }] = await Promise.all([
        fetch(current, message, { to, size: sizeOf(message) }),
        // As which it is found should the program end before the file is there.
        current.database.setDownloadStatus(MTS_DOWNLOAD_STATUS.DOWNLOAD_FAILED, id),
      ]);
      if (res === MTS_CODE.OK) {
        const state = place ? MTS_DOWNLOAD_STATUS.SAVED_ELSEWHERE : MTS_DOWNLOAD_STATUS.ON_DISK;
        await Promise.all([setContent(current, id, path), setState(current, id, state)]);
      } else {
        tellCode(res);
        await setState(current, id, res === MTS_CODE.EXPIRED ? MTS_DOWNLOAD_STATUS.EXPIRED : MTS_DOWNLOAD_STATUS.DOWNLOAD_FAILED);
      }
    } catch (error) {
      if (error instanceof SignedOut) return;
      if (!(error instanceof Cancelled)) {
        log.error(`${id} could not be downloaded:`, error);
        tellCode(DOWNLOAD_BROKEN);
      }
      await setState(current, id, MTS_DOWNLOAD_STATUS.DOWNLOAD_FAILED);
    } finally {
      ongoing.end(id);
    }
  }

  /** The path of a picture, or what takes its place in the message. */
  async function fetchPath(current: Session, message: ChatMessage, request: Pick<Download, 'to' | 'op'>): Promise<string> {
    try {
      const { res, path, size } = await fetch(current, message, request);
      if (res !== MTS_CODE.OK) return res === MTS_CODE.EXPIRED ? NO_PICTURE.EXPIRED : NO_PICTURE.FAILED;
      if (size >= LEAST_PICTURE) return path;
      await removeFiles(current, [path]);
    } catch (error) {
      if (error instanceof SignedOut || error instanceof Cancelled) throw error;
      log.error(`${message.msg_id} could not be fetched:`, error);
    }
    return NO_PICTURE.FAILED;
  }

  /** With all its detail. One that can't be drawn can still be saved. */
  async function fetchOriginal(current: Session, message: ChatMessage): Promise<string> {
    const path = await fetchPath(current, message, { to: original(message), op: '' });
    if (!isPath(path)) return path;
    try {
      await checkSize(await load(path));
    } catch (error) {
      if (!(error instanceof Undrawable)) return refuse(current, path, error);
    }
    return path;
  }

  async function showPicture(message: ChatMessage): Promise<void> {
    const current = session();
    const id = message.msg_id!;
    const name = message.media_remark ?? '';
    const to = { folder: message.msg_file_key ? MESSAGING_FOLDERS.ORIGINAL_PICTURES : MESSAGING_FOLDERS.PICTURES, name };
    try {
      const fetched = await fetchPath(current, message, { to, op: message.msg_file_key ? '' : 'ps' });
      const { path, small } = isPath(fetched) ? await check(current, name, fetched) : { path: fetched };
      if (ongoing.isCancelled(id)) {
        await removeFiles(current, [path, small]);
        return;
      }
      if (small) {
        chats.changeMessage(id, { media_url: small });
        await current.database.setMediaUrl(small, id);
      }
      await setContent(current, id, path);
    } catch (error) {
      if (!(error instanceof Cancelled)) throw error;
    } finally {
      ongoing.end(id);
    }
  }

  /** Chats draw the smaller copy. What can't be drawn, they never get to see. */
  async function check(current: Session, name: string, path: string): Promise<{ path: string; small?: string }> {
    try {
      const { small } = await readPicture(await load(path));
      return { path, small: await keepSmallCopy(current, name, small) };
    } catch (error) {
      return { path: await refuse(current, path, error) };
    }
  }

  /** What takes the picture's place. Each opening would fetch one again that is whole and can't be drawn. */
  async function refuse(current: Session, path: string, error: unknown): Promise<string> {
    log.warn('A received picture can not be shown:', error);
    await removeFiles(current, [path]);
    return error instanceof Undrawable ? '' : NO_PICTURE.FAILED;
  }

  /** Fetches a received picture for its chat; a few at a time. */
  function fetchPicture(message: ChatMessage): void {
    const id = message.msg_id!;
    if (!message.pic_mts_url || isRefusedName(message.media_remark ?? '')) return;
    if (ongoing.begin(message, 'down')) turns.add(id, () => showPicture(message));
  }

  return {
    /** Into the folder of received files. */
    downloadFile,

    /** Where the person wants it. */
    async saveFileAs(message: ChatMessage): Promise<void> {
      const [place] = await session().files.askForPlace(message.media_remark ?? '');
      if (place) await downloadFile(message, place);
    },

    async openFile(message: ChatMessage): Promise<void> {
      const current = session();
      const [isOpen] = await current.files.open(message.msg_content ?? '');
      if (!isOpen) await setState(current, message.msg_id!, isOwn(message) ? MTS_DOWNLOAD_STATUS.SENT : MTS_DOWNLOAD_STATUS.NOT_DOWNLOADED);
    },

    async showFileInFolder({ msg_content }: ChatMessage): Promise<void> {
      await session().files.showInFolder(msg_content ?? '');
    },

    fetchPicture,

    /** The path of a picture with all its detail; an empty text where it can't be had. */
    async fullPicture(message: ChatMessage): Promise<string> {
      const current = session();
      const id = message.msg_id!;
      if (message.msg_content_type === MSG_CONTENT_TYPE.IMAGE) {
        const [isThere] = await current.files.isThere(message.msg_content ?? '');
        if (isThere) return message.msg_content ?? '';
        // One that was forwarded may be nowhere but on the server.
        const path = message.msg_content || !message.pic_mts_url ? '' : await fetchOriginal(current, message);
        if (!isPath(path)) return message.media_url ?? '';
        await setContent(current, id, path);
        return path;
      }
      // Its chat comes first: a picture is fetched once at a time, and an encrypted one has all its detail there, too.
      if (message.msg_content === NO_PICTURE.FAILED) fetchPicture(message);
      await ongoing.ended(id);
      // Another chat may be open by now.
      const [{ msg_content: content, media_thumbnail: known } = message] = await current.database.queryMessage(id);
      if (message.msg_file_key) return isPath(content) ? content : '';
      if (known === NO_PICTURE.EXPIRED) return '';
      if (isPath(known)) return known;
      const path = await fetchOriginal(current, message);
      // One that failed is tried again next time.
      if (path && path !== NO_PICTURE.FAILED) {
        chats.changeMessage(id, { media_thumbnail: path });
        await current.database.setThumbnail(path, id);
      }
      return isPath(path) ? path : '';
    },

    /** Takes what was received with a message from the folders. What the person has picked or saved elsewhere stays. */
    async removeReceived(message: StoredMessage): Promise<void> {
      const current = session();
      const { msg_content_type: type, mts_download_status: state } = message;
      // Otherwise the content of a file is what its sender wrote.
      const isHere = !isOwn(message) && (type === MSG_CONTENT_TYPE.RECEIVED_IMAGE || state === MTS_DOWNLOAD_STATUS.ON_DISK);
      await removeFiles(current, [message.media_url, ...(isHere ? [message.msg_content, message.media_thumbnail] : [])]);
    },

    removeFiles,
    clearDownloads: () => turns.clear(),
  };
}

const load = async (path: string) => (await window.fetch(pictureAddress(path))).blob();

/** Bytes, as the message of a file names them; nothing where it names none. */
export const sizeOf = ({ media_size }: ChatMessage): number | undefined => Number(media_size?.split(';')[0]) || undefined;

const original = ({ media_remark }: ChatMessage) => ({ folder: MESSAGING_FOLDERS.ORIGINAL_PICTURES, name: media_remark ?? '' });

/** As far as they are messaging's own. */
async function removeFiles({ files }: Session, paths: readonly (string | null | undefined)[]): Promise<void> {
  await Promise.all(paths.filter(isPath).map((path) => files.remove(path).catch(() => undefined)));
}
