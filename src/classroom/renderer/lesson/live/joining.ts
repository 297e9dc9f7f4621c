import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { LiveCastResult, LiveJoinResult, LiveRole, OtherDevice } from '@/platform/media/renderer/liveCast';
import { DEVICE_TYPE, JoinResultCode } from '../../../common/classroomEnums';
import { $alertDialog } from '../../components/alertDialog';
import { NoEntry, upgradeNeeded } from '../window/closing';
import type { ImHandler } from './imHandler';
import type { LivecastRTCUtils } from './livecastRTCUtils';
import { getMediaSettings } from './mediaSettings';

const log = scopedLogger('joining', 'classroom');

/** What `msg` says of the device from which the person is in the lesson already. */
export function kickOffByVersion(msg = ''): { canKickOff: boolean; isWindows: boolean; text: string } {
  try {
    const { deviceType } = JSON.parse(msg) as OtherDevice;
    const text = i18n.t('KVT_Liveportal_WillKickOffOther', [deviceType]);
    return { canKickOff: true, isWindows: deviceType === DEVICE_TYPE, text };
  } catch {
    // An earlier version, which doesn't know how to go.
    return { canKickOff: false, isWindows: false, text: '' };
  }
}

/** Fails where the other device stays in the lesson, also because the person says so. */
async function takeOver(msg: string | undefined): Promise<void> {
  const { canKickOff, isWindows, text } = kickOffByVersion(msg);
  if (!canKickOff) throw new NoEntry('KVT_Liveportal_Multiple_Devices_Tips');
  if (isWindows) return;
  const question = { alertTitle: 'KVT_Liveportal_Remind', alertText: text, needCancel: true };
  await $alertDialog({ ...question, alertConfirm: 'KVT_Liveportal_yes', alertCancel: 'KVT_Liveportal_no' }).catch(() => {
    throw new NoEntry('');
  });
}

const refusals: Record<number, () => NoEntry> = {
  [JoinResultCode.MULTIPLE_DEVICES]: () => new NoEntry('KVT_Liveportal_Multiple_Devices_Tips'),
  [JoinResultCode.TOO_MANY_DEVEICE]: () => new NoEntry('KVT_Liveportal_TooManyDeviceJoined'),
  [JoinResultCode.UPGRADE_NEW_VERSION]: upgradeNeeded,
};

interface Entry {
  live: LivecastRTCUtils;
  imHandler: ImHandler;
  role: LiveRole;
  join(forceJoin: boolean): Promise<LiveCastResult<LiveJoinResult>>;
  /** Catalogue key for a failure that has no text of its own. */
  otherwise: string;
  /** Told the code of a refusal. */
  refused(code: number): void;
}

/** Joins the lesson's live room, in place of another device of the same person too. Fails with a `NoEntry`. */
export async function enterLive({ live, imHandler, role, join, otherwise, refused }: Entry): Promise<LiveJoinResult> {
  live.getMediaLogger();
  live.init(getMediaSettings(role));
  imHandler.registerRtcEventPrepared();
  if ((await live.initRtc()).code !== 0) throw new NoEntry(otherwise);
  imHandler.initListener();

  let answer = await join(false);
  if (answer.code === JoinResultCode.MULTIPLE_DEVICES_ADD) {
    await takeOver(answer.msg);
    answer = await join(true);
  }
  const { code, result } = answer;
  if (code === 0 && result) return result;
  log.error('The live room has refused with code', code);
  refused(code);
  throw refusals[code]?.() ?? new NoEntry(otherwise);
}
