import { sysConfig } from '@/common/sysConfig';
import { log, report } from '@/framework/renderer';
import type { TextTable } from '@/langs/catalogue';
import { connectConference } from '@/platform/media/renderer/conference';
import { runtime } from '@/platform/runtime/renderer';
import type { FeatureEntry } from '@/renderer/registry';
import { ConferenceConstants } from '../common/constants';
import { CONFERENCE_MAIN_EVENTS } from '../common/messages';

const entry: FeatureEntry = async ({ eventBus, i18n, router }) => {
  connectConference({
    line: runtime,
    server: sysConfig.conferenceUrl,
    report,
    openLog: ({ fileName, fileSize }) => log.get(fileName.replace(/\.log$/, ''), 'info', 'info', fileSize),
  });
  await Promise.all([
    i18n.addCatalogue('CONFERENCE_MODULE.', import.meta.glob<TextTable>('../langs/*.json', { import: 'default' })),
    i18n.addCatalogue('CONFERENCE_TIMEZONE.TIME_ZONE.', import.meta.glob<TextTable>('../langs/timezones/*.json', { import: 'default' })),
  ]);
  router.addRoute({ path: ConferenceConstants.ROUTE_CONFROOM, component: () => import('./room/ConfRoom.vue') });
  eventBus.on('orvane-logout', () => {
    runtime.send(CONFERENCE_MAIN_EVENTS.CLOSE, { closeType: ConferenceConstants.CLOSE_WIN_TYPE_DIRECTLY, value: '' });
  });
};

export default entry;
