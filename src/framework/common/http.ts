import { scopedLogger } from './logger';
import { runFacts } from './runFacts';

const log = scopedLogger('http');

/**
 * Text, bytes, a file (`Blob`), a form (`URLSearchParams`, or `FormData` where it holds files), anything else as JSON.
 * The content of a file is sent only for a `Blob`: a text that happens to be a file's path stays a text. The
 * controller makes one of a path with `openAsBlob` of `node:fs`, which reads the file while it is sent.
 */
export type HttpBody = string | Uint8Array<ArrayBuffer> | Blob | URLSearchParams | FormData | object;

export interface HttpProgress {
  /** Bytes. */
  loaded: number;
  /** Unknown for forms with files, and where the server doesn't say. */
  total?: number;
}

export interface HttpOptions {
  /** Put before an address that isn't absolute. */
  baseURL?: string;
  headers?: Record<string, string>;
  /** Added to the address as its query. */
  params?: Record<string, string | number | boolean>;
  /** Milliseconds until the whole answer must be there; no limit without it. */
  timeout?: number;
  /** Cancels the request. */
  signal?: AbortSignal;
  /** What `data` of the answer is; JSON unless said. */
  responseType?: 'json' | 'text' | 'bytes';
  onUploadProgress?: (progress: HttpProgress) => void;
  onDownloadProgress?: (progress: HttpProgress) => void;
}

export interface HttpRequest extends HttpOptions {
  url?: string;
  method?: string;
  body?: HttpBody;
}

export interface HttpResponse<T> {
  status: number;
  statusText: string;
  /** By names in small letters; "set-cookie" is always a list. */
  headers: Readonly<Record<string, string | string[] | undefined>>;
  /** Nothing when the answer was empty. */
  data: T;
}

/** What went wrong, as `code` of an `HttpError`. A connection that failed has the system's code, such as "ECONNREFUSED". */
export const HTTP_ERROR = {
  /** The server answered with a status outside 200 to 299. */
  STATUS: 'EBADSTATUS',
  /** The answer is not the JSON that was expected. */
  ANSWER: 'EBADANSWER',
  TIMEOUT: 'ETIMEDOUT',
  CANCELLED: 'ECANCELED',
  /** A download is larger than it may be. */
  TOO_LARGE: 'ETOOLARGE',
  /** The request could not be put together and was not sent. */
  UNSENT: 'EUNSENT',
  /** The proxy refused the user name and password, or asked for some. */
  PROXY_AUTH: 'EPROXYAUTHFAILED',
} as const;

export class HttpError extends Error {
  override readonly name = 'HttpError';

  readonly #response?: HttpResponse<unknown>;

  constructor(
    message: string,
    readonly code: string,
    response?: HttpResponse<unknown>,
  ) {
    super(message);
    this.#response = response;
  }

  /** The server's answer, if there was one. Consoles don't print it with the error: it may hold tokens. */
  get response(): HttpResponse<unknown> | undefined {
    return this.#response;
  }

  /** 0 without an answer. */
  get status(): number {
    return this.response?.status ?? 0;
  }
}

/** A `Blob`, or what can be read like one. */
export interface FileContent {
  readonly size: number;
  stream(): ReadableStream<Uint8Array> | AsyncIterable<Uint8Array>;
}

/** A request as it goes out: complete, with headers in small letters. */
export interface OutgoingRequest extends Pick<
  HttpOptions,
  'timeout' | 'signal' | 'onUploadProgress' | 'onDownloadProgress'
> {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string | Uint8Array<ArrayBuffer> | FormData | FileContent;
  responseType: 'text' | 'bytes';
}

/** How this process sends its requests. */
export interface HttpLine {
  /** Fails with an `HttpError`; any status counts as an answer. */
  send(request: OutgoingRequest): Promise<HttpResponse<string | Uint8Array<ArrayBuffer>>>;
  /** A server asks for a newer client. */
  updateWanted?(): void;
  proxyRefused?(): void;
}

let line: HttpLine | undefined;

export function connectHttp(processLine: HttpLine): void {
  line = processLine;
}

/** Tells this process that a server asks for a newer client. */
export function updateWanted(): void {
  line?.updateWanted?.();
}

/** What the maker of a client adds to each of its requests. */
export interface ClientSteps {
  /** May change the request; a failure keeps it from being sent. */
  before?(request: HttpRequest): Promise<HttpRequest>;
  after?(response: HttpResponse<unknown>): void;
  /** Reads JSON in place of the usual way. */
  parse?(json: string): unknown;
}

