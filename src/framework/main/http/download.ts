import { HTTP_ERROR, HttpError } from '../../common/http';
import { runFacts } from '../../common/runFacts';
import { explained, readable, start } from './send';

const MAX_REDIRECTS = 5;
const PARTIAL = 206;

export interface DownloadOptions {
  signal?: AbortSignal;
  /** Asked for the address and for each one that a server leads on to. */
  isAllowed?: (address: string) => boolean;
  /** Sent to each of them. */
  headers?: Record<string, string>;
  /** Hears what the answer that brings the file says of it. */
  answered?: (headers: Readonly<Record<string, string | string[] | undefined>>) => void;
  /** Bytes; a larger file breaks off with an error. */
  maxSize?: number;
  /** Goes on after so many bytes, which are there already. */
  from?: number;
}

/**
 * Opens a file on a server and gives its bytes as they come; cookies and tokens are the caller's affair. Fails with an `HttpError`; only
 * a status from 200 to 299 is the file.
 */
export async function openDownload(
  address: string,
  { signal, isAllowed = () => true, headers: given, answered, maxSize = Infinity, from = 0 }: DownloadOptions = {},
): Promise<AsyncIterable<Uint8Array>> {
  let url = address;
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    if (!isAllowed(url)) throw new HttpError('Nothing is fetched from this address', HTTP_ERROR.UNSENT);
    const range: Record<string, string> = from > 0 ? { range: `bytes=${from}-`, 'accept-encoding': 'identity' } : {};
    const request = { url, method: 'GET', headers: { 'user-agent': runFacts.userAgent, ...given, ...range }, responseType: 'bytes' } as const;
    const answer = await start(request, signal, { maxRedirections: 0 }).catch((error) => {
      throw explained(error);
    });
    const { statusCode, headers } = answer;
    if (statusCode >= 200 && statusCode < 300) {
      answered?.(headers);
      const parts = limited(readable(answer, undefined), statusCode === PARTIAL ? maxSize - from : maxSize);
      return statusCode === PARTIAL ? parts : after(from, parts);
    }
    await answer.body.dump();
    const location = [headers.location].flat()[0];
    if (statusCode < 300 || statusCode > 399 || !location) {
      throw new HttpError(`The server answered with ${statusCode}`, HTTP_ERROR.STATUS);
    }
    url = new URL(location, url).href;
  }
  throw new HttpError('The server leads on and on', HTTP_ERROR.STATUS);
}

/** Leaves out the beginning that a server has sent again. */
async function* after(from: number, source: AsyncIterable<Uint8Array>) {
  let rest = from;
  for await (const part of source) {
    if (rest < part.length) yield part.subarray(rest);
    rest = Math.max(0, rest - part.length);
  }
}

async function* limited(source: AsyncIterable<Uint8Array>, maxSize: number) {
  let size = 0;
  for await (const part of source) {
    size += part.length;
    if (size > maxSize) throw new HttpError(`The file is larger than ${maxSize} bytes`, HTTP_ERROR.TOO_LARGE);
    yield part;
  }
}
