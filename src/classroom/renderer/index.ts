import type { TextTable } from '@/langs/catalogue';
import { runtime } from '@/platform/runtime/renderer';
import type { FeatureEntry } from '@/renderer/registry';
import { CLASSROOM_MAIN_EVENTS } from '../common/messages';

const entry: FeatureEntry = async ({ eventBus, i18n, router }) => {
  await i18n.addCatalogue('', import.meta.glob<TextTable>('../langs/*.json', { import: 'default' }));
  const component = () => import('./lesson/ClassroomWindow.vue');
  router.addRoute({ path: '/classroomWindow/teacher/Port', component });
  router.addRoute({ path: '/classroomWindow/student/StudentHome', component });
  eventBus.on('orvane-logout', () => runtime.send(CLASSROOM_MAIN_EVENTS.CLOSE));
};

export default entry;
