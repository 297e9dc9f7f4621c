const DAY = 86_400_000;

/** What a page's cookies keep, and for how long; the visit's own id lives as long as the visit may pause. */
const LIFETIME = { id: 365 * DAY, idts: 365 * DAY, idvc: 365 * DAY, refts: 180 * DAY, viewts: 365 * DAY } as const;
type Kind = keyof typeof LIFETIME | 'idn';

const newId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('');

/** A visitor's cookies on this page's host, for one site id. */
export class VisitCookies {
  constructor(
    private readonly site: string,
    private readonly host: string,
  ) {}

  read(kind: Kind): string {
    const name = `${this.nameOf(kind)}=`;
    const cookie = document.cookie.split('; ').find((each) => each.startsWith(name));
    return cookie ? decodeURIComponent(cookie.slice(name.length)) : '';
  }

  write(kind: Kind, value: string | number, lifetime = LIFETIME[kind as keyof typeof LIFETIME]): void {
    const expires = new Date(Date.now() + lifetime).toUTCString();
    document.cookie = `${this.nameOf(kind)}=${encodeURIComponent(value)};expires=${expires};path=/`;
  }

  static removeAll(): void {
    for (const cookie of document.cookie.split('; ')) {
      const name = cookie.split('=')[0]!;
      if (/QX_(?:id|idts|idvc|idn|viewts|refts)_/.test(name)) document.cookie = `${name}=;expires=${new Date(0).toUTCString()};path=/`;
    }
  }

  private nameOf(kind: Kind): string {
    return `QX_${kind}_${this.site}_${this.host}`.replaceAll('.', '_');
  }
}

/** Who visits the page, since when and how often. */
export interface Visit {
  visitor: string;
  idts: number;
  /** Earlier visits. */
  idvc: number;
  refts: number;
  viewts: number;
}

/** Begins a visit. Without cookies nobody is known again. */
export function beginVisit(cookies: VisitCookies | undefined, hasReferrer: boolean): Visit {
  const now = Date.now();
  if (!cookies) return { visitor: 'unknown', idts: now, idvc: 0, refts: now, viewts: now };
  if (hasReferrer && !cookies.read('refts')) cookies.write('refts', now);
  const idvc = Number(cookies.read('idvc'));
  cookies.write('idvc', idvc + 1);
  const known = cookies.read('id');
  const visitor = known || newId();
  if (!known) {
    cookies.write('id', visitor);
    cookies.write('idts', now);
  }
  return {
    visitor,
    idts: known ? Number(cookies.read('idts')) : now,
    idvc,
    refts: Number(cookies.read('refts')),
    viewts: Number(cookies.read('viewts')) || now,
  };
}

/** The visit's id, which lasts until `pause` milliseconds after the last record. */
export function refreshVisitId(cookies: VisitCookies | undefined, pause: number): string {
  const id = cookies?.read('idn') || newId();
  cookies?.write('idn', id, pause);
  return id;
}
