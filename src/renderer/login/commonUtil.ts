import { MAIN_EVENTS } from '@/common/messages';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { tell } from '@/ui/tell';

const log = scopedLogger('commonUtil');

/** One dialog at a time: what asks for another one meanwhile is about the same trouble. */
let isOpen = false;

async function showOnce(open: () => Promise<unknown>): Promise<void> {
  if (isOpen) return;
  isOpen = true;
  try {
    await open();
  } finally {
    isOpen = false;
  }
}

/** Tells that the session is gone; the main window then leads back to the sign-in. */
export function alertReLogin(): Promise<void> {
  return showOnce(async () => {
    if (!(await runtime.ask(MAIN_EVENTS.MAY_ASK_TO_RELOGIN))) return;
    log.info('[alertReLogin]System error, Need to relogin.');
    await tell(i18n.t('OV_Login_LoginExpiredTips'), { title: i18n.t('OV_Login_LoginExpiredTitle'), comesByItself: true });
    log.info('Redirect to login page when clicked confirm button.');
    runtime.send(MAIN_EVENTS.RELOGIN_CONFIRMED);
  });
}

/**
 * Tells why a sign-in failed, until the person has read it or the signal comes. A key without a text stands for a failure
 * that has no words of its own.
 */
export function alertLoginFailed(key: string, outdated: AbortSignal): Promise<void> {
  const text = i18n.t(i18n.textOf(key) === undefined ? 'OV_FailedObtainLoginInformation' : key);
  return showOnce(() => tell(text, { until: outdated }));
}
