import { WINDOW_KIND } from '@/framework/common/windows';
import type { TextTable } from '@/langs/catalogue';
import { runtime } from '@/platform/runtime/renderer';
import type { FeatureEntry } from '@/renderer/registry';
import { CLASSROOM_MAIN_EVENTS } from '../common/messages';
import { installDesk } from './desk';

/** Only windows that come to desk or lesson load more than this. */
const server = () => import('./server/connection');

const installClassroomModule: FeatureEntry = async (registry) => {
  const { eventBus, i18n, router } = registry;
  await i18n.addCatalogue('', import.meta.glob<TextTable>('../langs/*.json', { import: 'default' }));
  const meta = { hasOwnBar: true };
  router.addRoute({ path: '/classroomWindow/teacher/Port', meta, component: () => import('./lesson/teacher/Port.vue') });
  router.addRoute({ path: '/classroomWindow/student/StudentHome', meta, component: () => import('./lesson/student/StudentHome.vue') });
  if (runtime.kind === WINDOW_KIND.MAIN) installDesk(registry);
  router.beforeEach(({ fullPath }) => {
    if (fullPath.includes('/desk/deskTab')) void server().then(({ startDesk }) => startDesk());
  });
  eventBus.on('orvane-logout', () => {
    runtime.send(CLASSROOM_MAIN_EVENTS.CLOSE);
    void server().then(({ forgetPerson }) => forgetPerson());
  });
};

export default installClassroomModule;