/** Sends requests through the person's proxy. Failures of every kind are logged and arrive as an `HttpError`. */
export class HttpClient {
  /** May be changed; holds for the requests that start afterwards. */
  readonly defaults: HttpOptions;

  constructor(
    defaults: HttpOptions = {},
    private readonly steps: ClientSteps = {},
  ) {
    this.defaults = { ...defaults };
  }

  get<T>(url: string, options?: HttpOptions): Promise<HttpResponse<T>> {
    return this.request<T>({ ...options, method: 'GET', url });
  }

  post<T>(url: string, body?: HttpBody, options?: HttpOptions): Promise<HttpResponse<T>> {
    return this.request<T>({ ...options, method: 'POST', url, body });
  }

  /** A client with settings and steps of its own. */
  create(options?: HttpOptions, steps?: ClientSteps): HttpClient {
    return new HttpClient(options, steps);
  }

  async request<T>(given: HttpRequest): Promise<HttpResponse<T>> {
    try {
      const request = await this.prepare(given);
      if (!line) throw new Error('A request was made before the process could send any');
      const answer = await line.send(outgoing(request));
      const response = { ...answer, data: read(answer, request.responseType, this.steps.parse) as T };
      this.steps.after?.(response);
      return response;
    } catch (error) {
      throw logged(error);
    }
  }

  private async prepare(given: HttpRequest): Promise<HttpRequest> {
    const headers = { ...inSmallLetters(this.defaults.headers), ...inSmallLetters(given.headers) };
    const request = { ...this.defaults, ...given, headers: { ...headers, 'user-agent': runFacts.userAgent } };
    try {
      return (await this.steps.before?.(request)) ?? request;
    } catch (error) {
      log.error('instance.interceptors.request error');
      throw error;
    }
  }
}

/** The client of this process. */
export const httpClient = new HttpClient();

function inSmallLetters(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
}

function outgoing({ url = '', baseURL = '', params, method = 'GET', headers, body, responseType, ...rest }: HttpRequest) {
  const request: OutgoingRequest = {
    ...rest,
    method: method.toUpperCase(),
    url: withQuery(fullAddress(baseURL, url), params),
    headers: { ...headers },
    responseType: responseType === 'bytes' ? 'bytes' : 'text',
  };
  const [content, type] = contentOf(body);
  request.body = content;
  if (type) request.headers['content-type'] ??= type;
  return request;
}

export function fullAddress(baseURL: string, url: string): string {
  if (!baseURL || /^https?:/i.test(url)) return url;
  return url ? `${baseURL.replace(/\/+$/, '')}/${url.replace(/^\/+/, '')}` : baseURL;
}

function withQuery(address: string, params: HttpOptions['params'] = {}): string {
  const query = formText(params);
  return query ? `${address}${address.includes('?') ? '&' : '?'}${query}` : address;
}

/** The form encoding of a record. What is neither text, number nor boolean becomes JSON; what is undefined is left out. */
export function formText(fields: Record<string, unknown>): string {
  const form = new URLSearchParams();
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined) form.append(name, typeof value === 'object' ? JSON.stringify(value) : String(value));
  }
  return form.toString();
}

function contentOf(body: HttpBody | undefined): [content: OutgoingRequest['body'], type?: string] {
  if (body === undefined || body instanceof Uint8Array || body instanceof Blob || body instanceof FormData) return [body];
  if (typeof body === 'string') return [body, 'text/plain;charset=utf-8'];
  if (body instanceof URLSearchParams) return [body.toString(), 'application/x-www-form-urlencoded'];
  return [JSON.stringify(body), 'application/json'];
}

function read(
  response: HttpResponse<string | Uint8Array>,
  type: HttpOptions['responseType'] = 'json',
  parse: (json: string) => unknown = JSON.parse,
): unknown {
  const { status, data } = response;
  if (status < 200 || status > 299) throw new HttpError(`The server answered with ${status}`, HTTP_ERROR.STATUS, response);
  if (type !== 'json') return data;
  if (!data) return undefined;
  try {
    return parse(data as string);
  } catch {
    throw new HttpError('The answer is no JSON', HTTP_ERROR.ANSWER, response);
  }
}

function logged(cause: unknown): HttpError {
  const error = cause instanceof HttpError ? cause : new HttpError((cause as Error).message, HTTP_ERROR.UNSENT);
  const { code, message, response } = error;
  log.error(`interceptors error: code:${code},message:${message}`);
  log.error(`interceptors response error: status:${response?.status ?? ''},statusText:${response?.statusText ?? ''}`);
  if (code === HTTP_ERROR.PROXY_AUTH) line?.proxyRefused?.();
  return error;
}
