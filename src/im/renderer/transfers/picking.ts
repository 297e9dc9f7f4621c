import { i18n } from '@/langs';
import { handleNumberLocale } from '@/langs/digits';

/** Megabytes; a file of this size is refused. */
const LIMIT = 10;

/** What a person picks at once: pictures, which chats show, or files of other kinds. */
export type PickKind = 'picture' | 'file';

/** For the `accept` of the inputs, and for those who pick something else all the same. */
export const ACCEPTED: Readonly<Record<PickKind, string>> = {
  picture: '.jpg,.jpeg,.gif,.png,.bmp,.tiff',
  file: '.doc,.docx,.wps,.xls,.xlsx,.ppt,.pptx,.pdf,.mp4,.3gp,.mov,.avi,.wmv,.flv,.mkv,.ts,.mp3,.wav,.wma,.m4a,.flac,.aac',
};

/** Why a file can't be sent; nothing for one that can. */
export function refusalOf(kind: PickKind, { name, size }: Pick<File, 'name' | 'size'>): string | undefined {
  if (size === 0) return i18n.t('IM_MODULE.OV_File_Cannot_Be_Empty');
  if (size >= LIMIT * 1024 * 1024) {
    const limit = [handleNumberLocale(LIMIT)];
    return kind === 'picture' ? i18n.t('IM_MODULE.OV_Pic_Size_Exceeds_MB', limit) : i18n.t('IM_MODULE.OV_File_Size_Exceeds_MB', limit);
  }
  const suffix = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  return ACCEPTED[kind].split(',').includes(`.${suffix}`) ? undefined : i18n.t('IM_MODULE.OV_File_Type_Not_Send');
}
