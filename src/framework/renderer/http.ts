/*
 * Connects the page's HTTP client to the controller, which makes the requests. Text, headers,
 * progress and cancelling travel as messages; files and binary answers go through `fetch` under
 * `HTTP_FILES`. The id of a request ties these together: `running` keeps its callbacks and its
 * file under that id from before it is sent until it has ended.
 */
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { DEVICE, readDeviceWith } from '../common/device';
import { connectHttp, HTTP_ERROR, HttpError, type HttpLine, type OutgoingRequest } from '../common/http';
import { HTTP_CANCEL, HTTP_FILES, HTTP_PROGRESS, HTTP_SEND, HTTP_UPLOAD } from '../common/pageHttp';
import { fixRunFacts } from '../common/runFacts';
import { serviceKey } from '../common/service';
import { WINDOW_KIND } from '../common/windows';
import { client } from './client';

export { createHttpClient, getCommonParams } from '../common/clientApi';
export { HTTP_ERROR, httpClient, HttpError } from '../common/http';

const UPDATER = serviceKey<{ checkUpdatesBackground(module: string): void }>('app-updater');

/** Lets the page reach the servers, through the controller. */
export function startHttp(page: PageRuntime, proxyRefused: () => void): void {
  fixRunFacts(page.handed.environment as Record<string, string>);
  readDeviceWith(async () => (await client.getService(DEVICE).getDevice())[0]);
  connectHttp({
    send: throughController(page),
    proxyRefused,
    // Updates are the main window's business alone.
    updateWanted() {
      if (page.kind === WINDOW_KIND.MAIN) void client.getService(UPDATER).checkUpdatesBackground('base');
    },
  });
}

function throughController(page: PageRuntime): HttpLine['send'] {
  const running = new Map<number, OutgoingRequest & { file?: Blob }>();
  let lastId = 0;
  page.on(HTTP_PROGRESS, (id, way, progress) => {
    const { onUploadProgress, onDownloadProgress } = running.get(id) ?? {};
    // Progress that arrives after the request has ended finds no entry and is dropped.
    (way === 'up' ? onUploadProgress : onDownloadProgress)?.(progress);
  });
  page.on(HTTP_UPLOAD, (id, name) => {
    // A file that has gone or changed since the person chose it can't be read; the request must not wait for it.
    fetch(HTTP_FILES + name, { method: 'POST', body: running.get(id)?.file }).catch(() => page.send(HTTP_CANCEL, id));
  });

  return async (outgoing) => {
    const { signal, onUploadProgress, onDownloadProgress, body, ...request } = outgoing;
    const id = ++lastId;
    const cancel = () => page.send(HTTP_CANCEL, id);
    const { file, type } = await fileOf(body);
    // Has to come before the request is sent: the controller may ask for the file while the answer
    // is still awaited.
    running.set(id, { ...outgoing, file });
    try {
      // An aborted signal fires no further event, so one that was aborted earlier, or while the
      // form was read, is caught here.
      if (signal?.aborted) throw new HttpError('The request was cancelled', HTTP_ERROR.CANCELLED);
      signal?.addEventListener('abort', cancel);
      // Of a file only the size goes along, such as 5,000,000; the bytes follow when `HTTP_UPLOAD`
      // asks for them.
      const answer = await page.ask(HTTP_SEND, id, {
        ...request,
        headers: type ? { ...request.headers, 'content-type': type } : request.headers,
        body: file ? { size: file.size } : (body as string | undefined),
        watch: { up: Boolean(onUploadProgress), down: Boolean(onDownloadProgress) },
      });
      // The controller answers a failed request too; only here does it become an error for the
      // caller.
      if ('failed' in answer) throw new HttpError(answer.failed.message, answer.failed.code);
      const { data } = answer;
      return { ...answer, data: typeof data === 'string' ? data : await bytesOf(data.file) };
    } finally {
      // The caller may use the signal again, and a later abort must not cancel a request that has
      // ended.
      signal?.removeEventListener('abort', cancel);
      running.delete(id);
    }
  };
}

/** What doesn't travel as text. A form's type holds the boundary between its parts. */
async function fileOf(body: OutgoingRequest['body']): Promise<{ file?: Blob; type?: string | null }> {
  if (body === undefined || typeof body === 'string') return {};
  if (!(body instanceof FormData)) return { file: body instanceof Blob ? body : new Blob([body as Uint8Array<ArrayBuffer>]) };
  // Type and bytes must come from one `Response`, since each makes a boundary of its own.
  const form = new Response(body);
  return { type: form.headers.get('content-type'), file: await form.blob() };
}

async function bytesOf(file: string): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await (await fetch(HTTP_FILES + file)).arrayBuffer());
}
