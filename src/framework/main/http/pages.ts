import type { IncomingMessage } from 'node:http';
import type { Messages, Page, PageServer } from '@/platform/runtime/main/types';
import { HTTP_ERROR, HttpError, type HttpProgress, type OutgoingRequest } from '../../common/http';
import { scopedLogger } from '../../common/logger';
import {
  HTTP_CANCEL,
  HTTP_PROGRESS,
  HTTP_SEND,
  HTTP_UPLOAD,
  type PageAnswer,
  type PageRequest,
} from '../../common/pageHttp';
import { PageFiles } from './pageFiles';
import { send } from './send';

const log = scopedLogger('http');

/** Keeps one Set-Cookie text of an address. */
export type StoreCookie = (address: string, setCookie: string) => Promise<void>;

/** Sends the pages' requests and keeps the cookies that come back. A page's requests end with its window. */
export function servePages(messages: Messages, server: PageServer, storeCookie: StoreCookie): void {
  const running = new Map<string, AbortController>();
  const files = new PageFiles(server);

  messages.answer(HTTP_SEND, async (page, id, request) => {
    const key = `${page.id}:${id}`;
    const cancel = new AbortController();
    const forgetWindow = page.window.once('closed', () => cancel.abort());
    running.set(key, cancel);
    try {
      const answer = await send(await completed(page, id, request, files, cancel.signal));
      await storeCookies(request.url, answer.headers['set-cookie'], storeCookie);
      const { data } = answer;
      return {
        ...answer,
        data: typeof data === 'string' ? data : { file: files.open((_request, response) => void response.end(data)) },
      } satisfies PageAnswer;
    } catch (error) {
      const { message, code } = error as HttpError;
      return { failed: { message, code } };
    } finally {
      running.delete(key);
      forgetWindow();
      cancel.abort();
    }
  });
  messages.on(HTTP_CANCEL, (page, id) => running.get(`${page.id}:${id}`)?.abort());
}

async function completed(
  page: Page,
  id: number,
  { body, watch, ...request }: PageRequest,
  files: PageFiles,
  signal: AbortSignal,
): Promise<OutgoingRequest> {
  const tell = (way: 'up' | 'down') => (progress: HttpProgress) => page.send(HTTP_PROGRESS, id, way, progress);
  let content: OutgoingRequest['body'];
  if (typeof body === 'object') {
    const upload = await uploadOf(page, id, files, signal);
    content = { size: body.size, stream: () => upload };
  } else {
    content = body;
  }
  return {
    ...request,
    body: content,
    signal,
    onUploadProgress: watch.up ? tell('up') : undefined,
    onDownloadProgress: watch.down ? tell('down') : undefined,
  };
}

/**
 * The page's own request that brings the body; it is read only as fast as the server takes it. What is left of it at the
 * end is broken off: it would keep one of the few connections that the page has.
 */
function uploadOf(page: Page, id: number, files: PageFiles, signal: AbortSignal): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(new HttpError('The request was cancelled', HTTP_ERROR.CANCELLED)));
    const file = files.open((upload, response) => {
      if (signal.aborted) return void upload.destroy();
      signal.addEventListener('abort', () => upload.destroy());
      upload.once('end', () => response.writeHead(204).end());
      resolve(upload);
    });
    page.send(HTTP_UPLOAD, id, file);
  });
}

async function storeCookies(address: string, cookies: string | string[] = [], store: StoreCookie): Promise<void> {
  for (const cookie of [cookies].flat()) {
    await store(address, cookie).catch((error: unknown) => log.warn('A cookie could not be kept:', error));
  }
}
