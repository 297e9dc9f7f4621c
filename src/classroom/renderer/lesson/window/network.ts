import { onScopeDispose } from 'vue';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';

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
