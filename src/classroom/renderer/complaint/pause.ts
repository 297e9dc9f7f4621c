/** Milliseconds since 1970 of the last report from this computer. */
const KEY = 'storageComplain';
const PAUSE = 60_000;

export const noteComplaint = () => localStorage.setItem(KEY, String(Date.now()));

/** The service takes one report a minute. */
export function hasJustComplained(): boolean {
  const passed = Date.now() - Number(localStorage.getItem(KEY));
  return passed >= 0 && passed < PAUSE;
}
