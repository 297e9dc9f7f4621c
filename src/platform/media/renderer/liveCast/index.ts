import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { openBroadcast } from '../broadcast';
import { openCamera } from '../camera';
import { openComputerSound } from '../computerSound';
import { openDevices } from '../devices';
import { openMesh } from '../mesh';
import { openMicrophone } from '../microphone';
import { openMixer } from '../mixer';
import { openScreen } from '../screen';
import type { LogConfig, MediaLogger } from '../types';
import { openViews } from '../views';
import { openVoice } from '../voice';
import { LiveCastObject } from './liveCast';
import type { LiveCastInitInfo } from './types';

export type * from '../../common/lives';
export type * from '../../common/stage';
export type { BeautyOptions } from '../effects/calls';
export type * from './sharing';
export type * from './types';
export { END_REASON, LIVE_CODE, LIVE_ROLE, LIVE_STATE, LIVE_STREAM } from '../../common/lives';
export { LIVE_PERSON_REFUSED, PREVIEW, WHOLE } from './types';

interface ModuleAccess {
  line: PageRuntime;
  /** The live server's address: `http` or `https`, without a slash at its end. */
  server: string;
  openLog(config: LogConfig): MediaLogger;
  /** The live server takes the access token no more. The next one comes by `updateLiveCastSrvToken`. */
  tokenExpired?(): void;
}

let access: ModuleAccess | undefined;
let logger: MediaLogger | undefined;

/** Comes before any lesson, once in a window. */
export function connectLiveCast(given: ModuleAccess): void {
  access = given;
}

/** Where the module's own log goes from now on; `logger` of the `LiveCastInitInfo` without it. */
export function setLogConfig(config: LogConfig): void {
  logger = access?.openLog(config);
}

/** With a `logger` alone it can show the camera, but join nothing. */
export class LiveCast extends LiveCastObject {
  constructor(info: Pick<LiveCastInitInfo, 'logger'> | LiveCastInitInfo) {
    const log = logger ?? info.logger;
    super(info, {
      ...access,
      openBroadcast,
      openCamera: () => openCamera(log),
      openDevices: () => openDevices(log),
      openMicrophone: () => openMicrophone(log),
      openMesh: (options) => openMesh({ ...options, log }),
      openMixer,
      openScreen: () => openScreen(access!.line, log),
      openComputerSound: () => openComputerSound(access!.line, log),
      openVoice,
      windowId: access?.line.windowId,
      openViews,
      log,
    });
  }
}
