import type { Language } from 'element-plus/es/locale';
import { i18n } from '../index';
import type { LanguageCode } from '../languageList';

type KitTable = () => Promise<{ default: Language }>;

const kitTables: Record<LanguageCode, KitTable> = {
  zh_CN: () => import('element-plus/es/locale/lang/zh-cn'),
  en_US: () => import('element-plus/es/locale/lang/en'),
  ar_SA: () => import('element-plus/es/locale/lang/ar'),
  et_EE: () => import('element-plus/es/locale/lang/et'),
  pt_BR: () => import('element-plus/es/locale/lang/pt-br'),
  bg_BG: () => import('element-plus/es/locale/lang/bg'),
  pl_PL: () => import('element-plus/es/locale/lang/pl'),
  da_DK: () => import('element-plus/es/locale/lang/da'),
  de_DE: () => import('element-plus/es/locale/lang/de'),
  ru_RU: () => import('element-plus/es/locale/lang/ru'),
  fr_FR: () => import('element-plus/es/locale/lang/fr'),
  zh_HK: () => import('./kitTextsHongKong'),
  zh_TW: () => import('element-plus/es/locale/lang/zh-tw'),
  fi_FI: () => import('element-plus/es/locale/lang/fi'),
  ko_KR: () => import('element-plus/es/locale/lang/ko'),
  nl_NL: () => import('element-plus/es/locale/lang/nl'),
  cs_CZ: () => import('element-plus/es/locale/lang/cs'),
  hr_HR: () => import('element-plus/es/locale/lang/hr'),
  lv_LV: () => import('element-plus/es/locale/lang/lv'),
  lt_LT: () => import('element-plus/es/locale/lang/lt'),
  ro_RO: () => import('element-plus/es/locale/lang/ro'),
  ms_MY: () => import('element-plus/es/locale/lang/ms'),
  mk_MK: () => import('./kitTextsMacedonian'),
  es_US: () => import('element-plus/es/locale/lang/es'),
  nb_NO: () => import('element-plus/es/locale/lang/nb-no'),
  pt_PT: () => import('element-plus/es/locale/lang/pt'),
  es_ES: () => import('element-plus/es/locale/lang/es'),
  ja_JP: () => import('element-plus/es/locale/lang/ja'),
  sv_SE: () => import('element-plus/es/locale/lang/sv'),
  sr_RS: () => import('./kitTextsSerbian'),
  sk_SK: () => import('element-plus/es/locale/lang/sk'),
  sl_SI: () => import('element-plus/es/locale/lang/sl'),
  th_TH: () => import('element-plus/es/locale/lang/th'),
  tr_TR: () => import('element-plus/es/locale/lang/tr'),
  uk_UA: () => import('element-plus/es/locale/lang/uk'),
  iw_IL: () => import('element-plus/es/locale/lang/he'),
  el_GR: () => import('element-plus/es/locale/lang/el'),
  hu_HU: () => import('element-plus/es/locale/lang/hu'),
  it_IT: () => import('element-plus/es/locale/lang/it'),
  hi_IN: () => import('element-plus/es/locale/lang/hi'),
  in_ID: () => import('element-plus/es/locale/lang/id'),
  en_GB: () => import('element-plus/es/locale/lang/en'),
  vi_VN: () => import('element-plus/es/locale/lang/vi'),
};

/** The UI kit's texts of a language; English for a code that no chooser offers. */
export async function readKitTexts(code: string): Promise<Language> {
  const read = Object.hasOwn(kitTables, code) ? kitTables[code as LanguageCode] : kitTables.en_US;
  return (await read()).default;
}

/** Says in the active language what only screen readers read: for half of the languages the kit has that in English. */
export function withSpokenTexts(kit: Language): Language {
  const close = i18n.t('OV_Window_Close');
  const { dialog, drawer, messagebox, ...el } = kit.el as Record<string, object>;
  return {
    ...kit,
    el: {
      ...el,
      dialog: { ...dialog, close },
      drawer: { ...drawer, close },
      messagebox: { ...messagebox, close },
    } as Language['el'],
  };
}
