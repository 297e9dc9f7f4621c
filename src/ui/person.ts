import type { ContactItem } from '@/common/offers/im';
import { i18n } from '@/langs';

/** Somebody as pages show them. */
export interface Person {
  id: string;
  /** Ready to be shown. */
  name: string;
  /** Its address; empty without one. */
  picture: string;
}

export const contactPerson = ({ frdUID, remarkName, nickName, imageURL }: ContactItem): Person => ({
  id: frdUID,
  name: remarkName || nickName || i18n.t('IM_MODULE.OV_No_NickName'),
  picture: imageURL,
});
