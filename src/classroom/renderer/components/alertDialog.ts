import { localeContextKey } from 'element-plus';
import { createApp } from 'vue';
import { kitLocale } from '@/langs/renderer';
import AlertDialog from './AlertDialog.vue';
import { leaveFullScreen } from './fullScreen';

/** Texts are catalogue keys. */
export interface AlertOptions {
  /** "alert-common-dialog" has plain buttons, "alert-noclose-dialog" no close control. */
  alertClass?: 'alert-close-dialog' | 'alert-noclose-dialog' | 'alert-common-dialog';
  alertTitle?: string;
  alertText: string;
  alertConfirm?: string;
  alertCancel?: string;
  needCancel?: boolean;
  /** A box to tick; `take` is told when it was, and the question confirmed. */
  tick?: { label: string; take(): unknown };
  /** A warning sign before the title. */
  alertIcon?: boolean;
  /** What closes it besides its own controls; the Escape key unless said. */
  closesOn?: 'anything' | 'escape' | 'nothing';
  /** Nobody has asked for it just now. */
  comesByItself?: boolean;
  /** Aborted once there is nothing to decide any more. */
  signal?: AbortSignal;
}

let cancelOpen: (() => void) | undefined;

/** Asks the person. Ends with "confirm"; fails with "cancel", also when another question takes this one's place. */
export function $alertDialog(options: AlertOptions): Promise<'confirm'> {
  cancelOpen?.();
  void leaveFullScreen();
  return new Promise((resolve, reject) => {
    const place = document.body.appendChild(document.createElement('div'));
    const app = createApp(AlertDialog, {
      options,
      onEnd(answer: 'confirm' | 'cancel') {
        if (answer === 'confirm') resolve(answer);
        else reject(answer);
      },
      onClosed() {
        app.unmount();
        place.remove();
      },
    }).provide(localeContextKey, kitLocale);
    const dialog = app.mount(place) as InstanceType<typeof AlertDialog>;
    cancelOpen = () => dialog.end('cancel');
    options.signal?.addEventListener('abort', cancelOpen);
  });
}
