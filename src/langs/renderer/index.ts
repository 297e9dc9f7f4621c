import { shallowRef } from 'vue';
import type { Language } from 'element-plus/es/locale';
import { i18n } from '../index';
import { readKitTexts, withSpokenTexts } from './kitTexts';

/** The UI kit's own texts in the active language, for `ElConfigProvider`. */
export const kitLocale = shallowRef<Language>();

/**
 * Shows the whole page in `code`: texts, the kit's texts, direction and font.
 * Rejects, and leaves the page as it is, when the texts can't be read.
 */
export async function applyLanguage(code: string): Promise<void> {
  const reading = readKitTexts(code);
  await i18n.setLocale(code, reading);
  const kit = await reading;
  if (i18n.locale !== code) return; // another language was asked for meanwhile
  kitLocale.value = withSpokenTexts(kit);
  const { body, documentElement: root } = document;
  body.classList.remove('zh-font-family', 'en-font-family', 'mirror-language');
  body.classList.add(code === 'zh_CN' ? 'zh-font-family' : 'en-font-family');
  if (i18n.isMirrorLanguage()) body.classList.add('mirror-language');
  root.dir = i18n.isMirrorLanguage() ? 'rtl' : 'ltr';
  root.lang = code.replace('_', '-');
}
