import { rzpUtil } from '@/common/rzpUtil';
import { sha256 } from '@/common/sha256';
import { getDeviceModel } from '@/framework/common/device';
import {
  BI_NAMESPACE,
  BI_REPORTER,
  USAGE_DUE,
  USAGE_EVENT,
  USAGE_SENT,
  type BIReporter,
  type BIReportMessage,
} from '@/framework/common/reporter';
import { WINDOW_KIND } from '@/framework/common/windows';
import { client, injector, scopedLogger } from '@/framework/renderer';
import type { PageRuntime } from '@/platform/runtime/renderer';
import { describeBrowser } from './browserInfo';
import type { Mvsdk } from './mvsdk';

const log = scopedLogger('reporter');

const SITE_ID = 'com.quandor.fennicknow';
const DEFAULT_COUNTRY = 'CN';
const MAX_TASKS = 100;
/** Milliseconds in which the windows of somebody who has signed out close. */
const FAREWELL_TIME = 5_000;

/** What people do goes one way, how well things work another. */
const pathOf = (eventId: string, isOperationalData: boolean) =>
  isOperationalData || /^(66|12)/.test(eventId) ? '/webv2' : '/webv4';

/**
 * The main window's usage reporter. It holds events back until the signed-in person's choice is known; then they are sent,
 * or dropped with all that follow.
 */
export class RendererReporter implements BIReporter {
  private _mvsdk?: Mvsdk;
  private _enable = false;
  private _startRecord = true;
  private _tasksList: BIReportMessage[] = [];
  private _reportDomain = '';
  private readonly _body = { UPID: '', ...describeBrowser(), model: '' };
  /** Counts the choices: of several on their way the last one holds. */
  #choice = 0;
  #last = Promise.resolve();
  /** How the person who has just signed out had it. */
  #farewell?: { isAllowed: boolean; domain: string; UPID: string };

  /** `loadSdk` fetches the part that sends. */
  constructor(private readonly loadSdk: () => Promise<Mvsdk>) {}

  report: BIReporter['report'] = (eventId, eventLabel, body, isOperationalData = false) => {
    const message = { eventId, eventLabel, body, isOperationalData };
    if (this._enable) {
      this.#last = this.send(message).catch((error: unknown) => log.error('A usage event is lost:', error));
    } else if (this._startRecord) {
      if (this._tasksList.length >= MAX_TASKS) this._tasksList.shift();
      this._tasksList.push(message);
    }
  };

  /** Ends once the newest event, and so all before it, has been handed over or dropped. */
  handedOver(): Promise<void> {
    return this.#last;
  }

  isEnable(): boolean {
    return this._enable;
  }

  async switchBIReporterStatus({ analyticsSwitch, ...user }: { analyticsSwitch: number; userId: string; country: string }) {
    if (analyticsSwitch === 1) await this.enableBIReporter(user);
    else this.disableBIReporter();
  }

  /** Fails, and changes nothing, when the country has no analytics service. */
  async enableBIReporter({ userId = '', country = DEFAULT_COUNTRY }: { userId?: string; country?: string } = {}): Promise<void> {
    const choice = ++this.#choice;
    this.#farewell = undefined;
    const domain = rzpUtil.getAppUrlsByCountry(country).reportSDKUrl?.ROOT;
    if (!domain) throw new Error(`No analytics service is known for the country "${country}"`);
    const [sdk, UPID] = await Promise.all([this.loadSdk(), userId && sha256(userId)]);
    if (choice !== this.#choice) return;
    this._mvsdk = sdk.setIdsite(SITE_ID);
    this._reportDomain = domain;
    if (UPID) this._body.UPID = UPID;
    this._enable = true;
    this._startRecord = true;
    this._flushTasksList();
  }

  disableBIReporter(): void {
    this.#choice++;
    this.#farewell = undefined;
    this._enable = false;
    this._startRecord = false;
    this._tasksList = [];
    this._body.UPID = '';
  }

  /** The person has signed out: nothing is sent until the next one's choice is known, but for what their windows still say. */
  awaitChoice(): void {
    const farewell = { isAllowed: this._enable, domain: this._reportDomain, UPID: this._body.UPID };
    this.disableBIReporter();
    this._startRecord = true;
    this.#farewell = farewell;
    setTimeout(() => this.#farewell === farewell && (this.#farewell = undefined), FAREWELL_TIME);
  }

  /** An event of another window, which may be closing because its person has signed out. */
  reportOther(message: BIReportMessage): void {
    const { eventId, eventLabel, body, isOperationalData } = message;
    if (!this.#farewell) this.report(eventId, eventLabel, body, isOperationalData);
    else if (this.#farewell.isAllowed) this.transmit(message, this.#farewell);
  }

  private _flushTasksList(): void {
    for (const { eventId, eventLabel, body, isOperationalData } of this._tasksList.splice(0)) {
      this.report(eventId, eventLabel, body, isOperationalData);
    }
  }

  private async send({ eventId, eventLabel, body, isOperationalData }: BIReportMessage): Promise<void> {
    const choice = this.#choice;
    if (!this._body.model) {
      const model = await getDeviceModel();
      // The person may have changed their mind, or be another one.
      if (choice !== this.#choice) return;
      this._body.model = model;
    }
    this.transmit({ eventId, eventLabel, body, isOperationalData }, { domain: this._reportDomain, UPID: this._body.UPID });
  }

  private transmit({ eventId, eventLabel, body, isOperationalData }: BIReportMessage, { domain, UPID }: { domain: string; UPID: string }): void {
    this._mvsdk!
      .push(['setOnReportUrl', domain + pathOf(eventId, isOperationalData)])
      .sendData(eventId, eventLabel, { ...this._body, UPID, ...body });
  }
}

/** Hands a window's events to the main window, by the controller. */
const relay: BIReporter = {
  report(...event) {
    client
      .getService(BI_REPORTER)
      .report(...event)
      .catch((error: unknown) => log.error('A usage event is lost:', error));
  },
};

/** Gives the page its reporter. The main window's also takes the events of all others. */
export function registerBIReporter(page: PageRuntime): void {
  if (page.kind !== WINDOW_KIND.MAIN) {
    injector.register(BI_REPORTER, relay, BI_NAMESPACE);
    return;
  }
  let sent: (() => Promise<void>) | undefined;
  const reporter = new RendererReporter(async () => {
    const [{ mvsdk }, transport] = await Promise.all([import('./mvsdk'), import('./controllerTransport')]);
    sent = transport.recordsSent;
    return mvsdk(transport.controllerTransport);
  });
  page.on(USAGE_DUE, async () => {
    await reporter.handedOver();
    await sent?.();
    page.send(USAGE_SENT);
  });
  page.on(USAGE_EVENT, (message) => reporter.reportOther(message));
  injector.register(BI_REPORTER, reporter, BI_NAMESPACE);
}
