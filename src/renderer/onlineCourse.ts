import { parseBigJson } from '@/common/bigJson';
import { MAIN_EVENTS } from '@/common/messages';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT } from '@/framework/common/account';
import { getDeviceId } from '@/framework/common/device';
import { fullAddress, HTTP_ERROR, HttpClient, HttpError } from '@/framework/common/http';
import type { HttpBody, HttpOptions, HttpRequest, HttpResponse } from '@/framework/common/http';
import { injector } from '@/framework/common/injector';
import { stateStore } from '@/framework/common/stores';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { refreshAT, signService } from './login/services';

/** Milliseconds. */
const TIMEOUT = 5000;
/** Files may come over a slow line. */
const TIMEOUT_WITH_FILES = 60_000;

/** `resultCode` of an answer to an access token that is too old. */
const TOKEN_EXPIRED = 875036935;

interface Parts {
  /** The anti-forgery token; without one its header is left out. */
  csrfToken(): string | undefined;
  /** Hears each answer before the caller has it. */
  heard?(address: string, answer: HttpResponse<unknown>): void;
}

/** The groups of the social-network service; it ends with a slash. */
export function snsGroupUrl(): string {
  const server = stateStore().getItem('my.rzp')?.onlineUrl?.SNS;
  return server ? `${server}/SNS/client/` : sysConfig.snsGroupUrl;
}

/**
 * Requests to the online-course service: paths below its address, or whole addresses of the servers beside it. An access
 * token that is too old is renewed, and the request sent once more. Whatever arrives after its person has signed out fails.
 */
export class OnlineCourseClient extends HttpClient {
  readonly #heard: Parts['heard'];

  constructor({ csrfToken, heard }: Parts) {
    super({ timeout: TIMEOUT }, { before: (request) => complete(request, csrfToken()), parse: parseBigJson });
    this.#heard = heard;
  }

  put<T>(url: string, body?: HttpBody, options?: HttpOptions): Promise<HttpResponse<T>> {
    return this.request<T>({ ...options, method: 'PUT', url, body });
  }

  delete<T>(url: string, body?: HttpBody, options?: HttpOptions): Promise<HttpResponse<T>> {
    return this.request<T>({ ...options, method: 'DELETE', url, body });
  }

  override async request<T>(given: HttpRequest): Promise<HttpResponse<T>> {
    const request = given.body instanceof FormData ? { timeout: TIMEOUT_WITH_FILES, ...given } : given;
    const { userId } = account().getAccountInfo().userInfo;
    for (let tries = 1; ; tries++) {
      const answer = await super.request<T>(request);
      const isExpired = resultCodeOf(answer.data) === TOKEN_EXPIRED;
      if (isExpired) await refreshAT('classroom');
      if (account().getAccountInfo().userInfo.userId !== userId) {
        throw new HttpError('The person has signed out meanwhile', HTTP_ERROR.CANCELLED);
      }
      if (isExpired && tries === 1) continue;
      this.#heard?.(given.url ?? '', answer);
      return answer;
    }
  }
}

const account = () => injector.get(ACCOUNT)!;

const resultCodeOf = (body: unknown) => (body as { result?: { resultCode?: unknown } } | undefined)?.result?.resultCode;

async function complete({ url = '', headers, ...request }: HttpRequest, csrfToken?: string): Promise<HttpRequest> {
  const server = stateStore().getItem('my.rzp')?.onlineUrl?.DES;
  if (!server) throw new Error('The online-course service has no address');
  const address = fullAddress(server, url);
  const [cookies, sign] = await Promise.all([runtime.ask(MAIN_EVENTS.COOKIE_QUERY, address), signService.getSign()]);
  const body = request.method === 'POST' ? await withDevice(request.body) : request.body;
  return {
    ...request,
    url: address,
    body,
    headers: {
      ...(!(body instanceof FormData) && { 'content-type': 'application/json' }),
      ...headers,
      cookie: `${cookies};accessToken=${account().getAT().accessToken}`,
      sign,
      referer: sysConfig.mainSite,
      ...(address !== url && csrfToken !== undefined && { 'x-qx-csrftoken': csrfToken }),
      ...(!address.startsWith(snsGroupUrl()) && { 'x-qx-language': i18n.locale }),
    },
  };
}

/** The caller's own fields win. */
async function withDevice(body: HttpBody | undefined): Promise<HttpBody> {
  const device = { deviceId: await getDeviceId(), deviceIdType: '9', deviceType: '2' };
  if (!(body instanceof FormData)) return { ...device, ...(body as object | undefined) };
  // The caller's form stays as it is: it may be sent again.
  const form = new FormData();
  for (const [name, value] of [...body, ...Object.entries(device)]) form.append(name, value);
  return form;
}
