import { createCatalogue, type TextTable } from './catalogue';

/**
 * The catalogue of this process, with the application's own texts; features
 * add theirs. It has no text before the first `setLocale`.
 */
export const i18n = createCatalogue();

void i18n.addCatalogue('', import.meta.glob<TextTable>('./*.json', { import: 'default' }));
