import { WINDOW_KIND } from '@/framework/common/windows';
import { runtime } from '@/platform/runtime/renderer';
import type { FeatureEntry } from '@/renderer/registry';
import { IMAGE_VIEWER_MAIN_EVENTS } from '../../common/imageViewer';

const entry: FeatureEntry = ({ eventBus, router }) => {
  router.addRoute({ path: '/im/showImage', name: 'showImage', component: () => import('./ImageViewer.vue') });
  if (runtime.kind === WINDOW_KIND.MAIN) {
    eventBus.on('orvane-logout', () => runtime.send(IMAGE_VIEWER_MAIN_EVENTS.CLOSE));
  }
};

export default entry;
