/** Gives the focus to the place where a dialog begins, unless somebody is at another one by the time that it has opened. */
export function beginAt(start: { focus(): void } | null | undefined): void {
  if (!document.activeElement?.parentElement?.closest('.el-dialog')) start?.focus();
}

/** Gives the focus back to a place, unless the person is somewhere else by now. */
export function goOnAt(place: { focus(): void } | null | undefined): void {
  const { activeElement } = document;
  // What has just closed may still have it.
  if (activeElement === document.body || !activeElement?.checkVisibility()) place?.focus();
}
