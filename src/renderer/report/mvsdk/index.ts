import { pageTransport, type Transport } from './transport';
import { beginVisit, refreshVisitId, VisitCookies, type Visit } from './visit';
import { withoutToken } from './withoutToken';

const VERSION = '2.1.5.308';
const NAME = /^[\w./]+$/;
/** Characters of a request's address, as far as own parameters may fill it. */
const MAX_ADDRESS = 2048;
const RESERVED = ['x_mvsdk_debug', 'url', '_id', '_idts', '_idvc', 'h', 'm', 's'];

type RecordKind = 'customEvent' | 'clickEvent' | 'elementEvent' | 'baseinfotype';
type UrlParams = Record<string, string | number>;

interface ElementRecord {
  elementId: string;
  cls: string;
  data: unknown;
  cvar: unknown;
  position: { res: string; vpr: string; doc: string };
}

const complain = (text: string) => console.error(text);

/**
 * The page's side of the analytics service: knows the visitor and the visit by the page's cookies, and makes a record of
 * each event. A refused argument changes nothing and is told on the console; nothing here fails towards its caller.
 */
export class Mvsdk {
  private idsite = '';
  private serverUrl = '';
  private title = document.title;
  private userAccount = '';
  private uid = '';
  private cxx = '';
  private pageData: unknown = '';
  private isImg = false;
  private usedPageUrl = true;
  private useCookie = true;
  private debugMode = false;
  private customUrlParams: UrlParams = {};
  private headers: Record<string, string> = { 'Content-type': 'application/x-www-form-urlencoded;charset=UTF-8' };
  private sessionTimeout = 1_800_000;
  private baseinfotypeSwitch = false;
  private windowCloseSwitch = false;

  private visit?: Visit;
  private eventId = '';
  private eventLabel = '';
  private customData: unknown = {};
  private element: Partial<ElementRecord> = {};

  private readonly screen = `${screen.width} X ${screen.height}`;
  private readonly referrer = document.referrer;
  /** Time of the last record. */
  private at = Date.now();
  private isCounting = true;
  private visibleSince = 0;
  private visibleDuration = 0;

  constructor(private readonly transport: Transport) {
    addEventListener('pagehide', () => this.closePage());
    document.addEventListener('visibilitychange', () => this.countDuration());
    addEventListener('load', () => this.baseinfotypeSwitch && this.record('baseinfotype'), { once: true });
  }

  /** Calls operations by name, or functions with this object as their receiver: `push(['setIdsite', 'my.site'])`. */
  push(...calls: [operation: string | ((...args: never[]) => unknown), ...args: unknown[]][]): this {
    for (const [operation, ...args] of calls) {
      try {
        const method = typeof operation === 'function' ? operation : (Reflect.get(this, operation) as unknown);
        Reflect.apply(method as () => unknown, this, args);
      } catch {
        complain(`Invalid method:${String(operation)}, please check!!!`);
      }
    }
    return this;
  }

  sendData(eventId?: string, eventLabel?: string, customData?: unknown, cvar?: unknown): this {
    return this.sendEvent('customEvent', eventId, eventLabel, customData, cvar);
  }

  sendClickData(eventId?: string, eventLabel?: string, customData?: unknown, cvar?: unknown): this {
    return this.sendEvent('clickEvent', eventId, eventLabel, customData, cvar);
  }

  bindclick(elementId: string | Document, type: string, data?: unknown, cvar?: unknown): this {
    const target = typeof elementId === 'string' ? document.getElementById(elementId) : elementId;
    target?.addEventListener(type, (event) => {
      const { screenX = 0, screenY = 0, clientX = 0, clientY = 0 } = event as Partial<MouseEvent>;
      this.element = {
        elementId: typeof elementId === 'string' ? elementId : '#document',
        cls: target instanceof Element ? target.className : '',
        data,
        cvar,
        position: { res: `${screenX}X${screenY}`, vpr: `${clientX}X${clientY}`, doc: `${innerWidth}X${innerHeight}` },
      };
      this.record('elementEvent');
    });
    return this;
  }

  setOnReportUrl(address: string): this {
    this.serverUrl = address || this.serverUrl;
    return this;
  }

