/*
 * Asks the service where the tutor's streams are, keeps the answer in the store and picks the FLV
 * address of the wanted stream. The returned function shares one flag over its calls, so repeated
 * lookups offer the upgrade once.
 */
import { JoinResultCode } from '../../../common/classroomEnums';
import { useClassroomStore } from '../../server/store';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';
import { closeClassroomWindow, offerRemedy, upgradeNeeded } from '../window/closing';

/** Finds the addresses of the tutor's streams: an empty one for a stream that is off, nothing where no answer came. */
export function createStreamUrls(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  let isUpgradeOffered = false;

  async function offerUpgrade(): Promise<void> {
    if (isUpgradeOffered) return;
    // Set before the wait, so lookups during the dialog open no second one.
    isUpgradeOffered = true;
    if (await offerRemedy(upgradeNeeded(), true)) closeClassroomWindow();
  }

  return async (streamId: number): Promise<string | undefined> => {
    const { code, result } = await live.queryCDNLive();
    // Not awaited: the lookup doesn't wait for the person's decision.
    if (code === JoinResultCode.UPGRADE_NEW_VERSION) void offerUpgrade();
    if (code !== 0 || !result) return undefined;
    store.cdnLivePlayInfos = result.cdnLive.cdnLiveInfos;
    const { cdnLivePlay } = store.cdnLivePlayInfos.find((info) => info.streamId === streamId) ?? {};
    return cdnLivePlay?.playUrls.find(({ playFormat }) => playFormat === 'FLV')?.url ?? '';
  };
}

export type FindStreamUrl = ReturnType<typeof createStreamUrls>;
