import type { PageRuntime } from '@/platform/runtime/renderer/types';
import type { ConferenceInfo } from '../../common/meetings';
import { openCamera } from '../camera';
import { openComputerSound } from '../computerSound';
import { openDevices } from '../devices';
import { openMesh } from '../mesh';
import { openMeter } from '../meter';
import { openMicrophone } from '../microphone';
import { openScreen } from '../screen';
import type { LogConfig, MediaLogger } from '../types';
import { openViews } from '../views';
import { openVoice } from '../voice';
import { createConference } from './conference';
import { Constants, type ConfInfoKey } from './constants';
import type { HttpPoster } from './requests';
import type { Conference as ConferenceObject } from './types';

export type * from '../../common/meetings';
export type * from './sharing';
export type { AnnotatePermission } from '../../common/drawing';
export type { AnnotationDoc } from './annotation';
export type * from './types';
export { CONF_CREATE_TYPE, JOIN_TYPE } from '../../common/meetings';
export { Constants } from './constants';
export { EFFECT } from '../effects/calls';
export { CONNECTION_STATE, DEVICE_FAILED, END_REASON, NOT_REACHED, PERSON_REFUSED } from './types';

interface ModuleAccess {
  line: PageRuntime;
  /** The meeting server's address: `http` or `https`, without a slash at its end. */
  server: string;
  /** Usage events. */
  report(eventId: string, label: string, body: Record<string, unknown>): void;
  openLog(config: LogConfig): MediaLogger;
}

/** The meetings of this window; there once `connectConference` was called. */
export let Conference: ConferenceObject;
let access: ModuleAccess;
let memory: ReturnType<typeof createConference>['memory'];
let http: HttpPoster | undefined;
let logger: MediaLogger = console;

const log: MediaLogger = {
  info: (...values) => logger.info(...values),
  error: (...values) => logger.error(...values),
};

function client(): HttpPoster {
  if (!http) throw new Error('`setAxios` comes before any request');
  return http;
}

/** Comes before everything else, once in a window. */
export function connectConference(given: ModuleAccess): void {
  access = given;
  const { line, server, report } = access;
  const created = createConference({
    line,
    windowId: line.windowId,
    server,
    report,
    log,
    http: {
      post: async (...request) => client().post(...request),
      get: async (...request) => client().get(...request),
    },
    openViews,
    openCamera: () => openCamera(log),
    openScreen: () => openScreen(line, log),
    openComputerSound: () => openComputerSound(line, log),
    openVoice,
    openDevices: () => openDevices(log),
    openMicrophone: () => openMicrophone(log),
    openMeter,
    openMesh: (options) => openMesh({ ...options, log }),
  });
  Conference = created.conference;
  memory = created.memory;
}

export function setLogConfig(config: LogConfig): void {
  logger = access.openLog(config);
}

/** The HTTP client for requests to the meeting server. */
export function setAxios(client: HttpPoster): void {
  http = client;
}

/** The meeting as the server described it when it was joined or created; none before. */
export function getConfInfo(key: ConfInfoKey): ConferenceInfo | undefined {
  return structuredClone(memory[key]);
}

const usage = {
  /** Records one step of what people do with a meeting. `code`: how it has ended. */
  reportConferenceLog(stage: string, code: number | string, key: ConfInfoKey): void {
    const info = getConfInfo(key);
    const { MEDIA_TYPE_VIDEO, MEDIA_TYPE_VIDEO_STR, MEDIA_TYPE_AUDIO_STR, EVENT_ID } = Constants;
    const isVideo = info?.conferenceSettings.mediaType === MEDIA_TYPE_VIDEO;
    access.report(EVENT_ID.CONFERENCE_LOG, stage, {
      stage,
      errorCode: code,
      mediaType: isVideo ? MEDIA_TYPE_VIDEO_STR : MEDIA_TYPE_AUDIO_STR,
      confId: info?.conferenceId,
    });
  },
};

export const JsSdkBiReport = { getInstance: () => usage };
