/** The page as a whole, which the kit falls back on, and menus: they lead to something else, and are gone by then. */
const NO_PLACE = 'body, [role=menu] *, [popover] *, .el-popper *';

/**
 * The kit's menus and dialogs give the focus back when they have faded away. By then it may be where the choice has led, and
 * somebody types there already: there it stays.
 */
export function keepFocusInDialogs(): void {
  /** Where the person was last in the page, and in each dialog; with what is around it, as it may be gone itself. */
  const places = new Map<Element | null, HTMLElement[]>();
  document.addEventListener('focusin', (event) => {
    const place = event.target as Element;
    if (place.matches(NO_PLACE)) return;
    const dialog = place.closest('[role=dialog]');
    places.delete(dialog);
    // Not all of them are the kit's, which tells when one closes.
    for (const each of places.keys()) if (each?.isConnected === false) places.delete(each);
    places.set(dialog, event.composedPath().filter((each): each is HTMLElement => each instanceof HTMLElement && each !== document.body));
  });

  const released = (event: Event) => {
    const { activeElement } = document;
    const closing = event.target as Element;
    if (activeElement !== document.body && !closing.contains(activeElement)) event.preventDefault();
    const dialog = closing.closest('[role=dialog]');
    if (!dialog) return;
    places.delete(dialog);
    // The kit gives it back first, but knows no place that the dialog's own first field or a menu was faster than.
    queueMicrotask(() => {
      if (document.activeElement !== document.body && !closing.contains(document.activeElement)) return;
      [...places.values()].toReversed().flat().some((place) => {
        place.focus();
        return document.activeElement === place;
      });
    });
  };
  // Whoever presses beside a dialog writes on in it.
  document.addEventListener('mousedown', (event) => {
    if ((event.target as Element).matches('.el-overlay-dialog, .el-overlay-message-box')) event.preventDefault();
  });
  // The event doesn't bubble.
  document.addEventListener('focus-trap.focus-after-released', released, { capture: true });
}
