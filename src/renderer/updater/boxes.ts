import { ElMessageBox } from 'element-plus';
import { h } from 'vue';
import { i18n } from '@/langs';
import './boxes.css';

function show(header: string, body?: string): void {
  ElMessageBox({
    title: '',
    message: h('div', [h('h2', header), body && h('p', body)]),
    confirmButtonText: i18n.upperCase(i18n.t('OV_CheckUpdateKnown')),
    customClass: 'update_result',
    closeOnClickModal: false,
  }).catch(() => undefined);
}

export const showLatestVersionBox = (version: string) => show(`V${version}`, i18n.t('OV_ThisLatestVersion'));
export const showFailureBox = () => show(i18n.t('OV_FailedCheckUpdates'));
export const closeBoxes = () => ElMessageBox.close();
