import { defineStore } from 'pinia';
import { shallowRef } from 'vue';
import type { AgreementSignItem } from '@/common/login/endpoints';

export const useAccountStore = defineStore('account', () => {
  /** Agreements that must be signed again; a non-empty list opens the notice. */
  const reSignAgrInfo = shallowRef<AgreementSignItem[]>([]);

  return {
    reSignAgrInfo,
    updateReSignAgrInfo(agreements: AgreementSignItem[]) {
      reSignAgrInfo.value = agreements;
    },
  };
});
