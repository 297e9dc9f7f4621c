import { localeContextKey } from 'element-plus';
import type { Pinia } from 'pinia';
import { createApp } from 'vue';
import { routerKey, type Router } from 'vue-router';
import { kitLocale } from '@/langs/renderer';
import Statistics from './Statistics.vue';

/** Which lesson's figures are to be shown. Whatever else a window sends along is not read. */
export interface StatisticsRequest {
  id?: string;
  /** Its course. */
  seriesId?: string;
}

type Dialog = InstanceType<typeof Statistics>;
let dialog: Dialog | undefined;

/** Shows the figures of a lesson, in the one dialog for all of them. */
export function $statisticsDialog(store: Pinia, router: Router, request: StatisticsRequest = {}): void {
  const place = () => document.body.appendChild(document.createElement('div'));
  dialog ??= createApp(Statistics).use(store).provide(routerKey, router).provide(localeContextKey, kitLocale).mount(place()) as Dialog;
  void dialog.initStatistics(request);
}
