import { MAIN_EVENTS } from '@/common/messages';
import type { Cookie, Cookies, Runtime } from '@/platform/runtime/main';

/** Lets the HTTP clients of all windows share one cookie jar with the embedded pages. */
export function installCookieHandler(runtime: Runtime): void {
  const { cookies, messages } = runtime;
  messages.answer(MAIN_EVENTS.COOKIE_QUERY, (_sender, address) => getCookies(cookies, address));
  messages.on(MAIN_EVENTS.COOKIE_STORE, (_sender, address, text) => void setCookies(cookies, address, text));
}

/** The cookies that apply to an address, as "name=value" pairs joined by ";". */
export async function getCookies(cookies: Cookies, address: string): Promise<string> {
  const found = await cookies.get(address);
  return found.map(({ name, value }) => `${name}=${value}`).join(';');
}

/** Stores one Set-Cookie text as a session cookie; one whose age is 0 is removed. */
export async function setCookies(cookies: Cookies, address: string, text: string): Promise<void> {
  const cookie = parseSetCookie(text);
  if (!cookie) return;
  if (cookie.expired) await cookies.remove(address, cookie.name);
  else await cookies.set(address, cookie);
}

function parseSetCookie(text: string): (Cookie & { expired?: true }) | null {
  const [first, ...attributes] = text.split(';').map(splitPair);
  if (!first?.name) return null;
  const cookie: Cookie & { expired?: true } = { ...first };
  for (const { name, value } of attributes) {
    switch (name.toLowerCase()) {
      case 'domain':
        if (value) cookie.domain = value.startsWith('.') ? value : `.${value}`;
        break;
      case 'path':
        cookie.path = value;
        break;
      case 'secure':
        cookie.secure = true;
        break;
      case 'httponly':
        cookie.httpOnly = true;
        break;
      case 'max-age':
        if (value === '0') cookie.expired = true;
        break;
    }
  }
  return cookie;
}

/** Split at the first "=": a value keeps any further one. */
function splitPair(item: string): { name: string; value: string } {
  const at = item.indexOf('=');
  return at < 0 ? { name: item.trim(), value: '' } : { name: item.slice(0, at).trim(), value: item.slice(at + 1).trim() };
}