  setTitle(title: string): this {
    this.title = title || this.title;
    return this;
  }

  setUserAccount(account: string): this {
    this.userAccount = account || this.userAccount;
    return this;
  }

  setUid(uid: string): this {
    this.uid = uid || this.uid;
    return this;
  }

  setCXX(text: string): this {
    this.cxx = text || this.cxx;
    return this;
  }

  setPageData(data: string): this {
    this.pageData = data || this.pageData;
    return this;
  }

  setBaseinfotypeSwitch(on: boolean): this {
    if (typeof on === 'boolean') this.baseinfotypeSwitch = on;
    else complain('baseinfotypeSwitch1 type should be boolean.');
    return this;
  }

  setWindowCloseSwitch(on: boolean): this {
    if (typeof on === 'boolean') this.windowCloseSwitch = on;
    else complain('baseinfotypeSwitch2 type should be boolean.');
    return this;
  }

  /** Milliseconds without a record after which a visit has ended. */
  setSessionTimeoutDuration(duration: number): this {
    if (typeof duration === 'number') this.sessionTimeout = duration;
    else complain('intervalTime type should be number.');
    return this;
  }

  setIdsite(site: string): this {
    if (typeof site !== 'string') complain('idsite type should be string.');
    else if (!NAME.test(site)) complain('idsite is invalid.');
    else this.idsite = site;
    return this;
  }

  setReportMethod(isImg: boolean): this {
    if (typeof isImg === 'boolean') this.isImg = isImg;
    else complain('isImg type should be boolean.');
    return this;
  }

  sendPageinfo(): this {
    this.visibleDuration = 0;
    this.baseinfotypeSwitch = true;
    return this.record('baseinfotype');
  }

  sendPageClose(): this {
    this.windowCloseSwitch = true;
    this.isCounting = true;
    return this.closePage();
  }

  setHttpHeader(headers: Record<string, string>): this {
    if (typeof headers === 'object') Object.assign(this.headers, headers);
    else complain('customheader type should be object.');
    return this;
  }

  setIstUseUrl(on: boolean): this {
    if (typeof on === 'boolean') this.usedPageUrl = on;
    else complain('usedPageUrl type should be boolean.');
    return this;
  }

  setIsUseCookie(on: boolean): this {
    if (typeof on !== 'boolean') {
      complain('useCookie type should be boolean');
      return this;
    }
    this.useCookie = on;
    if (on) this.visit = undefined;
    else VisitCookies.removeAll();
    return this;
  }

  setDebugMode(on: boolean): this {
    if (typeof on === 'boolean') this.debugMode = on;
    else complain('debugMode type should be boolean');
    return this;
  }

  setCustomUrlParams(params: UrlParams): this {
    const refusal = refusalOf(params);
    if (refusal) complain(refusal);
    else this.customUrlParams = { ...params };
    return this;
  }

  private sendEvent(kind: RecordKind, eventId?: string, eventLabel?: string, customData?: unknown, cvar?: unknown): this {
    if (eventId) this.eventId = eventId;
    if (eventLabel) this.eventLabel = eventLabel;
    if (customData) this.customData = customData;
    if (cvar) this.element.cvar = cvar;
    return this.record(kind);
  }

  private get cookies(): VisitCookies | undefined {
    return this.useCookie ? new VisitCookies(this.idsite, location.hostname) : undefined;
  }

  private record(kind: RecordKind): this {
    if (!this.idsite) {
      complain('idsite is empty');
      return this;
    }
    const payload = this.payloadOf(kind);
    if (!this.serverUrl) {
      complain('serverUrl is empty');
      return this;
    }
    const address = this.requestAddress();
    if (this.isImg) this.transport.get(`${address}&${payload}`);
    else this.transport.post(address, payload, this.headers);
    this.customData = {};
    this.element = {};
    return this;
  }

