/** Gives the focus to the place where a dialog begins, unless somebody is at another one by the time that it has opened. */
export function beginAt(start: { focus(): void } | null | undefined): void {
  if (!document.activeElement?.parentElement?.closest('.el-dialog')) start?.focus();
}
