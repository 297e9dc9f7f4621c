import { i18n } from '@/langs';
import type { TextTable } from '@/langs/catalogue';
import { applyLanguage } from '@/langs/renderer';
import { showPage } from './page';

void i18n.addCatalogue('IM_MODULE.', import.meta.glob<TextTable>('../../src/im/langs/*.json', { import: 'default' }));
void i18n.addCatalogue('CONFERENCE_MODULE.', import.meta.glob<TextTable>('../../src/conference/langs/*.json', { import: 'default' }));
void i18n.addCatalogue('', import.meta.glob<TextTable>('../../src/classroom/langs/*.json', { import: 'default' }));

void showPage(async () => {
  await applyLanguage(document.title.split(':')[1]!);
  return i18n.t('OV_Settings');
});
