import { MSG_CONTENT_TYPE } from '../../common/messageValues';
import { pictureAddress } from '../../common/pictures';
import type { ChatMessage } from '../store';

/** Pixels. A picture of any shape stays one that can be scrolled past. */
const [NARROWEST, WIDEST, HIGHEST] = [120, 360, 10_000];
/** Of a picture's own size. */
const SCALE = 0.18;

export interface Size {
  width: number;
  height: number;
}

/** What `msg_content` and `media_thumbnail` say in place of a picture's path. */
export const NO_PICTURE = {
  /** Not fetched, or not to its end: it can be tried again. */
  FAILED: 'failed',
  EXPIRED: 'expire',
} as const;

export const isPicture = ({ msg_content_type: type }: ChatMessage): boolean =>
  type === MSG_CONTENT_TYPE.IMAGE || type === MSG_CONTENT_TYPE.RECEIVED_IMAGE;

/** Whether `msg_content` or `media_thumbnail` of a picture is a path, and not a word in its place. */
export const isPath = (content: string | null | undefined): content is string => /[\\/]/.test(content ?? '');

/** Where a chat gets a picture from, the smaller copy first. */
export const addressesOf = ({ media_url, msg_content }: ChatMessage): string[] =>
  [media_url, msg_content].filter(isPath).map(pictureAddress);

/** How large a chat shows a picture, whose own size is written "width*height"; nothing for a size that says nothing. */
export function frameOf(size: string | null | undefined): Size | undefined {
  const [width = 0, height = 0] = /^\d+\*\d+$/.test(size ?? '') ? size!.split('*').map(Number) : [];
  if (!width || !height) return undefined;
  const shown = Math.min(WIDEST, Math.max(NARROWEST, SCALE * width));
  return { width: shown, height: Math.min(HIGHEST, (shown * height) / width) };
}
