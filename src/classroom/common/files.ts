import type { ServiceEvent } from '@/framework/common/events';
import { serviceKey } from '@/framework/common/service';

/** Keeps pictures of the classroom in the folder "ReceiveImage" of the user-data folder. */
export interface FileHandlerService {
  /** Fetches every address; `onDownloaded` tells the outcome. */
  downLoadFileList(addresses: string[], windowId: number): void;
  /** The result is true when every file has come. It concerns the window of the given id only. */
  readonly onDownloaded: ServiceEvent<[outcome: { downloadResult: boolean }, windowId: number]>;
}
export const FILE_HANDLER = serviceKey<FileHandlerService>('file-handler');
