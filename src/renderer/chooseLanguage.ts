import { MAIN_EVENTS } from '@/common/messages';
import { configStore } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { LanguageCode } from '@/langs/languageList';
import { applyLanguage } from '@/langs/renderer';
import { runtime } from '@/platform/runtime/renderer';

/** Shows this page in the language, then everything else. Rejects, and changes nothing, when it can't be read. */
export async function chooseLanguage(code: LanguageCode): Promise<void> {
  await applyLanguage(code);
  if (i18n.locale !== code) return; // another choice came meanwhile
  configStore().setItem('my.locale', code, true);
  runtime.send(MAIN_EVENTS.LANGUAGE_CHANGED, code);
}
