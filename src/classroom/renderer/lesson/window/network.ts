import { onScopeDispose } from 'vue';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';

/** Bars for each grade; one for any other. */
const BARS: Record<number, number> = { 8: 5, 1: 5, 2: 4, 3: 4, 4: 3, 5: 2 };

/** How well this device sends, as the live room's `txQuality` says. */
export const signalIcon = (quality: number | null) => `ic_network_signal${BARS[quality ?? 0] ?? 1}`;

/** Tells when the computer loses its network and when it has one again, as long as the lesson is live. */
export function useNetworkNotices(isLive: () => boolean, offlineText: string): void {
  const tell = (key: string) => () => {
    if (isLive()) toast(i18n.t(key));
  };
  const notices = { offline: tell(offlineText), online: tell('KVT_Liveportal_NetWork_Connect') };
  for (const [event, notice] of Object.entries(notices)) {
    addEventListener(event, notice);
    onScopeDispose(() => removeEventListener(event, notice));
  }
}
