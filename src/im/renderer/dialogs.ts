import { h } from 'vue';
import { i18n } from '@/langs';
import { formatDisplayTime } from '@/langs/digits';
import { ask } from '@/ui/ask';
import { tell } from '@/ui/tell';

/** True for another try. */
export const askForRetry = (text: string, until: AbortSignal) =>
  ask({ text, yes: i18n.t('OV_Login_Unload_Refresh'), no: i18n.t('OV_userSetCard_Signout'), safe: 'yes', needsAnswer: true, until });

/** Tells that another device has taken this one's place: "phone", "pad" or any other kind. */
export function tellSignedInElsewhere(deviceKind?: string, now = new Date()): void {
  const time = [now.getHours(), now.getMinutes()].map(formatDisplayTime).join(':');
  const texts =
    deviceKind === 'phone'
      ? [i18n.t('IM_MODULE.OV_Disconnection_Logour_By_Phone')]
      : deviceKind === 'pad'
        ? [i18n.t('IM_MODULE.OV_Disconnection_Logour_By_Pad')]
        : [i18n.t('IM_MODULE.OV_Disconnection_Descrption', [time]), i18n.t('IM_MODULE.OV_Disconnection_Suggest')];
  void tell(() => h('div', texts.map((text) => h('p', text))), {
    title: i18n.t('IM_MODULE.OV_Disconnection_Title'),
    button: i18n.t('IM_MODULE.OV_Message_Group_Know'),
    hasCloseControl: false,
    comesByItself: true,
  });
}
