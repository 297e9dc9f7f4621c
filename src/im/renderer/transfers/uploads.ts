import { scopedLogger } from '@/framework/common/logger';
import { i18n } from '@/langs';
import { showFiles } from '@/platform/runtime/renderer';
import { safeName } from '../../common/fileNames';
import { MESSAGING_FOLDERS } from '../../common/files';
import { CHAT_TYPE, MSG_CONTENT_TYPE, MTS_DOWNLOAD_STATUS } from '../../common/messageValues';
import { MTS_CODE, type PassOn, type Upload, type UploadAnswer } from '../../common/transfers';
import { quietly, SignedOut } from '../database';
import { mesBox } from '../mesBox';
import { addressesOf, isPath } from '../messages/pictureLook';
import type { Chat, Session } from '../session';
import type { ChatMessage } from '../store/messageWindow';
import type { OpenChat } from '../store/openChat';
import type { Sending } from '../store/sending';
import { tellCode, UPLOAD_BROKEN } from './codes';
import { sizeOf } from './downloads';
import { keepSmallCopy, readPicture, type ReadPicture } from './drawPicture';
import { Cancelled, type Ongoing } from './ongoing';
import { refusalOf, type PickKind } from './picking';
import { Turns } from './turns';

const log = scopedLogger('mtService', 'imsns');

/** Milliseconds that picked files wait to hear whether their receiver is a friend. Otherwise sending them will tell. */
const FRIEND_PATIENCE = 1000;
/** Milliseconds before each question whether a group's picture has passed its review. After the last it goes out anyway. */
const REVIEW_PAUSES = [1000, 1000, 2000, 5000];

const chatOf = ({ chat_type, user_id }: ChatMessage): Chat => ({
  chatType: chat_type === CHAT_TYPE.GROUP ? 'groupchat' : 'chat',
  id: user_id!,
});

type Request = Pick<Upload, 'id' | 'mcode' | 'chat'>;
type Source = Pick<PassOn, 'url' | 'fromGroupId'>;

/** Where the server keeps the file of a copy that hasn't been passed on yet: its address, and the group that it comes from. */
function sourceOf({ pic_forward_url: source, pic_mts_url: own }: ChatMessage): Source | undefined {
  if (own || !source) return undefined;
  const [url = '', fromGroupId = ''] = source.split(';');
  return { url, fromGroupId };
}

/** The chat shows the copy of a picture also once the first one is gone. */
async function copyShown(current: Session, message: ChatMessage): Promise<string | undefined> {
  const [address] = addressesOf(message);
  const picture = address && (await window.fetch(address).then((answer) => answer.blob()).catch(() => undefined));
  return picture ? keepSmallCopy(current, message.media_remark ?? '', picture) : undefined;
}

