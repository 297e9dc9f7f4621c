/** The kinds of files that can be sent and received. */
const EXTENSIONS = new Set(
  `jpg jpeg gif png bmp tiff doc docx wps xls xlsx ppt pptx pdf mp4 3gp mov avi wmv flv rmvb mkv ts
   mp3 wav wma amr m4a ape flac aac`.split(/\s+/),
);
const PICTURES = new Set(['jpg', 'jpeg', 'gif', 'png', 'bmp', 'tiff']);
/** Also what turns the reading direction, so that a name would show another ending than it has, and halves of characters. */
const FORBIDDEN = /[\\/:*?"<>|\p{Cc}\p{Cs}\u202a-\u202e\u2066-\u2069]/gu;
/** Characters: a name without end holds up every page that shows it. */
const LONGEST = 200;
const ENDING = 20;

const NOT_SUPPORTED = 'notsupported';

/** A file's name as every system takes it, here and with others. */
export function safeName(name: string): string {
  const short = name.length > LONGEST ? `${name.slice(0, LONGEST - ENDING - 1)}…${name.slice(-ENDING)}` : name;
  return short.replaceAll(FORBIDDEN, '_');
}

/** A name from outside as a file here may bear it; `NOT_SUPPORTED` stands for a refusal. */
export function checkFileName(name: string | undefined): string {
  if (!name) return crypto.randomUUID();
  return EXTENSIONS.has(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ? safeName(name) : NOT_SUPPORTED;
}

/** A refused name may also be stored as one that ends with ".tmp". */
export function isRefusedName(name: string): boolean {
  return name === NOT_SUPPORTED || name.endsWith('.tmp');
}

export function isPictureName(name: string): boolean {
  return PICTURES.has(name.slice(name.lastIndexOf('.') + 1).toLowerCase());
}
