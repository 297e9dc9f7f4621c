/** What pages hear of a key. */
interface KeyPress {
  key: string;
  code: string;
  altKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
  getModifierState(name: string): boolean;
}

/**
 * Whether the browser itself would do something: open, close, print, zoom, leave the page. Embedded pages are given the function's
 * text, so it uses nothing from outside.
 */
export function isBrowserKey(event: KeyPress): boolean {
  const { key, code, altKey, ctrlKey, metaKey, shiftKey } = event;
  // Shift+F10 opens the menu of what has the focus, on keyboards without a key for it.
  if (/^F\d+$/.test(key)) return !(shiftKey && key === 'F10');
  if (key === 'Escape') return shiftKey;
  // Keyboards with keys of their own for it: back, reload, home.
  if (key.startsWith('Browser')) return true;
  // Some keyboards write "@" or "{" with it, and it looks like Ctrl and Alt.
  if (event.getModifierState('AltGraph')) return false;
  if (!ctrlKey && !metaKey) return altKey && /^(ArrowLeft|ArrowRight|Home)$/.test(key);
  // On keyboards with other letters the browser takes the Latin one of the key's place.
  const latin = (/^\P{ASCII}$/u.test(key) && /^Key(.)$/.exec(code)?.[1]) || key;
  const isEditing = /^([acvxyz]|Insert|Backspace|Delete|Home|End|Arrow(Left|Right|Up|Down)|Enter)$/i.test(latin);
  return !isEditing || (shiftKey && key === 'Delete');
}
