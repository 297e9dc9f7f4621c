/** The kinds of files that can be sent and received. */
const EXTENSIONS = new Set(
  `jpg jpeg gif png bmp tiff doc docx wps xls xlsx ppt pptx pdf mp4 3gp mov avi wmv flv rmvb mkv ts
   mp3 wav wma amr m4a ape flac aac`.split(/\s+/),
);
const PICTURES = new Set(['jpg', 'jpeg', 'gif', 'png', 'bmp', 'tiff']);
const FORBIDDEN = /[\\/:*?"<>|]/;

const NOT_SUPPORTED = 'notsupported';

/** A name from outside as a file here may bear it. `NOT_SUPPORTED` or one that ends with ".tmp" stands for a refusal. */
export function checkFileName(name: string | undefined): string {
  if (!name) return crypto.randomUUID();
  const dot = name.lastIndexOf('.');
  if (!EXTENSIONS.has(name.slice(dot + 1).toLowerCase())) return NOT_SUPPORTED;
  return FORBIDDEN.test(name.slice(0, Math.max(dot, 0))) ? `${Date.now()}.tmp` : name;
}

/** A name of this machine's as others may have it: what their systems forbid is replaced. */
export const sendableName = (name: string): string => name.replaceAll(new RegExp(FORBIDDEN, 'g'), '_');

export function isRefusedName(name: string): boolean {
  return name === NOT_SUPPORTED || name.endsWith('.tmp');
}

export function isPictureName(name: string): boolean {
  return PICTURES.has(name.slice(name.lastIndexOf('.') + 1));
}
