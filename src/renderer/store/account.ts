import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import type { AgreementSignItem } from '@/common/login/endpoints';

export const useAccountStore = defineStore('account', () => {
  /** Path of the default avatar, chosen from the user id; shown where the user has no portrait. */
  const userNomalPhoto = ref('');
  /** Agreements that must be signed again; a non-empty list opens the notice. */
  const reSignAgrInfo = shallowRef<AgreementSignItem[]>([]);

  return {
    userNomalPhoto,
    reSignAgrInfo,
    updateUserNomalPhoto(path: string) {
      userNomalPhoto.value = path;
    },
    updateReSignAgrInfo(agreements: AgreementSignItem[]) {
      reSignAgrInfo.value = agreements;
    },
  };
});
