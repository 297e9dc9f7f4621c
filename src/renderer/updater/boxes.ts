import { h } from 'vue';
import { i18n } from '@/langs';
import { tell } from '@/ui/tell';
import './boxes.css';

const show = (header: string, body?: string) =>
  void tell(() => h('div', [h('h2', header), body && h('p', body)]), {
    title: '',
    button: i18n.t('OV_CheckUpdateKnown'),
    className: 'update_result',
  });

export const showLatestVersionBox = (version: string) => show(`V${version}`, i18n.t('OV_ThisLatestVersion'));
export const showFailureBox = () => show(i18n.t('OV_FailedCheckUpdates'));
