import { MAIN_WINDOW, WINDOW_KIND } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';

const VIEWER = [WINDOW_KIND.IMAGE_VIEWER];

/** The pictures that the image viewer shows, and which of them first. */
export interface ImageViewerData {
  /** The screen's, from which the window takes its size. */
  width: number;
  height: number;
  imgMsgData: {
    /** A data address, or empty. */
    imgurl: string;
    imgMsgIndex: number;
    /** The full-size picture is still to come. */
    isLoading?: boolean;
  };
  imgList: ImageEntry[];
  /** Of a merged record. */
  msgId?: string;
  /** Added by the controller: the window has its large size. */
  isMaxImg?: true;
}

export interface ImageEntry {
  /** A data address, the path of a file, or empty. */
  imgUrl: string;
  imgIndex: number;
  seq?: string | number;
  /** What fetching the full-size picture takes; absent in merged records. */
  params?: Record<string, unknown>;
}

/** Messages from a window to the controller. */
export const IMAGE_VIEWER_MAIN_EVENTS = {
  /** The window's page finds the first pictures as `handed.pictures`. */
  OPEN: channel<[pictures: ImageViewerData]>('image-viewer-open', MAIN_WINDOW),
  SHOW: channel('image-viewer-show', VIEWER),
  /** From the main window, when the person signs out. The viewer's own close button only hides it. */
  CLOSE: channel('image-viewer-close', MAIN_WINDOW),
  /** Between the large size and the small one. */
  ENLARGE: channel('image-viewer-enlarge', VIEWER),
  RESTORE: channel('image-viewer-restore', VIEWER),
} as const;

/** Messages that the controller passes on as they are. */
export const IMAGE_VIEWER_RELAYS = {
  /** From the viewer to the main window, with the entry's `params`. */
  PICTURE_WANTED: channel<[params: Record<string, unknown>]>('image-viewer-picture-wanted', VIEWER),
  /** The answer: a data address. */
  PICTURE: channel<[dataAddress: string]>('image-viewer-picture', MAIN_WINDOW),
  /** To the viewer: other pictures, or the full-size one that was still to come. */
  PICTURES: channel<[pictures: ImageViewerData]>('image-viewer-pictures', MAIN_WINDOW),
} as const;
