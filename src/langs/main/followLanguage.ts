import { configStore, eventBus, scopedLogger } from '@/framework/main';
import { FALLBACK_LANGUAGE } from '../catalogue';
import { i18n } from '../index';

/** Calls `show` when the controller has its texts in the language of the settings, and after every change of it. */
export async function followLanguage(show: () => void): Promise<void> {
  const follow = async () => {
    await i18n.setLocale(configStore().getItem('my.locale') || FALLBACK_LANGUAGE);
    show();
  };
  eventBus.on('main-update-config', (path) => {
    if (path !== 'my.locale') return;
    follow().catch((error: unknown) => scopedLogger('i18n').error('The language could not be changed.', error));
  });
  await follow();
}
