/** 1 China, 5 Asia, Africa and Latin America, 7 Europe, 8 Russia. */
export type SiteId = 1 | 5 | 7 | 8;

const EUROPE = new Set(
  (
    'AD AL AN AT AU AX BA BE BG BQ CA CH CW CY CZ DE DK EE ES FI FO FR GB GG GI GL GR HR HU IE IL IM IS IT JE LI LT ' +
    'LU LV MC MD ME MF MK MT NL NO NZ PL PM PT RO RS SE SI SJ SK SM SX TR UA UM US VA VC XK YK'
  ).split(' '),
);

/** The site that keeps the accounts of a country. */
export function siteOf(country: string): SiteId {
  if (country === 'CN') return 1;
  if (country === 'RU') return 8;
  return EUROPE.has(country) ? 7 : 5;
}
