import { channel } from '@/platform/runtime/common/channel';
import { injector } from './injector';
import { PROCESS_KIND } from './logger';
import { serviceKey } from './service';
import { MAIN_WINDOW, OWN_WINDOWS } from './windows';

/** One usage event on its way to the main window, which sends them. */
export interface BIReportMessage {
  /** Decimal digits. */
  eventId: string;
  eventLabel: string;
  body: Record<string, unknown>;
  isOperationalData: boolean;
}

export interface BIReporter {
  report(eventId: string, eventLabel: string, body: Record<string, unknown>, isOperationalData?: boolean): void;
  /** Applies the signed-in person's choice; only the number 1 switches sending on. */
  switchBIReporterStatus?(choice: { analyticsSwitch: number; userId: string; country: string }): Promise<void>;
  /** Holds events back from now on, until the next person's choice. */
  awaitChoice?(): void;
}

export const BI_REPORTER = serviceKey<BIReporter>('BIReporter', { report: OWN_WINDOWS });
/** Namespace of a page's own reporter in its injector. */
export const BI_NAMESPACE = 'common';

export const USAGE_EVENT = channel<[message: BIReportMessage]>('usage-event');
/** The main window is about to go. It answers once every event has reached the analytics service, or failed to. */
export const USAGE_DUE = channel('usage-due');
export const USAGE_SENT = channel('usage-sent', MAIN_WINDOW);

/** Reports a usage event through the reporter of this process. It never fails towards its caller. */
export const report: BIReporter['report'] = (...event) => {
  const namespace = PROCESS_KIND === 'renderer' ? BI_NAMESPACE : undefined;
  injector.get(BI_REPORTER, namespace)?.report(...event);
};
