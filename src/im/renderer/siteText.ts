import { i18n } from '@/langs';
import type { TextValues } from '@/langs/catalogue';
import { RendererUtils } from '@/renderer/RendererUtils';

/** Texts about friends: outside mainland China they are called contacts, in a text whose key has "_EUR" behind it. */
export const siteKey = (key: string): string => (RendererUtils.isOverSeaSite() ? `${key}_EUR` : key);

export const siteText = (key: string, values?: TextValues): string => i18n.t(siteKey(key), values);
