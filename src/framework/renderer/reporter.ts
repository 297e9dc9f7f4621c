import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { injector } from '../common/injector';
import { BI_NAMESPACE, BI_REPORTER, USAGE_EVENT, type BIReporter, type BIReportMessage } from '../common/reporter';

/** Holds a page's usage events until reporting is switched on for the signed-in user. */
export class RendererReporter implements BIReporter {
  readonly _tasksList: BIReportMessage[] = [];
  readonly _maxTasks = 100;

  report: BIReporter['report'] = (eventId, eventLabel, body, isOperationalData = false) => {
    if (this._tasksList.length >= this._maxTasks) this._tasksList.shift();
    this._tasksList.push({ eventId, eventLabel, body, isOperationalData });
  };
}

/** Gives the page its reporter, which also takes the events that the controller hands on. */
export function registerBIReporter(page: PageRuntime): void {
  const reporter = new RendererReporter();
  page.on(USAGE_EVENT, ({ eventId, eventLabel, body, isOperationalData }) => {
    reporter.report(eventId, eventLabel, body, isOperationalData);
  });
  injector.register(BI_REPORTER, reporter, BI_NAMESPACE);
}
