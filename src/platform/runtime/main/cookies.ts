import type { Protocol } from 'devtools-protocol';
import type { Session } from './devtools';
import type { Server } from './server';
import type { Cookie, Cookies } from './types';

function applies(cookie: Protocol.Network.Cookie, { hostname, pathname, protocol }: URL): boolean {
  const isHost = cookie.domain.startsWith('.')
    ? `.${hostname}`.endsWith(cookie.domain)
    : hostname === cookie.domain;
  const folder = cookie.path.endsWith('/') ? cookie.path : `${cookie.path}/`;
  return isHost && `${pathname}/`.startsWith(folder) && (!cookie.secure || protocol === 'https:');
}

/** The browser's cookie jar. */
export class CookieJar implements Cookies {
  constructor(
    private readonly browser: Session,
    /** Its cookie is nobody else's business. */
    private readonly server: Server,
    /** The browser clears storage only through a page, whichever it is. */
    private readonly anyPage: () => Session | undefined,
  ) {}

  /** Lets the browser in: the server asks for this cookie. */
  async giveOwn(): Promise<void> {
    await this.browser.send('Storage.setCookies', {
      cookies: [{ ...this.server.cookie, url: this.server.origin, httpOnly: true, sameSite: 'Strict' }],
    });
  }

  async get(address: string): Promise<Cookie[]> {
    return (await this.#find(address)).map(({ name, value, domain, path, secure, httpOnly, expires }) => ({
      name,
      value,
      domain,
      path,
      secure,
      httpOnly,
      ...(expires > 0 ? { expires } : {}),
    }));
  }

  async set(address: string, cookie: Cookie): Promise<void> {
    if (cookie.name === this.server.cookie.name) throw new Error(`The cookie "${cookie.name}" can't be set.`);
    const { name, value, path, secure, httpOnly, expires } = cookie;
    // Without the dot the browser would keep it from the hosts below.
    const domain = cookie.domain?.replace(/^\.?/, '.');
    await this.browser.send('Storage.setCookies', {
      cookies: [{ url: address, name, value, domain, path, secure, httpOnly, expires }],
    });
  }

  async remove(address: string, name: string): Promise<void> {
    const found = (await this.#find(address)).filter((cookie) => cookie.name === name);
    if (found.length === 0) return;
    // An end in the past removes a cookie; it must be named with the domain and path that it was set with.
    await this.browser.send('Storage.setCookies', {
      cookies: found.map(({ domain, path, secure }) => ({
        url: address,
        name,
        value: '',
        path,
        secure,
        expires: 1,
        ...(domain.startsWith('.') ? { domain } : {}),
      })),
    });
  }

  async clearOrigin(address: string): Promise<void> {
    const { origin } = new URL(address);
    const page = this.anyPage();
    if (!page) throw new Error('Without a window no storage can be cleared.');
    await page.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
    if (origin === this.server.origin) await this.giveOwn();
  }

  async #find(address: string): Promise<Protocol.Network.Cookie[]> {
    const url = new URL(address);
    const { cookies } = await this.browser.send('Storage.getCookies');
    return cookies.filter((cookie) => cookie.name !== this.server.cookie.name && applies(cookie, url));
  }
}
