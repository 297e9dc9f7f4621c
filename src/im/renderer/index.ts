import { WINDOW_KIND } from '@/framework/common/windows';
import type { TextTable } from '@/langs/catalogue';
import { runtime } from '@/platform/runtime/renderer';
import type { FeatureEntry } from '@/renderer/registry';

/** Every window has the texts. Messaging itself runs in the main window; the others show what that one has. */
const entry: FeatureEntry = async (registry) => {
  const code = runtime.kind === WINDOW_KIND.MAIN ? import('./mainWindow') : undefined;
  await registry.i18n.addCatalogue('IM_MODULE.', import.meta.glob<TextTable>('../langs/*.json', { import: 'default' }));
  (await code)?.startMessaging(registry);
};

export default entry;
