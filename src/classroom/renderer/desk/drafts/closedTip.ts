import { ref } from 'vue';
import { sha256 } from '@/common/sha256';
import { useRootStore } from '@/renderer/store/root';

/** Names no person: their ids are kept as digests. */
const STORAGE = 'closeDraftTipUserList';

function closedBy(): string[] {
  try {
    const list: unknown = JSON.parse(localStorage.getItem(STORAGE) ?? '[]');
    return Array.isArray(list) ? (list as string[]) : [];
  } catch {
    return [];
  }
}

/** A tip that each person can close for good. */
export function useClosableTip() {
  const isShown = ref(false);
  const digest = sha256(useRootStore().userInfo.userId ?? '');
  void digest.then((person) => (isShown.value = !closedBy().includes(person)));

  async function close(): Promise<void> {
    isShown.value = false;
    localStorage.setItem(STORAGE, JSON.stringify([...closedBy(), await digest]));
  }
  return { isShown, close };
}
