import { i18n } from '@/langs';
import type { TextValues } from '@/langs/catalogue';
import { RendererUtils } from '@/renderer/RendererUtils';

/** A text about friends. Outside mainland China they are called contacts, in a text whose key has "_EUR" behind it. */
export const siteText = (key: string, values?: TextValues): string =>
  i18n.t(RendererUtils.isOverSeaSite() ? `${key}_EUR` : key, values);
