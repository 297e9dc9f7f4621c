/**
 * The kit's menus give the focus back when they have faded away. By then it may be in a dialog that the choice has opened,
 * where somebody types already: there it stays.
 */
export function keepFocusInDialogs(): void {
  const stay = (event: Event) => {
    const { activeElement } = document;
    if (activeElement?.closest('[role=dialog]') && !(event.target as Element).contains(activeElement)) event.preventDefault();
  };
  // The event doesn't bubble.
  document.addEventListener('focus-trap.focus-after-released', stay, { capture: true });
}
