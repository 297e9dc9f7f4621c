import { STATUS_CODES } from 'node:http';
import { Readable } from 'node:stream';
import { arrayBuffer, text } from 'node:stream/consumers';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import type { Dispatcher } from 'undici';
import {
  HTTP_ERROR,
  HttpError,
  type HttpLine,
  type HttpOptions,
  type HttpProgress,
  type OutgoingRequest,
} from '../../common/http';
import { currentDispatcher } from './dispatchers';

const DECODERS: Record<string, () => NodeJS.ReadWriteStream> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

/** Progress is told at least every so many bytes: what lies in memory would come in one piece. */
const STEP = 131_072;

export const send: HttpLine['send'] = async (outgoing) => {
  const { timeout, signal } = outgoing;
  const timer = timeout ? AbortSignal.timeout(timeout) : undefined;
  try {
    const answer = await start(outgoing, AbortSignal.any([timer, signal].filter((each) => each !== undefined)));
    const { statusCode: status, statusText = STATUS_CODES[status] ?? '', headers } = answer;
    const cookies = headers['set-cookie'];
    const body = readable(answer, outgoing.onDownloadProgress);
    return {
      status,
      statusText,
      headers: cookies ? { ...headers, 'set-cookie': [cookies].flat() } : headers,
      data: outgoing.responseType === 'bytes' ? new Uint8Array(await arrayBuffer(body)) : await text(body),
    };
  } catch (error) {
    if (signal?.aborted) throw new HttpError('The request was cancelled', HTTP_ERROR.CANCELLED);
    if (timer?.aborted) throw new HttpError(`No answer within ${timeout} ms`, HTTP_ERROR.TIMEOUT);
    throw explained(error as NodeJS.ErrnoException);
  }
};

/** With `maxRedirections` 0 the caller sees where a server leads on to. */
export async function start(
  { url, method, ...outgoing }: OutgoingRequest,
  signal?: AbortSignal,
  redirects: { maxRedirections?: 0 } = {},
) {
  const dispatcher = await currentDispatcher();
  const { request } = await import('undici');
  const { body, headers } = sendable(outgoing);
  return request(url, {
    method: method as Dispatcher.HttpMethod,
    headers: { 'accept-encoding': Object.keys(DECODERS).join(', '), ...headers },
    body,
    dispatcher,
    signal,
    ...redirects,
  });
}

/** Files, and whatever's progress is watched, are read while they are sent. */
function sendable({ body, headers, onUploadProgress }: Pick<OutgoingRequest, 'body' | 'headers' | 'onUploadProgress'>) {
  if (body instanceof FormData) {
    const form = new Response(body);
    return {
      headers: { ...headers, 'content-type': form.headers.get('content-type') ?? '' },
      body: streamed(form.body as AsyncIterable<Uint8Array>, onUploadProgress),
    };
  }
  const isInMemory = typeof body === 'string' || body instanceof Uint8Array;
  if (!body || (isInMemory && !onUploadProgress)) return { headers, body };
  const file = isInMemory ? new Blob([body]) : body;
  return {
    headers: { ...headers, 'content-length': String(file.size) },
    body: streamed(file.stream() as AsyncIterable<Uint8Array>, onUploadProgress, file.size),
  };
}

export function readable({ headers, body }: Dispatcher.ResponseData, onProgress: HttpOptions['onDownloadProgress']): Readable {
  const length = Number(headers['content-length']);
  const received = onProgress ? streamed(body, onProgress, length || undefined) : body;
  const decoder = DECODERS[String(headers['content-encoding']).toLowerCase()];
  // Unlike `pipe`, this hands errors on.
  return decoder ? (received.compose(decoder()) as Readable) : received;
}

function streamed(source: AsyncIterable<Uint8Array>, onProgress?: (progress: HttpProgress) => void, total?: number) {
  return Readable.from(onProgress ? counted(source, onProgress, total) : source, { objectMode: false });
}

async function* counted(source: AsyncIterable<Uint8Array>, onProgress: (progress: HttpProgress) => void, total?: number) {
  let loaded = 0;
  for await (const part of source) {
    for (let at = 0; at < part.length; at += STEP) {
      const step = part.subarray(at, at + STEP);
      yield step;
      loaded += step.length;
      onProgress({ loaded, total });
    }
  }
}

export function explained(error: NodeJS.ErrnoException): HttpError {
  const { code = '', message } = error;
  if (message.includes('(407)')) {
    return new HttpError(`Proxy request failed: ${STATUS_CODES[407]}`, HTTP_ERROR.PROXY_AUTH);
  }
  return new HttpError(message, /^UND_ERR_.*TIMEOUT$/.test(code) ? HTTP_ERROR.TIMEOUT : code);
}
