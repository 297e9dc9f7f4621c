import { MAIN_WINDOW, WINDOW_KIND } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';

const VIEWER = [WINDOW_KIND.IMAGE_VIEWER];

/** The pictures that the image viewer shows. All addresses are the page server's, or empty. */
export interface ImageViewerData {
  /** The screen's, from which the window takes its size. */
  width: number;
  height: number;
  imgList: ImageEntry[];
  /** Which of them comes first. */
  imgMsgIndex: number;
}

interface ImageEntry {
  msgId: string;
  /** With all its detail. Without it the viewer asks, by the message's id. */
  imgUrl: string;
  /** The smaller copy, shown until the one with all its detail has come. */
  smallUrl: string;
}

/** Messages from a window to the controller. */
export const IMAGE_VIEWER_MAIN_EVENTS = {
  /** The window's page finds the first pictures as `handed.pictures`. */
  OPEN: channel<[pictures: ImageViewerData]>('image-viewer-open', MAIN_WINDOW),
  SHOW: channel('image-viewer-show', VIEWER),
  /** Copies the picture at an address to where the person wants it; the name is without an ending. */
  SAVE: channel<[address: string, name: string]>('image-viewer-save', VIEWER),
  /** From the main window, when the person signs out. The viewer's own close button only hides it. */
  CLOSE: channel('image-viewer-close', MAIN_WINDOW),
  /** Between the large size and the small one. */
  ENLARGE: channel('image-viewer-enlarge', VIEWER),
  RESTORE: channel('image-viewer-restore', VIEWER),
} as const;

/** Messages that the controller passes on as they are. */
export const IMAGE_VIEWER_RELAYS = {
  /** From the viewer to the main window: it asks for a picture with all its detail. */
  PICTURE_WANTED: channel<[msgId: string]>('image-viewer-picture-wanted', VIEWER),
  /** To the viewer: the picture that it has asked for; empty where it can't be had any more. */
  PICTURE: channel<[msgId: string, address: string]>('image-viewer-picture', MAIN_WINDOW),
  /** To the viewer: other pictures. */
  PICTURES: channel<[pictures: ImageViewerData]>('image-viewer-pictures', MAIN_WINDOW),
} as const;
