import { keepFromBrowser } from '../common/browserInput';

/** Keeps the browser's own keys, menu and drops from the page. The application's listeners get all but what an input method takes. */
export function guardPage(): void {
  keepFromBrowser(window);
  // Some listeners go by the key's place on the keyboard: Escape, meant for the words that are offered, would close the dialog, too.
  addEventListener('keydown', (event) => (event.isComposing || event.key === 'Process') && event.stopPropagation(), { capture: true });
  addEventListener(
    'contextmenu',
    (event) => {
      // The keyboard has no other way to a text field's corrections.
      const isByKeyboard = event.button !== 2;
      if (!isByKeyboard || !(event.target as Element).matches(':read-write')) event.preventDefault();
    },
    { capture: true },
  );
  // The browser would show a dropped file in place of the page. Whoever takes files has prevented it already.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'none';
    });
  }
}
