/*
 * Runs the usage reporter and the analytics library beneath it against a faked page, and checks
 * what would leave that page. A cookie jar, stubbed globals and a transport that parses each
 * posted payload take the browser's place. Events go through the reporter, where a test uses one,
 * then through the library, and end in a shared list that is emptied before each test. Opening a
 * page stubs the document and location before it builds the library. Address cleaning and browser
 * detection are also checked directly, as plain functions.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { useRoutes } from '@/common/rzpUtil';
import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import { readDeviceWith } from '@/framework/common/device';
import { getEngine, getOS, getShellAndVer } from './browserInfo';
import { Mvsdk } from './mvsdk';
import { withoutToken } from './mvsdk/withoutToken';
import { RendererReporter } from './reporter';

const WINDOWS = 'mozilla/5.0 (windows nt 10.0; win64; x64) applewebkit/537.36 (khtml, like gecko) chrome/120.0.0.0 safari/537.36';

/** A page's cookies, which last as long as they were given. */
class Jar {
  /**
   * Expiry is an absolute time in milliseconds, so it compares directly with `Date.now()`, also
   * under fake timers.
   */
  readonly #cookies = new Map<string, { value: string; expires: number }>();

  /**
   * Lapsed cookies stay in the map and are only hidden here, so moving the clock is enough to make
   * one disappear.
   */
  get cookie(): string {
    return [...this.#cookies].flatMap(([name, { value, expires }]) => (expires > Date.now() ? [`${name}=${value}`] : [])).join('; ');
  }

  /**
   * Accepts just the form that `VisitCookies` writes: name, value, expires, path. Any other text
   * gives no match, and the destructuring throws. A removal arrives as an expiry at time 0, which
   * the getter then hides.
   */
  set cookie(text: string) {
    const [, name, value, expires] = /^([^=]+)=([^;]*);expires=([^;]+);path=\/$/.exec(text)!;
    this.#cookies.set(name!, { value: value!, expires: Date.parse(expires!) });
  }
}

interface Sent {
  address: string;
  form: URLSearchParams;
  data: { vf: string; idn: string; idvc: number; data: { url: string; en: string; el: string; cd: Record<string, unknown> } };
}
let sent: Sent[];

/** A page that has just been opened, with the visitor's cookies. */
function openPage(jar = new Jar(), href = 'http://orvane.localhost/index.html'): Mvsdk {
  // Assigns onto the jar itself, because its `cookie` accessors sit on the prototype and a spread
  // copy would lose them. A jar passed to a second page therefore carries the visitor's cookies
  // over.
  const document = Object.assign(jar, { title: 'Orvane', referrer: '', addEventListener: vi.fn() });
  vi.stubGlobal('document', document);
  vi.stubGlobal('location', { href, hostname: 'orvane.localhost' });
  return new Mvsdk({
    post(address, payload) {
      const form = new URLSearchParams(payload);
      // The record travels as JSON in the form's `data` field; parsing it here lets tests compare
      // fields instead of encoded text.
      sent.push({ address, form, data: JSON.parse(form.get('data')!) as Sent['data'] });
    },
    get: vi.fn(),
  });
}

beforeEach(() => {
  sent = [];
  vi.stubGlobal('addEventListener', vi.fn());
  vi.stubGlobal('screen', { width: 1920, height: 1080 });
  vi.stubGlobal('navigator', { userAgent: WINDOWS, platform: 'Win32' });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('the usage reporter', () => {
  fixSysConfig({ environment: 'prod', rzpBase: { appNameMap: { OrvanePC: 'OrvanePC' } } } as unknown as SysConfig);
  useRoutes({
    countryOrAreaGroups: [],
    services: [{ name: 'com.quandor.cloud.metrivo', routeBy: 'unconditional', servings: [{ addresses: { ROOT: 'https://metrics.example' } }] }],
  });
  readDeviceWith(async () => ({ uuid: 'device', model: 'Desk' }));
  const choose = { userId: 'lena', country: 'DE' };
  const ids = () => sent.map(({ data }) => data.data.en);
  // The page is opened at once rather than inside the loader, so its stubs are in place before the
  // reporter is constructed.
  const open = () => {
    const sdk = openPage();
    return new RendererReporter(async () => sdk);
  };

  // Events 0 to 100 are 101, one more than the queue holds, so the oldest, `670`, is shifted out
  // and `671` to `67100` remain.
  it('sends what waited, at most 100 events, once the person allows it, and drops it otherwise', async () => {
    const reporter = open();
    for (let event = 0; event <= 100; event++) reporter.report(`67${event}`, 'event', { event });
    await reporter.switchBIReporterStatus({ analyticsSwitch: 1, ...choose });
    // Enabling flushes the queue, but each send first awaits the device model, so the records may
    // arrive after the switch has resolved.
    await vi.waitFor(() => expect(sent).toHaveLength(100));
    expect(ids()).toEqual(Array.from({ length: 100 }, (_, index) => `67${index + 1}`));
    expect(sent[0]!.data.data.cd).toMatchObject({
      UPID: expect.stringMatching(/^[0-9a-f]{64}$/),
      osType: 'Windows 10',
      clientType: 3,
      model: 'Desk',
      event: 1,
    });

    // Any switch value but 1 disables: `6799` is dropped rather than queued, and the user hash is
    // cleared. Enabling without a `userId` then leaves `UPID` empty.
    await reporter.switchBIReporterStatus({ analyticsSwitch: 2, ...choose });
    reporter.report('6799', 'unwanted', {});
    await reporter.enableBIReporter({ country: 'DE' });
    reporter.report('6701', 'wanted', {});
    await vi.waitFor(() => expect(sent).toHaveLength(101));
    expect(sent.at(-1)!.data.data).toMatchObject({ el: 'wanted', cd: { UPID: '' } });
  });

  it('holds back after a sign-out until the next person has chosen', async () => {
    const reporter = open();
    await reporter.switchBIReporterStatus({ analyticsSwitch: 1, ...choose });
    reporter.awaitChoice();
    reporter.report('6701', 'of the next person', {});
    reporter.reportOther({ eventId: '6700', eventLabel: 'of a window that closes', body: {}, isOperationalData: false });
    // No waiting here: the closing window's event is transmitted synchronously with the domain and
    // hash saved at sign-out, while `6701` stays in the queue.
    expect(ids()).toEqual(['6700']);
    await reporter.switchBIReporterStatus({ analyticsSwitch: 1, userId: 'omar', country: 'DE' });
    await vi.waitFor(() => expect(sent).toHaveLength(2));
    const [last, next] = sent.map(({ data }) => data.data.cd.UPID);
    // The queued event gets its hash when it is sent, so it counts for the person who has just
    // chosen, not for the one who left.
    expect(last).not.toBe(next);

    reporter.awaitChoice();
    reporter.report('6702', 'of somebody who refuses', {});
    await reporter.switchBIReporterStatus({ analyticsSwitch: 0, ...choose });
    await reporter.enableBIReporter(choose);
    reporter.report('6703', 'later', {});
    await vi.waitFor(() => expect(ids()).toEqual(['6700', '6701', '6703']));
  });

  it('forgets a choice that another one has overtaken', async () => {
    const reporter = open();
    reporter.report('6701', 'event', {});
    // Not awaited on purpose: the call stops at loading the library, the disabling raises the
    // choice counter, and the resumed call finds its own number outdated and returns.
    const allowed = reporter.enableBIReporter(choose);
    reporter.disableBIReporter();
    await allowed;
    expect([reporter.isEnable(), sent.length]).toEqual([false, 0]);
  });

  // The prefixes 66 and 12 go to `/webv2` whatever the flag says; an event with another prefix
  // gets there only when it is operational.
  it.each([
    ['660010101', false, '/webv2'],
    ['12020101', false, '/webv2'],
    ['670010201', false, '/webv4'],
    ['670010201', true, '/webv2'],
  ])('sends event %s (operational: %s) to %s', async (eventId, isOperational, path) => {
    const reporter = open();
    await reporter.enableBIReporter(choose);
    reporter.report(eventId, 'event', { model: 'of the event' }, isOperational);
    await vi.waitFor(() => expect(sent).toHaveLength(1));
    expect(sent[0]!.address).toBe(`https://metrics.example${path}?idsite=com.quandor.fennicknow`);
    // The event's body is spread last, so its own `model` wins over the device's `Desk`.
    expect(sent[0]!.data.data.cd.model).toBe('of the event');
  });
});

describe('the analytics library', () => {
  const SITE = 'my.site';
  const report = (sdk: Mvsdk) => sdk.push(['setOnReportUrl', 'https://metrics.example'], ['setIdsite', SITE]).sendData('1', 'event');

  it('knows a visitor again, and a visit until 30 minutes after its last record', () => {
    vi.useFakeTimers();
    const jar = new Jar();
    const first = openPage(jar);
    report(first);
    // The second record at minute 29 starts the 30 minutes anew. The next page comes at minute 60,
    // 31 minutes after that record, so the visit id has lapsed while the visitor's id still holds.
    vi.advanceTimersByTime(29 * 60_000);
    report(first);
    vi.advanceTimersByTime(31 * 60_000);
    report(openPage(jar));
    const [one, two, three] = sent.map(({ data }) => data);
    // `idvc` counts earlier visits: the first page reads 0 and stores 1, which the second page
    // reads. Two records from one page share the count.
    expect([one!.idvc, two!.idvc, three!.idvc]).toEqual([0, 0, 1]);
    expect(one!.vf).toMatch(/^[0-9a-f]{32}$/);
    expect([two!.vf, three!.vf]).toEqual([one!.vf, one!.vf]);
    expect(two!.idn).toBe(one!.idn);
    expect(three!.idn).not.toBe(one!.idn);

    report(openPage(jar).setIsUseCookie(false));
    expect(sent.at(-1)!.data.vf).toBe('unknown');
    expect(jar.cookie).toBe('');
  });

  it('tells no token of the page’s address, wherever it stands', () => {
    // Covers upper case, the middle of the query and the fragment. Once `access_token` is cut, a
    // bare `?` is left after `#/x` and is trimmed too.
    report(openPage(new Jar(), 'https://page.example/?TOKEN=secret&a=1&token=secret&b=2#/x?access_token=secret'));
    expect(sent[0]!.data.data.url).toBe('https://page.example/?a=1&b=2#/x');
    expect(sent[0]!.form.get('url')).toBe('https://page.example/?a=1&b=2#/x');
    expect(String(sent[0]!.form)).not.toContain('secret');
  });

  // Only parameter names count, so `a=token` stays. A trailing `&` is trimmed only if something
  // was removed: the first address keeps its own, the third loses the one left before `token=x`.
  it.each([
    ['https://page.example/?a=1&', 'https://page.example/?a=1&'],
    ['https://page.example/?a=token', 'https://page.example/?a=token'],
    ['https://page.example/?a=1&token=x', 'https://page.example/?a=1'],
    ['', ''],
  ])('leaves the rest of %s', (address, expected) => expect(withoutToken(address)).toBe(expected));

  // Zero and the empty string are refused although their types fit the message.
  it.each([
    [{ url: 'x' }, "customUrlParams can'n include x_mvsdk_debug, url, _id, _idts, _idvc, h, m, s"],
    [{ a: 0 }, 'customUrlParams object value should be number or string'],
    [{ a: '' }, 'customUrlParams object value should be number or string'],
    [{ a: 'b-c' }, 'customUrlParams object include invalid key or value'],
    [{ a: 'x'.repeat(2048) }, 'The customUrlParams is too large, reduce the number of customUrlParams!!!'],
  ])('refuses the parameters %j', (params, complaint) => {
    const console = vi.spyOn(globalThis.console, 'error').mockReturnValue();
    const isTooLarge = complaint.includes('too large');
    report(openPage().setCustomUrlParams({ good: 1 }).setCustomUrlParams(params as Record<string, string | number>));
    expect(console).toHaveBeenCalledWith(complaint);
    // A refused set leaves the earlier `good=1` in force, except when the parameters are too
    // large: then the address carries none.
    expect(sent[0]!.address).toBe(`https://metrics.example?idsite=${SITE}${isTooLarge ? '' : '&good=1'}`);
  });
});

it.each([
  [WINDOWS, 'Win32', 'webkit chrome', 'Windows 10', 'none unknow'],
  ['mozilla/5.0 (windows nt 6.3; trident/7.0; rv:11.0) like gecko', 'Win64', 'trident iexplore', 'Windows 8.1', 'none unknow'],
  ['mozilla/5.0 (macintosh; intel mac os x 10_15_7) 2345explorer/9.8', 'MacIntel', 'unknown unknow', 'Mac OS 10.15.7', '2345 9.8'],
])('describes %s', (userAgent, platform, engine, system, shell) => {
  // Joins the values in property order, so the order in which `getEngine` builds its result
  // matters here.
  expect(Object.values(getEngine(userAgent)).join(' ')).toBe(engine);
  expect([getOS(userAgent, platform), getShellAndVer(userAgent)]).toEqual([system, shell]);
});
