import { createHash, randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { extname } from 'node:path';
import { parseBigJson } from '@/common/bigJson';
import { ACCOUNT } from '@/framework/common/account';
import type { HttpResponse } from '@/framework/common/http';
import { getDeviceId } from '@/framework/common/device';
import { runFacts } from '@/framework/common/runFacts';
import { injector, scopedLogger, stateStore } from '@/framework/main';
import { HTTP_ERROR, httpClient, HttpError, openDownload } from '@/framework/main/http';
import { send } from '@/framework/main/http/send';
import { FILE_VERSION } from '@/platform/im/common/fileFormat';
import { MODULE_VERSION } from '@/platform/im/common/types';
import { encrypted, newFileKey } from '@/platform/im/main/fileCipher';
import { IM_APP_ID, IM_VERSION } from '../../common/application';
import { MTS_CODE, type Download, type PassOn, type Upload, type UploadAnswer } from '../../common/transfers';
import { withoutExif } from './exif';

const log = scopedLogger('mtService', 'imsns');

const SIGNED_IN = 0;
/** Bytes that are read at a time. Each reading has its price, and files are small. */
const PART = 2 ** 20;
/** Bytes of a file that are held from its digest until they are sent. People send files below 10 MB. */
const HELD = 16 * 2 ** 20;
const VERSIONS = `appversion=${IM_VERSION}&version=2.0`;

/** Works on a transfer until the signal ends it; `tell` hears each step. */
interface Running {
  signal: AbortSignal;
  tell(loaded: number, total?: number): void;
}

/** The way to the media transfer server. Nothing here writes a file. */
export class MtsClient {
  /** By user: the last that the server gave. */
  readonly #cookies = new Map<string, string>();

  /** `isMediaServer`: whether an address that a message names is one of ours. */
  constructor(private readonly isMediaServer: (address: string) => boolean) {}

  async upload({ id, mcode, path, mimeType, chat, isEncrypted }: Upload, { signal, tell }: Running): Promise<UploadAnswer> {
    const key = isEncrypted ? { ...newFileKey(), cryptoVersion: FILE_VERSION } : { filekey: '', iv: '', cryptoVersion: '' };
    const read = () => {
      const file = createReadStream(path, { signal, highWaterMark: PART });
      const open = mimeType.includes('image/jpeg') ? withoutExif(file) : file;
      return isEncrypted ? encrypted(open, key) : open;
    };
    // The server wants the digest first. What is too large to be held meanwhile is read again.
    const [{ size, signature, held }, cookie] = await Promise.all([measure(read()), this.#login(signal)]);
    const fields = {
      signature,
      encryptFlag: String(isEncrypted),
      [chat.chatType === 'groupchat' ? 'groupID' : 'uID']: chat.id,
      mcode,
    };
    // The name stays in the message, which may be encrypted.
    const form = fileForm(fields, id + extname(path), { size, content: () => held ?? read() });
    log.info('start upload to MTS ,traceid:', id);
    const answer = await send({
      method: 'POST',
      url: `${baseAddress()}/v2/upload?userid=${userId()}`,
      headers: { ...headersOf(id), 'user-agent': runFacts.userAgent, cookie, 'content-type': form.type },
      body: form,
      responseType: 'text',
      signal,
      onUploadProgress: ({ loaded, total }) => tell(loaded, total),
    });
    return { ...key, ...readAnswer(id, answer) };
  }

  async passOn({ id, mcode, url, fromGroupId, chat }: PassOn, signal: AbortSignal) {
    const to = fromGroupId ? { toGroupID: chat.id, fromGroupID: fromGroupId } : { [chat.chatType === 'chat' ? 'toUID' : 'toGroupID']: chat.id };
    const address = `${baseAddress()}/transfer?userid=${userId()}&${VERSIONS}`;
    log.info('start transfer from MTS ,traceid:', id);
    const options = { headers: headersOf(id), responseType: 'text', signal } as const;
    return readAnswer(id, await httpClient.post<string>(address, { url, ...to, mcode }, options));
  }

  /** Opens a stored file. With another code than 0 there is no content. */
  async download(
    { id, mcode, address, groupId, senderId, op, key }: Download,
    { signal, tell }: Running,
  ): Promise<{ res: number; content: AsyncIterable<Uint8Array> }> {
    const url = new URL(address);
    if (!this.isMediaServer(url.href)) throw new Error('The address of the file leads elsewhere');
    const cookie = await this.#login(signal);
    const isPicture = op !== undefined;
    const encryptFlag = String(key !== undefined);
    const query = { userid: userId(), groupId, uid: senderId, ...(isPicture && { op }), ...((isPicture || key) && { encryptFlag }), mcode };
    for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
    log.info('start download from MTS ,traceid:', id);
    let res = 0;
    let total: number | undefined;
    const parts = await openDownload(url.href, {
      signal,
      isAllowed: this.isMediaServer,
      headers: { ...headersOf(id), cookie, 'content-type': 'application/json' },
      answered(headers) {
        res = Number(headers['x-him-errno'] ?? 0);
        total = Number(headers['content-length']) || undefined;
      },
    });
    log.info('errCode:', res, ',traceid:', id);
    return { res, content: told(parts, (loaded) => tell(loaded, total)) };
  }

  async queryFileStatus({ id, mcode, mid }: { id: string; mcode: string; mid: string }, signal: AbortSignal): Promise<number> {
    const params = { userid: userId(), mid, mcode };
    const options = { params, headers: headersOf(id), signal };
    const { data } = await httpClient.get<unknown>(`${baseAddress()}/queryFileStatus`, options);
    return codeOf(data);
  }

  /** The user's cookie; that of before when the server gives no new one. */
  async #login(signal: AbortSignal): Promise<string> {
    const user = userId();
    const body = {
      appid: IM_APP_ID,
      device_id: await getDeviceId(),
      device_type: '0',
      access_token: injector.get(ACCOUNT)?.getAT().accessToken ?? '',
      channel: '21000000',
    };
    const address = `${baseAddress()}/login?userid=${user}&${VERSIONS}`;
    const { data, headers } = await httpClient.post<{ errcode?: unknown }>(address, body, { signal });
    log.info('mtsLogin,code:', data.errcode);
    const cookie = [headers['set-cookie']].flat()[0];
    if (Number(data.errcode) === SIGNED_IN && cookie) this.#cookies.set(user, cookie.split(';', 1)[0]!);
    return this.#cookies.get(user) ?? '';
  }
}

const headersOf = (id: string) => ({
  'x-traceid': id,
  'x-appid': IM_APP_ID,
  'x-appversion': '1.0.2',
  'x-sdkversion': MODULE_VERSION,
});

const baseAddress = () => stateStore().getItem('my.rzp')?.imUrl?.mtsServerUrl ?? '';
const userId = () => String(injector.get(ACCOUNT)?.getAccountInfo().userInfo?.userId ?? '');

/** Only what the server says that it has taken is there, and has an address. */
function readAnswer(id: string, { status, data }: Pick<HttpResponse<unknown>, 'status' | 'data'>) {
  if (status < 200 || status > 299) throw new HttpError(`The server answered with ${status}`, HTTP_ERROR.STATUS);
  const answer = parsed(data);
  const res = codeOf(answer);
  const { url = '', mid = '', forwardUrl = '' } = answer;
  log.info('errcode:', res, ',traceid:', id);
  if (res === MTS_CODE.OK && !url) throw new HttpError('The server names no file', HTTP_ERROR.ANSWER);
  return { res, url: String(url), mid: String(mid), forwardUrl: String(forwardUrl) };
}

function parsed(text: unknown): Partial<Record<'res' | 'url' | 'mid' | 'forwardUrl', unknown>> {
  try {
    return Object(parseBigJson(String(text))) as object;
  } catch {
    // The fault would repeat what the page of a hotel or gateway says.
    return {};
  }
}

/** Whoever answers without one isn't the media transfer server. */
function codeOf(answer: unknown): number {
  const { res } = Object(answer) as { res?: unknown };
  const code = Number.parseInt(String(res), 10);
  if (Number.isNaN(code)) throw new HttpError('The answer says nothing of the file', HTTP_ERROR.ANSWER);
  return code;
}

async function measure(content: AsyncIterable<Uint8Array>): Promise<{ size: number; signature: string; held?: Uint8Array[] }> {
  const digest = createHash('sha256');
  let size = 0;
  let held: Uint8Array[] | undefined = [];
  for await (const part of content) {
    digest.update(part);
    size += part.length;
    if (size > HELD) held = undefined;
    held?.push(part);
  }
  return { size, signature: digest.digest('hex'), held };
}

/** A form whose last field is a file that is read while it is sent. */
function fileForm(fields: Record<string, string>, name: string, file: { size: number; content(): AsyncIterable<Uint8Array> | Iterable<Uint8Array> }) {
  const boundary = randomUUID();
  const part = (header: string, text = '') => `--${boundary}\r\ncontent-disposition: form-data; ${header}\r\n\r\n${text}`;
  const texts = Object.entries(fields).map(([field, value]) => part(`name="${field}"`, `${value}\r\n`));
  const head = Buffer.from(texts.join('') + part(`name="file"; filename="${name}"\r\ncontent-type: application/octet-stream`));
  const tail = Buffer.from(`\r\n--${boundary}--\r\n`);
  return {
    type: `multipart/form-data; boundary=${boundary}`,
    size: head.length + file.size + tail.length,
    async *stream() {
      yield head;
      yield* file.content();
      yield tail;
    },
  };
}

async function* told(content: AsyncIterable<Uint8Array>, tell: (loaded: number) => void) {
  let loaded = 0;
  for await (const part of content) {
    loaded += part.length;
    tell(loaded);
    yield part;
  }
}
