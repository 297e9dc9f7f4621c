import type { Protocol } from 'devtools-protocol';
import type { Session } from './devtools';

type Headers = Protocol.Fetch.HeaderEntry[];

/** Whether a page says itself that the application's pages may frame it. */
const ALLOWS_US = /frame-ancestors[^;]*localhost/i;

/** The headers without the refusal to be framed; nothing when there is none. */
function withoutRefusal(headers: Headers): Headers | undefined {
  const refuses = ({ name, value }: Headers[number]) =>
    /^x-frame-options$/i.test(name) || (/^content-security-policy$/i.test(name) && /frame-ancestors/i.test(value));
  if (!headers.some(refuses) || headers.some(({ value }) => ALLOWS_US.test(value))) return undefined;
  return headers
    .filter(({ name }) => !/^x-frame-options$/i.test(name))
    .map(({ name, value }) => (refuses({ name, value }) ? { name, value: value.replace(/frame-ancestors[^;]*;?/i, '') } : { name, value }));
}

/**
 * Shows pages in frames that would else show only in a window of their own: their refusal to be framed is taken away,
 * and the cookies that browsers keep from frames are stored, so that a sign-in lasts from one page to the next.
 */
export class FrameAccess {
  /** Cookies on their way into the jar: the next page may need them. */
  #storing: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly session: Session,
    private readonly isFrame: (frameId: string) => boolean,
  ) {
    session.on('Network.responseReceivedExtraInfo', ({ blockedCookies }) => {
      for (const { cookie, blockedReasons } of blockedCookies) {
        if (cookie && blockedReasons.every((reason) => reason.includes('SameSite'))) this.#store(cookie);
      }
    });
    session.on('Fetch.requestPaused', (paused) => void this.#pass(paused).catch(() => undefined));
  }

  open(): void {
    // The browser is told to copy nothing that is sent or received.
    this.session.post('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 0 });
    this.session.post('Fetch.enable', { patterns: [{ requestStage: 'Response', resourceType: 'Document' }] });
  }

  close(): void {
    this.session.post('Fetch.disable');
    this.session.post('Network.disable');
  }

  #store({ name, value, domain, path, httpOnly, expires }: Protocol.Network.Cookie): void {
    const stored = this.session.send('Network.setCookie', {
      url: `https://${domain.replace(/^\./, '')}${path}`,
      ...(domain.startsWith('.') && { domain }),
      ...(expires > 0 && { expires }),
      name,
      value,
      path,
      httpOnly,
      secure: true,
      sameSite: 'None',
    });
    this.#storing = Promise.allSettled([this.#storing, stored]);
  }

  async #pass({ requestId, frameId, responseStatusCode = 0, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent) {
    const isPage = responseStatusCode >= 200 && (responseStatusCode < 300 || responseStatusCode >= 400);
    const headers = isPage && this.isFrame(frameId) ? withoutRefusal(responseHeaders) : undefined;
    await this.#storing;
    if (!headers) return this.session.post('Fetch.continueResponse', { requestId });
    // Only a response that is given anew loses its refusal.
    const { body, base64Encoded } = await this.session.send('Fetch.getResponseBody', { requestId });
    this.session.post('Fetch.fulfillRequest', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: headers,
      body: base64Encoded ? body : Buffer.from(body).toString('base64'),
    });
  }
}
