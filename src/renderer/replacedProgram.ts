import { MAIN_EVENTS } from '@/common/messages';
import { i18n } from '@/langs';
import type { PageRuntime } from '@/platform/runtime/renderer';
import { ask } from '@/ui/ask';

/** A page loads its parts when they are first needed. Once the program has been replaced they are gone, and only a new start helps. */
export function offerNewStart(page: PageRuntime): void {
  let isAsking = false;
  addEventListener('vite:preloadError', async () => {
    if (isAsking) return;
    isAsking = true;
    const isWanted = await ask({ text: i18n.t('OV_NewVersionTitle'), yes: i18n.t('OV_Crash_Reload'), safe: 'yes' });
    isAsking = false;
    if (isWanted) page.send(MAIN_EVENTS.START_ANEW);
  });
}
