import { groupIn, pageLanguage } from '../langs';
import { escapeHtml } from '../pages/page';

export type DocumentName = 'userAgreement' | 'privacyStatement' | 'tutorAgreement' | 'centre' | 'introduction';

export const documentTitle = (name: DocumentName, language: unknown) => groupIn(pageLanguage(language), name).title;

/** For `sendPage`. */
export function documentPage(name: DocumentName, code: unknown) {
  const language = pageLanguage(code);
  const { title, ...rest } = groupIn(language, name);
  const parts = Object.entries(rest).map(([key, text]) => {
    const element = key.startsWith('heading') ? 'h2' : 'p';
    return `<${element}>${escapeHtml(text)}</${element}>`;
  });
  return { language, title, body: `<main class="text"><h1>${escapeHtml(title)}</h1>${parts.join('\n')}</main>` };
}
