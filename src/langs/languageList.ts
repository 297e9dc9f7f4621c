/**
 * The languages that a user can choose, in the order in which the choosers
 * show them. Texts, date formats and settings name a language by its `type`;
 * `code` isn't unique.
 */
export const LanguageList = [
  { key: 1, code: 2052, Language: '简体中文', type: 'zh_CN', langType: 'zh-CN' },
  { key: 2, code: 1033, Language: 'English (US)', type: 'en_US', langType: 'en-US' },
  { key: 3, code: 1025, Language: 'العربية', type: 'ar_SA', langType: 'ar-SA' },
  { key: 4, code: 17033, Language: 'Eesti', type: 'et_EE', langType: 'et-EE' },
  { key: 5, code: 1046, Language: 'Português (Brasil)', type: 'pt_BR', langType: 'pt-BR' },
  { key: 6, code: 12033, Language: 'Български', type: 'bg_BG', langType: 'bg-BG' },
  { key: 7, code: 1045, Language: 'Polski', type: 'pl_PL', langType: 'pl-PL' },
  { key: 8, code: 1030, Language: 'Dansk', type: 'da_DK', langType: 'da-DK' },
  { key: 9, code: 1031, Language: 'Deutsch', type: 'de_DE', langType: 'de-DE' },
  { key: 10, code: 1049, Language: 'Русский', type: 'ru_RU', langType: 'ru-RU' },
  { key: 11, code: 1036, Language: 'Français', type: 'fr_FR', langType: 'fr-FR' },
  { key: 12, code: 1028, Language: '繁體（香港）', type: 'zh_HK', langType: 'zh-HK' },
  { key: 13, code: 1028, Language: '繁體（台灣）', type: 'zh_TW', langType: 'zh-TW' },
  { key: 14, code: 1035, Language: 'Suomi', type: 'fi_FI', langType: 'fi-FI' },
  { key: 15, code: 1042, Language: '한국어', type: 'ko_KR', langType: 'ko-KR' },
  { key: 16, code: 1043, Language: 'Nederlands', type: 'nl_NL', langType: 'nl-NL' },
  { key: 17, code: 1029, Language: 'Čeština', type: 'cs_CZ', langType: 'cs-CZ' },
  { key: 18, code: 16033, Language: 'Hrvatski', type: 'hr_HR', langType: 'hr-HR' },
  { key: 19, code: 1062, Language: 'Latviešu', type: 'lv_LV', langType: 'lv-LV' },
  { key: 20, code: 1063, Language: 'Lietuvių', type: 'lt_LT', langType: 'lt-LT' },
  { key: 21, code: 37033, Language: 'Română', type: 'ro_RO', langType: 'ro-RO' },
  { key: 22, code: 1086, Language: 'Bahasa Melayu', type: 'ms_MY', langType: 'ms-MY' },
  { key: 23, code: 1071, Language: 'Македонски', type: 'mk_MK', langType: 'mk-MK' },
  { key: 24, code: 3082, Language: 'Español (Latinoamérica)', type: 'es_US', langType: 'es-US' },
  { key: 25, code: 34033, Language: 'Norsk bokmål', type: 'nb_NO', langType: 'nb-NO' },
  { key: 26, code: 2070, Language: 'Português (Portugal)', type: 'pt_PT', langType: 'pt-PT' },
  { key: 27, code: 3082, Language: 'Español', type: 'es_ES', langType: 'es-AR' },
  { key: 28, code: 1041, Language: '日本語', type: 'ja_JP', langType: 'ja-JP' },
  { key: 29, code: 43053, Language: 'Svenska', type: 'sv_SE', langType: 'sv-SE' },
  { key: 30, code: 38033, Language: 'Srpski (latinica)', type: 'sr_RS', langType: 'sr-RS' },
  { key: 31, code: 40033, Language: 'Slovenčina', type: 'sk_SK', langType: 'sk-SK' },
  { key: 32, code: 41033, Language: 'Slovenščina', type: 'sl_SI', langType: 'sl-SI' },
  { key: 33, code: 47033, Language: 'ภาษาไทย', type: 'th_TH', langType: 'th-TH' },
  { key: 34, code: 1055, Language: 'Türkçe', type: 'tr_TR', langType: 'tr-TR' },
  { key: 35, code: 49033, Language: 'Українська', type: 'uk_UA', langType: 'uk-UA' },
  { key: 36, code: 22033, Language: 'עברית', type: 'iw_IL', langType: 'he-IL' },
  { key: 37, code: 1032, Language: 'Ελληνικά', type: 'el_GR', langType: 'el-GR' },
  { key: 38, code: 1038, Language: 'Magyar', type: 'hu_HU', langType: 'hu-HU' },
  { key: 39, code: 1040, Language: 'Italiano', type: 'it_IT', langType: 'it-IT' },
  { key: 40, code: 1081, Language: 'हिन्दी', type: 'hi_IN', langType: 'hi-IN' },
  { key: 41, code: 1057, Language: 'Indonesia', type: 'in_ID', langType: 'id-ID' },
  { key: 42, code: 11033, Language: 'English (UK)', type: 'en_GB', langType: 'en-GB' },
  { key: 43, code: 52033, Language: 'Tiếng Việt', type: 'vi_VN', langType: 'vi-VN' },
] as const;

/** Those whose own name is written so. Their pages are mirrored. */
export const RIGHT_TO_LEFT: readonly string[] = LanguageList.filter(({ Language }) =>
  /\p{Script=Arabic}|\p{Script=Hebrew}/u.test(Language),
).map(({ type }) => type);

export type LanguageCode = (typeof LanguageList)[number]['type'];
