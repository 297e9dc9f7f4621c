/** A window's wish to tell of something through the tray. */
export interface TrayNotice {
  /** Chat messages only, so far. */
  type: 'im';
  /** The picture to blink: a data address, or a path of the application's own files that begins with "./static/". */
  icon: string;
  title: string;
  content: string;
  /** The route that a click on the tray opens. */
  path: string;
}
