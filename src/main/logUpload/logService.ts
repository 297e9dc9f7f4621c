/*
 * Talks to the log service. `getLogServerInfo` trades the key from the common configuration for an
 * access token, and that token signs both the request for an upload address and the closing
 * notice. These signed requests go through `ask`, which logs a failed request and answers with an
 * empty record, so failure shows as missing fields. The archive itself goes to the address the
 * service has named, with the headers it gave.
 */
import { createHmac } from 'node:crypto';
import { openAsBlob } from 'node:fs';
import { COMMON_CONFIG } from '@/common/preset';
import { getDeviceId } from '@/framework/common/device';
import { configStore, scopedLogger, stateStore } from '@/framework/main';
import { httpClient, HttpError } from '@/framework/main/http';
import { digestOf, type LogArchive } from './archive';

const logger = scopedLogger('upload-handler');

/** The client, as the log service knows it. */
const APP_ID = 1076;
const UPLOAD_PATIENCE = 60_000;

interface Answer {
  resCode?: number;
  reason?: string;
}

interface UploadInfo extends Answer {
  uploadInfoList?: { uploadUrl?: string; method?: string; headers?: Record<string, string> }[];
  fileUniqueFlag?: string;
  currentTime?: string | number;
}

/**
 * Null and undefined become empty values: `{ a: 1, b: undefined }` gives `a=1&b=`. Names are not
 * encoded, so they must be plain words.
 */
const formOf = (fields: object) =>
  Object.entries(fields)
    .map(([name, value]) => `${name}=${encodeURIComponent(value ?? '')}`)
    .join('&');

async function logServiceParams() {
  return {
    appID: APP_ID,
    countryCode: configStore().getItem('my.userCountryCode'),
    vexoVersion: 'windows',
    osVersion: 'windows',
    romVersion: 'windows',
    shaSN: await getDeviceId(),
    model: 'PC',
  };
}

/**
 * The signed text is `POST&path&appID=1076&body&appID=1076`. `path` comes without base address and
 * query, and `body` must be the very string that is sent, or the signature won't match.
 */
function signatureOf(path: string, body: string, key: string): string {
  const id = formOf({ appID: APP_ID });
  return createHmac('sha256', key).update(['POST', path, id, body, id].join('&')).digest('base64');
}

/** An empty record when the service can't be asked. */
async function ask<Reply extends Answer>(name: string, path: string, body: string, key: string): Promise<Partial<Reply>> {
  const base = stateStore().getItem('my.rzp')?.logUrl;
  logger.info('log baseURL:== ', base);
  try {
    const { data } = await httpClient.post<Reply>(`${base}${path}?appID=${APP_ID}`, body, {
      headers: {
        'content-type': 'application/x-www-form-urlencoded;charset=UTF-8',
        authorization: `HMAC-SHA256 appID=${APP_ID}, signature="${signatureOf(path, body, key)}"`,
      },
    });
    logger.info(`${name}: reason=${data?.reason},resCode=${data?.resCode}`);
    // `resCode` is logged but not judged: an answer that reports a refusal is passed on like any
    // other, and the caller finds the field it needs missing.
    return data ?? {};
  } catch (error) {
    const { code, status, response } = error as HttpError;
    logger.error(code, path, 'POST', status, response?.data);
    return {};
  }
}

/** The key of all further requests; nothing when the service gives none. */
export async function getLogServerInfo(): Promise<{ accessToken?: string }> {
  // This key signs the first request only; the later ones are signed with the token it brings.
  const key = stateStore().getItem(`my.commonConfig.${COMMON_CONFIG.logServiceInitKey}`);
  if (!key) throw new Error('logServiceInitKey did not inited');
  return ask<Answer & { accessToken?: string }>('getLogServerInfo', '/v2/getServerDomain', formOf(await logServiceParams()), String(key));
}

/**
 * The two ways to fail lead to different results in `uploadLogs`: a missing token throws and gives
 * code 3, while a failed request gives an empty record, no upload address and so code 2.
 */
export async function getUploadInfo({ filePath, fileName, fileSize }: LogArchive, accessToken?: string): Promise<UploadInfo> {
  if (!accessToken) throw new Error('getUploadInfo secret invalid');
  // The archive is announced as a single piece, hence one patch as large as the whole file.
  const fields = {
    ...(await logServiceParams()),
    fileName,
    fileSize,
    logType: 0,
    encryptKey: accessToken,
    patchSize: fileSize,
    patchNum: 1,
    patchVer: 0,
  };
  const hashes = [{ fileMd5: '', fileSha256: await digestOf(filePath), fileSize: String(fileSize) }];
  // The service wants this one as it is.
  const body = `${formOf(fields)}&fileHashList=${JSON.stringify(hashes)}`;
  return ask<UploadInfo>('getUploadInfo', '/v2/getUploadInfo', body, accessToken);
}

/** Answers with the address that has taken the archive, or nothing when it was not taken. */
export async function uploadFile({ filePath }: LogArchive, { uploadInfoList }: UploadInfo): Promise<string | undefined> {
  // Only the first entry is used. Without one the address is empty, which `uploadLogs` counts as
  // not taken.
  const { uploadUrl: url = '', method = 'POST', headers } = uploadInfoList?.[0] ?? {};
  try {
    // The blob reads from the file while it is being sent, so the archive must stay in place and
    // unchanged until the request is over.
    const body = await openAsBlob(filePath);
    // The fields are picked by name, so anything else in the service's entry can't change the
    // request.
    const { status, statusText } = await httpClient.request({
      url,
      method,
      headers,
      body,
      timeout: UPLOAD_PATIENCE,
      responseType: 'text',
    });
    logger.info('uploadFile result: ', status, ', ', statusText);
    logger.info('uploadFile OK');
    return url;
  } catch (error) {
    const { code, status, response } = error as HttpError;
    logger.error('uploadFile', code, status, response?.data);
    return undefined;
  }
}

/**
 * `uploadTime` is the time the service itself gave with the upload address, not this machine's
 * clock.
 */
export async function notifyUploadSuccess({ fileUniqueFlag, currentTime }: UploadInfo, accessToken: string): Promise<void> {
  const fields = { ...(await logServiceParams()), fileUniqueFlag, uploadTime: currentTime };
  await ask('notifyUploadSuccess', '/v2/notifyUploadSucc', formOf(fields), accessToken);
}
