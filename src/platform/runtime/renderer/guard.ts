/** Keys that edit text. With Ctrl or Command, every other one does something in the browser: opens, closes, prints, zooms. */
const EDITING = new Set([
  ...'acvxyz',
  'Insert',
  'Backspace',
  'Delete',
  'Home',
  'End',
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
  'Enter',
]);

const HISTORY = new Set(['ArrowLeft', 'ArrowRight', 'Home']);

function isBrowserKey(event: KeyboardEvent): boolean {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
  // Shift+F10 opens the menu of what has the focus, on keyboards without a key for it.
  if (/^F\d+$/.test(key)) return !(shiftKey && key === 'F10');
  if (key === 'Escape') return shiftKey;
  // Some keyboards write "@" or "{" with it, and it looks like Ctrl and Alt.
  if (event.getModifierState('AltGraph')) return false;
  if (ctrlKey || metaKey) return !EDITING.has(key.length === 1 ? key.toLowerCase() : key) || (shiftKey && key === 'Delete');
  return altKey && HISTORY.has(key);
}

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
}

/** Keeps the browser's own keys, menu and drops from the page. The application's listeners still get them all. */
export function guardPage(): void {
  addEventListener('keydown', (event) => isBrowserKey(event) && event.preventDefault(), { capture: true });
  // An input method has taken the key. The kit goes by its place on the keyboard: Escape among the words would close the dialog, too.
  addEventListener('keydown', (event) => (event.isComposing || event.key === 'Process') && event.stopPropagation(), { capture: true });
  // It would enlarge the page.
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false });
  addEventListener(
    'contextmenu',
    (event) => {
      // The keyboard has no other way to a text field's corrections.
      const isByKeyboard = event.button !== 2;
      if (!isByKeyboard || !isTextField(event.target)) event.preventDefault();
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
