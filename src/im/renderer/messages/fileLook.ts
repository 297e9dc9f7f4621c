import { i18n } from '@/langs';
import { handleNumberLocale } from '@/langs/digits';
import { isRefusedName } from '../../common/fileNames';
import { isMergeSendMsg } from '../../common/mergedRecord';
import { MTS_DOWNLOAD_STATUS as STATE, SEND_MSG_STATUS } from '../../common/messageValues';
import type { ChatMessage } from '../store';
import type { OngoingTransfer } from '../transfers/ongoing';

export type FileAction = 'cancel' | 'send' | 'download' | 'downloadAgain' | 'saveAs' | 'open' | 'showInFolder';

/** What a file's bubble says below its name, and what the person can do. */
export interface FileLook {
  text?: string;
  /** Of what is on its way. */
  percent?: number;
  actions: readonly FileAction[];
}

const ICONS: Readonly<Record<string, string>> = {
  ic_doc: 'doc docx',
  ic_excel: 'xls xlsx',
  ic_PPT: 'ppt pptx',
  ic_pdf: 'pdf',
  ic_ypwj: 'mp3 wav wma amr m4a ape flac aac',
  ic_spwj: 'mp4 3gp mov avi wmv flv rmvb mkv ts',
};

export function iconOf(fileName: string): string {
  if (isRefusedName(fileName)) return 'ic_unsupported';
  const suffix = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase();
  return Object.keys(ICONS).find((icon) => ICONS[icon]!.split(' ').includes(suffix)) ?? 'ic_wps';
}

/** "1.05MB". */
export function sizeText(mediaSize: string | null): string {
  const bytes = Number.parseInt(mediaSize ?? '', 10) || 0;
  return `${handleNumberLocale((bytes / 1024 / 1024).toFixed(2))}MB`;
}

export function percentText(percent: number): string {
  return new Intl.NumberFormat(i18n.isArabLanguage() ? 'ar-SA' : 'en', { style: 'percent' }).format(percent / 100);
}

/** `transfer`: what happens to the file now, whatever is stored of it. */
export function lookOf(message: ChatMessage, isOwn: boolean, transfer?: OngoingTransfer): FileLook {
  if (transfer) {
    const text = transfer.way === 'up' ? i18n.t('IM_MODULE.OV_File_Sending') : i18n.t('IM_MODULE.OV_File_Downloading');
    return { text, percent: transfer.percent, actions: ['cancel'] };
  }
  switch (stateOf(message, isOwn)) {
    case STATE.SENT:
      return sentLook(message);
    case STATE.UPLOAD_FAILED:
      return { text: i18n.t('IM_MODULE.OV_File_Download_Failed'), actions: ['send'] };
    case STATE.UPLOAD_CANCELLED:
      return { text: i18n.t('IM_MODULE.OV_File_Sending_Stopped'), actions: ['send'] };
    case STATE.ON_DISK:
    case STATE.SAVED_ELSEWHERE:
      return { actions: ['open', 'showInFolder'] };
    case STATE.EXPIRED:
      return { text: i18n.t('IM_MODULE.OV_File_The_File_Has_Expired'), actions: [] };
    case STATE.DOWNLOAD_FAILED:
      return { text: i18n.t('IM_MODULE.OV_File_Sending_failed'), actions: ['downloadAgain'] };
    case STATE.NOT_DOWNLOADED:
      return { actions: isRefusedName(message.media_remark ?? '') ? [] : ['download', 'saveAs'] };
    default:
      return { actions: [] };
  }
}

/** The file is on the server; whether its message is with the others is another matter. */
function sentLook({ send_msg_status: status }: ChatMessage): FileLook {
  if (status === SEND_MSG_STATUS.SEND_FAIL) return { actions: [] };
  if (status === SEND_MSG_STATUS.SEND_ING) return { text: i18n.t('IM_MODULE.OV_File_Sending'), actions: [] };
  return { text: i18n.t('IM_MODULE.OV_File_Sending_succeeded'), actions: ['download'] };
}

/** An own file that was never on its way, or not to its end, can only be sent again. */
function stateOf({ mts_download_status: stored, msg_content }: ChatMessage, isOwn: boolean): number {
  const state = stored || (isOwn && isMergeSendMsg(msg_content) ? STATE.SENT : STATE.NOT_DOWNLOADED);
  return isOwn && state === STATE.NOT_DOWNLOADED ? STATE.UPLOAD_FAILED : state;
}

export function labelOf(action: FileAction): string {
  const text = textOf(action);
  return i18n.locale.startsWith('en') ? i18n.upperCase(text) : text;
}

function textOf(action: FileAction): string {
  switch (action) {
    case 'cancel':
      return i18n.t('IM_MODULE.OV_Message_CANCEL');
    case 'send':
      return i18n.t('IM_MODULE.OV_File_Resend');
    case 'download':
      return i18n.t('IM_MODULE.OV_File_Download');
    case 'downloadAgain':
      return i18n.t('IM_MODULE.OV_File_Re_Download');
    case 'saveAs':
      return i18n.t('IM_MODULE.OV_File_Save_As');
    case 'open':
      return i18n.t('IM_MODULE.OV_File_Open_File');
    case 'showInFolder':
      return i18n.t('IM_MODULE.OV_File_Open_Folder');
  }
}
