import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import { onClassroomEvent } from '../../server/eventBus';
import { NoEntry } from '../window/closing';

/** The same person has come in from another device. */
const BY_OTHER_DEVICE = 5;

/** Hears, as a reason for the person, that this device is out of the lesson because of another one of theirs. */
export function onPushedOut(heard: (reason: NoEntry) => void): void {
  onClassroomEvent('onKickOffNotify', ({ code, result }) => {
    if (code !== 0 || result?.kickOffCode !== BY_OTHER_DEVICE) return;
    const { participantId, deviceType } = result.fromUserDevice;
    if (participantId !== injector.get(ACCOUNT)!.getAccountInfo().userInfo.userId) return;
    heard(new NoEntry(i18n.t('KVT_Liveportal_WasKickOffByOther', [deviceType])));
  });
}
