import { channel } from '@/platform/runtime/common/channel';
import type { HttpProgress, HttpResponse, OutgoingRequest } from './http';
import { PERSON_WINDOWS } from './windows';

/** A page's request on its way to the controller, which sends it. The id is the page's own. */
export interface PageRequest extends Pick<OutgoingRequest, 'method' | 'url' | 'headers' | 'timeout' | 'responseType'> {
  /** A text, or the size of what the page sends when `HTTP_UPLOAD` asks for it. */
  body?: string | { size: number };
  /** Which way the progress is watched. */
  watch: { up: boolean; down: boolean };
}

/** Bytes wait in a file of the page server. */
export type PageAnswer = HttpResponse<string | { file: string }> | { failed: { message: string; code: string } };

export const HTTP_SEND = channel<[id: number, request: PageRequest], PageAnswer>('http-send', PERSON_WINDOWS);
export const HTTP_UPLOAD = channel<[id: number, file: string]>('http-upload');
export const HTTP_CANCEL = channel<[id: number]>('http-cancel', PERSON_WINDOWS);
export const HTTP_PROGRESS = channel<[id: number, way: 'up' | 'down', progress: HttpProgress]>('http-progress');

/** Where the page server takes and gives the files of requests. */
export const HTTP_FILES = '/http/';