  private payloadOf(kind: RecordKind): string {
    const { cookies } = this;
    this.visit ??= beginVisit(cookies, this.referrer !== '');
    const { visitor, idts, idvc, refts, viewts } = this.visit;
    const now = new Date();
    this.at = now.getTime();
    const vf = this.userAccount || visitor;
    const idn = refreshVisitId(cookies, this.sessionTimeout);
    const cvar = this.element.cvar || this.pageData;
    const data = {
      type: kind,
      vf,
      rt: this.at,
      ut: terminalType(navigator.userAgent),
      cxx: this.cxx,
      idsite: this.idsite,
      suid: this.uid,
      cvar,
      idts,
      idvc,
      idn,
      refts,
      viewts,
      hsv: VERSION,
      data: this.pagePart(kind),
    };
    const encoded = encodeURIComponent;
    return Object.entries({
      action_name: encoded(this.title),
      idsite: encoded(this.idsite),
      rec: 1,
      r: 886244,
      h: now.getHours(),
      m: now.getMinutes(),
      s: now.getSeconds(),
      url: encoded(this.usedPageUrl ? withoutToken(location.href) : '/'),
      _id: encoded(vf),
      _idts: idts,
      _idvc: idvc,
      _idn: idn,
      urlref: withoutToken(this.referrer),
      _refts: refts,
      _viewts: viewts,
      scd: 24,
      vpr: this.screen,
      cvar: encoded(typeof cvar === 'string' ? cvar : JSON.stringify(cvar)),
      pdf: 1,
      qt: 0,
      data: encoded(JSON.stringify(data)),
    })
      .map(([name, value]) => `${name}=${value}`)
      .join('&');
  }

  private pagePart(kind: RecordKind): object {
    const page = { url: withoutToken(location.href), title: this.title, at: this.at, rf: withoutToken(this.referrer) };
    switch (kind) {
      case 'baseinfotype':
        return { ...page, res: this.screen, cwt: Date.now(), dt: this.visibleDuration };
      case 'elementEvent': {
        const { elementId, cls, position, data = '' } = this.element;
        return { ...page, ei: elementId, ec: cls, ps: position, data, cd: this.customData };
      }
      default:
        return { ...page, en: this.eventId, el: this.eventLabel, cd: this.customData };
    }
  }

  private requestAddress(): string {
    const query = `${this.debugMode ? 'x_mvsdk_debug=true&' : ''}idsite=${this.idsite}`;
    const own = Object.entries(this.customUrlParams)
      .map(([name, value]) => `${name}=${value}`)
      .join('&');
    const length = [this.serverUrl, query, own].reduce((sum, text) => sum + encodeURIComponent(text).length, 2);
    if (length > MAX_ADDRESS) complain('The customUrlParams is too large, reduce the number of customUrlParams!!!');
    return `${this.serverUrl}?${query}${own && length <= MAX_ADDRESS ? `&${own}` : ''}`;
  }

  private closePage(): this {
    if (this.visit) this.cookies?.write('viewts', Date.now());
    this.countDuration();
    return this.windowCloseSwitch ? this.record('baseinfotype') : this;
  }

  /** Counts the time between every other change. */
  private countDuration(): void {
    const now = Date.now();
    if (this.isCounting) this.visibleDuration += now - (this.visibleSince || this.at);
    else this.visibleSince = now;
    this.isCounting = !this.isCounting;
  }
}

function refusalOf(params: UrlParams): string | undefined {
  if (typeof params !== 'object' || !params) return 'customUrlParams type should be object';
  for (const [name, value] of Object.entries(params)) {
    if (RESERVED.includes(name)) return "customUrlParams can'n include x_mvsdk_debug, url, _id, _idts, _idvc, h, m, s";
    if (!value || !['number', 'string'].includes(typeof value)) return 'customUrlParams object value should be number or string';
    if (!NAME.test(name) || !NAME.test(String(value))) return 'customUrlParams object include invalid key or value';
  }
  return undefined;
}

/** 1 a phone's browser, 2 a page inside an app, 0 anything else. */
function terminalType(userAgent: string): 0 | 1 | 2 {
  if (!/AppleWebKit.*Mobile/.test(userAgent)) return 0;
  return userAgent.includes(' wv') ? 2 : 1;
}

let instance: Mvsdk | undefined;

/** The page's one instance. Who asks first says how its records travel. */
export function mvsdk(transport: Transport = pageTransport): Mvsdk {
  return (instance ??= new Mvsdk(transport));
}
