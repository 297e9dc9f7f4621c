import type { LanguageCode } from './languageList';

/** Patterns for `utcToLocal`; those of Arabic name the fields for `getFormatByArab`. */
export interface DateFormat {
  localDateFormat: string;
  localDateFormatMD: string;
  /** The language tag that the video player of recorded lessons is given. */
  videoLanguage: string;
  localDateFormatYMD?: string;
  localDateFormatYMDHMS?: string;
  localDateFormatYMDHM?: string;
  localDateFormatMDHM?: string;
  localDateFormatHM?: string;
  langType?: string;
}

export const localDateFormatconf: Record<LanguageCode, DateFormat> = {
  zh_CN: { localDateFormat: 'yyyy/M/d', localDateFormatMD: 'M/d', videoLanguage: 'zh-CN' },
  en_US: { localDateFormat: 'M/d/yyyy', localDateFormatMD: 'M/d', videoLanguage: 'en' },
  ar_SA: {
    localDateFormat: 'yyyy/M/d',
    localDateFormatMD: 'MD',
    localDateFormatYMD: 'YMD',
    localDateFormatYMDHMS: 'YMDhms',
    localDateFormatYMDHM: 'YMDhm',
    localDateFormatMDHM: 'MDhm',
    localDateFormatHM: 'hm',
    videoLanguage: 'ar',
    langType: 'ar-EG',
  },
  et_EE: { localDateFormat: 'd.M.yyyy', localDateFormatMD: 'd.M', videoLanguage: 'en' },
  pt_BR: { localDateFormat: 'dd/MM/yyyy', localDateFormatMD: 'dd/MM', videoLanguage: 'pt-BR' },
  bg_BG: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'bg' },
  pl_PL: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'pl' },
  da_DK: { localDateFormat: 'dd/MM/yyyy', localDateFormatMD: 'dd/MM', videoLanguage: 'da' },
  de_DE: { localDateFormat: 'd.M.yyyy', localDateFormatMD: 'd.M', videoLanguage: 'de' },
  ru_RU: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'ru' },
  fr_FR: { localDateFormat: 'dd/MM/yyyy', localDateFormatMD: 'dd/MM', videoLanguage: 'fr' },
  zh_HK: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'zh-Hant' },
  zh_TW: { localDateFormat: 'yyyy/M/d', localDateFormatMD: 'M/d', videoLanguage: 'zh-TW' },
  fi_FI: { localDateFormat: 'd.M.yyyy', localDateFormatMD: 'd.M', videoLanguage: 'fi' },
  ko_KR: { localDateFormat: 'yyyy. M. d.', localDateFormatMD: 'M. d.', videoLanguage: 'ko' },
  nl_NL: { localDateFormat: 'dd-MM-yyyy', localDateFormatMD: 'dd-MM', videoLanguage: 'nl' },
  cs_CZ: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'cs' },
  hr_HR: { localDateFormat: 'dd. MM. yyyy.', localDateFormatMD: 'dd. MM.', videoLanguage: 'hr' },
  lv_LV: { localDateFormat: 'dd.MM.yyyy.', localDateFormatMD: 'dd.MM.', videoLanguage: 'en' },
  lt_LT: { localDateFormat: 'yyyy-MM-dd', localDateFormatMD: 'MM-dd', videoLanguage: 'en' },
  ro_RO: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'en' },
  ms_MY: { localDateFormat: 'dd/MM/yyyy', localDateFormatMD: 'dd/MM', videoLanguage: 'en' },
  mk_MK: { localDateFormat: 'd.M.yyyy', localDateFormatMD: 'd.M', videoLanguage: 'en' },
  es_US: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'es' },
  nb_NO: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'nb' },
  pt_PT: { localDateFormat: 'dd/MM/yyyy', localDateFormatMD: 'dd/MM', videoLanguage: 'pt-PT' },
  es_ES: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'es' },
  ja_JP: { localDateFormat: 'yyyy/M/d', localDateFormatMD: 'M/d', videoLanguage: 'ja' },
  sv_SE: { localDateFormat: 'yyyy-MM-dd', localDateFormatMD: 'MM-dd', videoLanguage: 'sv' },
  sr_RS: { localDateFormat: 'dd. MM. yyyy.', localDateFormatMD: 'dd. MM', videoLanguage: 'sr' },
  sk_SK: { localDateFormat: 'd. M. yyyy', localDateFormatMD: 'd. M', videoLanguage: 'sk' },
  sl_SI: { localDateFormat: 'd. M. yyyy', localDateFormatMD: 'd. M', videoLanguage: 'en' },
  th_TH: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'en' },
  tr_TR: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'tr' },
  uk_UA: { localDateFormat: 'dd.MM.yyyy', localDateFormatMD: 'dd.MM', videoLanguage: 'uk' },
  iw_IL: { localDateFormat: 'd.M.yyyy', localDateFormatMD: 'd.M', videoLanguage: 'he' },
  el_GR: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'el' },
  hu_HU: { localDateFormat: 'yyyy. MM. dd.', localDateFormatMD: 'MM. dd.', videoLanguage: 'hu' },
  it_IT: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'it' },
  hi_IN: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'en' },
  in_ID: { localDateFormat: 'd/M/yyyy', localDateFormatMD: 'd/M', videoLanguage: 'en' },
  en_GB: { localDateFormat: 'dd/MM/yyyy', localDateFormatMD: 'dd/MM', videoLanguage: 'en' },
  vi_VN: { localDateFormat: 'dd/MM/yyyy', localDateFormatMD: 'dd/MM', videoLanguage: 'vi' },
};

export const globalConfig = { timeFormat: 'hh:mm' };
