import type { FeatureEntry } from '@/renderer/registry';

const entry: FeatureEntry = ({ router }) => {
  router.addRoute({ path: '/im/showImage', name: 'showImage', component: () => import('./ImageViewer.vue') });
};

export default entry;
