import type { FormItemRule } from 'element-plus';
import { i18n } from '@/langs';
import { handleNumberLocale } from '@/langs/digits';

export const LONGEST_NAME = 100;

/** What the name of a class has to be. */
export const nameRules = (): FormItemRule[] => [
  { required: true, message: i18n.t('KVT_Enter_Class_Name'), trigger: 'blur' },
  { max: LONGEST_NAME, message: i18n.t('KVT_ClassNameNotMoreCharacters', [handleNumberLocale(LONGEST_NAME)]), trigger: 'blur' },
  { whitespace: true, message: i18n.t('KVT_ClassNameNotNull'), trigger: 'blur' },
];
