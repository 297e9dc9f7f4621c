import { sha256 } from '@/common/sha256';
import { useRootStore } from '@/renderer/store/root';

function digestsIn(storage: string): string[] {
  try {
    const list: unknown = JSON.parse(localStorage.getItem(storage) ?? '[]');
    return Array.isArray(list) ? (list as string[]) : [];
  } catch {
    return [];
  }
}

/** Remembers on this computer that the person has said something once and for all. What is kept names nobody. */
export function personalMark(storage: string) {
  const digest = () => sha256(useRootStore().userInfo.userId ?? '');
  return {
    isSet: async (): Promise<boolean> => digestsIn(storage).includes(await digest()),
    async set(): Promise<void> {
      localStorage.setItem(storage, JSON.stringify([...digestsIn(storage), await digest()]));
    },
  };
}
