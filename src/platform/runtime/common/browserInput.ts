/** What a page hears of keys, the mouse's buttons and its wheel. */
interface Input {
  key: string;
  code: string;
  button: number;
  altKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
  getModifierState(name: string): boolean;
  preventDefault(): void;
}

interface Page {
  addEventListener(type: string, listener: (event: Input) => void, options: { capture: boolean; passive: boolean }): void;
}

/**
 * Keeps from the browser what it would do itself: open, close, print, enlarge or leave the page. The page still gets every event.
 * Embedded pages are given the function's text, so it uses nothing from outside.
 */
export function keepFromBrowser(page: Page): void {
  const keep = (type: string, isForBrowser: (event: Input) => boolean) =>
    page.addEventListener(type, (event) => isForBrowser(event) && event.preventDefault(), { capture: true, passive: false });

  keep('keydown', (event) => {
    const { key, code, altKey, ctrlKey, metaKey, shiftKey } = event;
    // Shift+F10 opens the menu of what has the focus, on keyboards without a key for it.
    if (/^F\d+$/.test(key)) return !(shiftKey && key === 'F10');
    if (key === 'Escape') return shiftKey;
    // Some keyboards have keys for "back", "reload" and "home".
    if (key.startsWith('Browser')) return true;
    // Some keyboards write "@" or "{" with it, and it looks like Ctrl and Alt.
    if (event.getModifierState('AltGraph')) return false;
    if (!ctrlKey && !metaKey) return altKey && /^(ArrowLeft|ArrowRight|Home)$/.test(key);
    // Where a key writes no Latin letter, the browser goes by its place.
    const name = (/^\P{ASCII}$/u.test(key) && /^Key(.)$/.exec(code)?.[1]) || key;
    // With Shift these search the tabs, inspect the page and clear what the browser has kept.
    if (shiftKey && /^([ac]|Delete)$/i.test(name)) return true;
    return !/^([acvxyz]|Insert|Backspace|Delete|Home|End|Arrow\w+|Enter)$/i.test(name);
  });
  // The mouse's "back" and "forward" take no step, and the cursor from nobody.
  for (const type of ['mousedown', 'mouseup']) keep(type, ({ button }) => button > 2);
  keep('wheel', ({ ctrlKey }) => ctrlKey);
}