/** Sends files: each message stands in its chat at once, its file goes to the server when its turn has come. */
export function uploads(ongoing: Ongoing, chats: OpenChat, sends: Sending, session: () => Session) {
  const turns = new Turns(1);

  async function rowOf(current: Session, path: string, file: File, picture?: ReadPicture) {
    const media = { msgContent: path, mediaSize: `${file.size};${file.type}`, mediaRemark: safeName(file.name) };
    // As which it is found should the program end before the file is there.
    const mtsDownloadStatus = MTS_DOWNLOAD_STATUS.UPLOAD_FAILED;
    if (!picture) return { ...media, mtsDownloadStatus, msgContentType: MSG_CONTENT_TYPE.FILE, msgInfoType: 'file' };
    return {
      ...media,
      mtsDownloadStatus,
      msgContentType: MSG_CONTENT_TYPE.IMAGE,
      msgInfoType: 'image',
      picLengthWidth: `${picture.width}*${picture.height}`,
      // The chat shows it also once the picked file is gone.
      mediaUrl: await keepSmallCopy(current, media.mediaRemark, picture.small ?? file),
      mediaThumbnail: path,
    };
  }

  /** The file counts as on its way before its message shows, which would call it failed. It goes once that is stored. */
  async function begin(current: Session, place: Pick<ChatMessage, 'msg_id' | 'user_id'>, atOnce: boolean, show: () => Promise<ChatMessage>): Promise<void> {
    const id = place.msg_id!;
    if (!ongoing.begin(place, 'up')) return;
    try {
      const message = await show();
      turns.add(id, () => upload(current, message), atOnce);
    } catch (error) {
      ongoing.end(id);
      throw error;
    }
  }

  /** Its message's id. */
  async function add(current: Session, chat: Chat, row: Parameters<Sending['addMedia']>[2], mayWrite: boolean, atOnce: boolean): Promise<string> {
    const id = crypto.randomUUID();
    await begin(current, { msg_id: id, user_id: chat.id }, atOnce, () => sends.addMedia(chat, id, row, mayWrite));
    return id;
  }

  async function upload(current: Session, message: ChatMessage): Promise<void> {
    const id = message.msg_id!;
    try {
      const chat = chatOf(message);
      const isEncrypted = await chats.isChatEncrypted(chat);
      const request = { id, mcode: await current.getMCode(), chat };
      const { answer, isReviewed } = await ongoing.carry(current, id, async () => {
        const passedOn = await passOn(current, message, request, isEncrypted);
        return { answer: passedOn ?? (await sendUp(current, message, request, isEncrypted)), isReviewed: passedOn !== undefined };
      });
      if (answer.res !== MTS_CODE.OK) {
        tellCode(answer.res);
        await fail(current, id, answer.res === MTS_CODE.EXPIRED ? MTS_DOWNLOAD_STATUS.EXPIRED : MTS_DOWNLOAD_STATUS.UPLOAD_FAILED);
        return;
      }
      await keepAnswer(current, message, answer);
      if (ongoing.isCancelled(id)) throw new Cancelled();
      const needsReview = message.msg_content_type !== MSG_CONTENT_TYPE.FILE && chat.chatType === 'groupchat' && !isEncrypted && !isReviewed;
      // The next file needn't wait for that.
      void quietly(needsReview ? sendReviewed(current, message, answer.mid) : sendStored(message));
    } catch (error) {
      if (error instanceof SignedOut) return;
      if (error instanceof Cancelled) {
        await fail(current, id, MTS_DOWNLOAD_STATUS.UPLOAD_CANCELLED);
        return;
      }
      log.error(`${id} could not be uploaded:`, error);
      tellCode(UPLOAD_BROKEN);
      await fail(current, id, MTS_DOWNLOAD_STATUS.UPLOAD_FAILED);
    } finally {
      ongoing.end(id);
    }
  }

  /** Has the server give a forwarded file to its new readers. Nothing where it has to be uploaded for them. */
  async function passOn(current: Session, message: ChatMessage, request: Request, isEncrypted: boolean): Promise<UploadAnswer | undefined> {
    const { msg_file_key: filekey, msg_iv: iv, msg_crypto_version: cryptoVersion } = message;
    const source = sourceOf(message);
    // An encrypted chat holds nothing that the server can read.
    if (!source || (isEncrypted && !filekey)) return undefined;
    const [answer] = await current.transfers.passOn({ ...request, ...source });
    const isLost = answer.res !== MTS_CODE.OK && !(await isHere(current, message));
    return answer.res === MTS_CODE.OK || isLost
      ? { ...answer, filekey: filekey ?? '', iv: iv ?? '', cryptoVersion: cryptoVersion ?? '' }
      : undefined;
  }

  async function sendUp(current: Session, message: ChatMessage, request: Request, isEncrypted: boolean): Promise<UploadAnswer> {
    const source = sourceOf(message);
    if (source && !(await isHere(current, message))) await fetchFirst(current, message, request, source);
    const [path, mimeType] = [message.msg_content!, message.media_size?.split(';')[1] ?? ''];
    // What was encrypted for one chat isn't plain in the next.
    const [answer] = await current.transfers.upload({ ...request, path, mimeType, isEncrypted: isEncrypted || Boolean(message.msg_file_key) });
    return answer;
  }

  async function fetchFirst(current: Session, message: ChatMessage, { id, mcode }: Request, { url, fromGroupId }: Source): Promise<void> {
    const isFile = message.msg_content_type === MSG_CONTENT_TYPE.FILE;
    const folder = isFile ? MESSAGING_FOLDERS.FILES : MESSAGING_FOLDERS.ORIGINAL_PICTURES;
    const to = { folder, name: message.media_remark ?? '' };
    const request = { id, mcode, address: url, groupId: fromGroupId, senderId: current.userId, to, ...(isFile ? { size: sizeOf(message) } : { op: '' as const }) };
    const [{ res, path }] = await current.transfers.download(request);
    if (res !== MTS_CODE.OK) throw new Error(`The file to forward can't be had: ${res}`);
    message.msg_content = path;
    chats.changeMessage(id, { msg_content: path });
    await current.database.setMessageContent(path, id);
  }

  async function isHere({ files }: Session, { msg_content }: ChatMessage): Promise<boolean> {
    const [isThere] = msg_content ? await files.isThere(msg_content) : [false];
    return isThere;
  }

  async function fail({ database }: Session, id: string, state: number): Promise<void> {
    chats.changeMessage(id, { mts_download_status: state });
    await database.setDownloadStatus(state, id);
    await sends.ackMsg({ msgId: id, result: 0, seq: 0 });
  }

  async function keepAnswer({ database }: Session, message: ChatMessage, answer: UploadAnswer): Promise<void> {
    const { mid, url, forwardUrl, cryptoVersion, iv, filekey } = answer;
    const state = message.msg_content ? MTS_DOWNLOAD_STATUS.ON_DISK : MTS_DOWNLOAD_STATUS.SENT;
    const columns = {
      mts_download_status: state,
      msg_file_mid: mid,
      pic_mts_url: url,
      pic_forward_url: forwardUrl,
      msg_crypto_version: cryptoVersion,
      msg_iv: iv,
      msg_file_key: filekey,
    };
    Object.assign(message, columns);
    chats.changeMessage(message.msg_id!, columns);
    const { msg_id, msg_info_type: infoType, msg_content: content } = message;
    const result = { state, mid, url, forwardUrl, infoType, duration: '', cryptoVersion, iv, filekey, content };
    await database.setMediaResult({ msgId: msg_id!, ...result });
  }

  /** The file is on the server: its message can go. */
  async function sendStored(message: ChatMessage): Promise<void> {
    const [size = '', mimeType = ''] = message.media_size?.split(';') ?? [];
    await sends.sendMedia(chatOf(message), {
      id: message.msg_id!,
      infoType: message.msg_content_type === MSG_CONTENT_TYPE.FILE ? 'file' : 'image',
      fileUrl: message.pic_mts_url ?? '',
      forwardUrl: message.pic_forward_url ?? '',
      size,
      mimeType,
      appName: message.media_remark ?? '',
      lengthWidth: message.pic_length_width ?? '',
      cryptoVersion: message.msg_crypto_version ?? '',
      iv: message.msg_iv ?? '',
      filekey: message.msg_file_key ?? '',
    });
  }

  async function sendReviewed(current: Session, message: ChatMessage, mid: string): Promise<void> {
    const id = message.msg_id!;
    const isFine = await passesReview(current, id, mid).catch((error: unknown) => {
      if (error instanceof SignedOut) throw error;
      log.error(`The review of ${id} has failed:`, error);
      tellCode(UPLOAD_BROKEN);
      return false;
    });
    const [isThere] = await current.database.queryMessage(id);
    if (isFine && isThere) await sendStored(message);
    else await sends.ackMsg({ msgId: id, result: 0, seq: 0 });
  }

  async function passesReview(current: Session, id: string, mid: string): Promise<boolean> {
    for (const pause of REVIEW_PAUSES) {
      await new Promise((resolve) => setTimeout(resolve, pause));
      current.over.throwIfAborted();
      const [res] = await current.transfers.queryFileStatus({ id, mid, mcode: await current.getMCode() });
      if (res === MTS_CODE.REVIEW_REFUSED || res < 0) return false;
      if (res !== MTS_CODE.REVIEW_PENDING) return true;
    }
    return true;
  }

  const mayWriteTo = (chat: Chat) =>
    Promise.race([sends.mayWriteTo(chat), new Promise<true>((resolve) => setTimeout(resolve, FRIEND_PATIENCE, true))]);

  return {
    /** Sends what the person has picked. What can't be sent is told; the others go. */
    async sendFiles(chat: Chat, kind: PickKind, picked: readonly File[]): Promise<void> {
      const current = session();
      const refusals = picked.flatMap((file) => refusalOf(kind, file) ?? []);
      const accepted = picked.filter((file) => !refusalOf(kind, file));
      const [paths, mayWrite] = accepted.length
        ? await Promise.all([current.files.pick(showFiles(accepted)), mayWriteTo(chat)])
        : [[], true];
      let isFirst = true;
      for (const [at, file] of accepted.entries()) {
        const picture = kind === 'picture' ? await readPicture(file).catch(() => undefined) : undefined;
        if (!paths[at] || (kind === 'picture' && !picture)) {
          refusals.push(i18n.t('IM_MODULE.OV_File_Type_Not_Send'));
          continue;
        }
        await add(current, chat, await rowOf(current, paths[at], file, picture), mayWrite, isFirst);
        isFirst = false;
      }
      if (refusals.length) mesBox([...new Set(refusals)].join('\n'));
    },

    /**
     * Sends a copy of a message's file to another chat, whose id it gives; nothing where there is no file any more. It isn't
     * uploaded again where the server can pass it on.
     */
    async forwardFile(message: ChatMessage, chat: Chat): Promise<string | undefined> {
      const current = session();
      const isOwn = message.sender_id === current.userId;
      const groupId = message.chat_type === CHAT_TYPE.GROUP ? message.user_id : '';
      const address = (isOwn && message.pic_forward_url) || message.pic_mts_url;
      // One that was never passed on itself still names where it came from.
      const source = address && (sourceOf(message) ? address : `${address};${groupId}`);
      const isFile = message.msg_content_type === MSG_CONTENT_TYPE.FILE;
      // Of a received picture the chat may have less detail.
      const path = isFile || isOwn || message.msg_file_key ? message.msg_content : message.media_thumbnail;
      const [isThere] = isPath(path) ? await current.files.isThere(path) : [false];
      if (!source && !isThere) return undefined;
      const row = {
        msgContent: isThere ? path : '',
        msgContentType: isFile ? MSG_CONTENT_TYPE.FILE : MSG_CONTENT_TYPE.IMAGE,
        msgInfoType: isFile ? 'file' : 'image',
        mediaSize: message.media_size,
        mediaRemark: message.media_remark,
        mtsDownloadStatus: MTS_DOWNLOAD_STATUS.UPLOAD_FAILED,
        picForwardUrl: source,
        picLengthWidth: message.pic_length_width,
        cryptoVersion: message.msg_crypto_version,
        iv: message.msg_iv,
        filekey: message.msg_file_key,
        ...(!isFile && { mediaUrl: await copyShown(current, message), mediaThumbnail: isThere ? path : '' }),
      };
      return add(current, chat, row, await mayWriteTo(chat), true);
    },

    /** Sends a failed message's file again. One that has reached the server goes from there; a picture is reviewed anew. */
    async sendFileAgain(message: ChatMessage): Promise<void> {
      const current = session();
      const isExpired = message.mts_download_status === MTS_DOWNLOAD_STATUS.EXPIRED;
      const isFile = message.msg_content_type === MSG_CONTENT_TYPE.FILE;
      const isStored = Boolean((isFile || !message.msg_content) && message.pic_mts_url) && !isExpired;
      const isThere = isStored || sourceOf(message) !== undefined || (await isHere(current, message));
      if (!isThere) {
        mesBox(i18n.t('IM_MODULE.OV_File_Not_Exist'));
        return;
      }
      const show = () => sends.beginAgain(chatOf(message), message).then(() => message);
      if (isStored) await sendStored(await show());
      else await begin(current, message, true, show);
    },

    /** True for one that hadn't begun. */
    async dropUpload(id: string): Promise<boolean> {
      if (!turns.drop(id)) return false;
      ongoing.end(id);
      await fail(session(), id, MTS_DOWNLOAD_STATUS.UPLOAD_CANCELLED);
      return true;
    },
    clearUploads: () => turns.clear(),
  };
}
