import type { ServiceEvent } from '@/framework/common/events';
import { serviceKey } from '@/framework/common/service';
import { WINDOW_KIND } from '@/framework/common/windows';

/** Keeps pictures of the classroom in the folder "ReceiveImage" of the user-data folder. */
export interface FileHandlerService {
  /** Fetches every address; `onDownloaded` tells the outcome. */
  downLoadFileList(addresses: string[], windowId: number): void;
  /** The result is true when every file has come. It concerns the window of the given id only. */
  readonly onDownloaded: ServiceEvent<[outcome: { downloadResult: boolean }, windowId: number]>;
}
export const FILE_HANDLER = serviceKey<FileHandlerService>('file-handler', {
  downLoadFileList: [WINDOW_KIND.CLASSROOM],
  onDownloaded: [WINDOW_KIND.CLASSROOM],
});

/** Where pages get these pictures from, by their names, below the application's own host. */
export const BACKGROUNDS_PATH = '/-/classroom/backgrounds/';
