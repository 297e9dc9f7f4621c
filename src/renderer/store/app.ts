import { defineStore } from 'pinia';
import { ref } from 'vue';

/** The shell's display flags. */
export const useAppStore = defineStore('app', () => {
  /** The account client module's own sign-in is in use. */
  const loginSDKStatus = ref(false);
  /** The signed-in shell is shown: left menu, maximise button, kept-alive pages. */
  const isShowMenu = ref(false);

  return {
    loginSDKStatus,
    isShowMenu,
    updateLoginSDKStatus(flag: boolean) {
      loginSDKStatus.value = flag;
    },
    updateIsShowMenu(flag: boolean) {
      isShowMenu.value = flag;
    },
  };
});
