import { computed, ref } from 'vue';

/** How the connection to the message server stands. */
export function connectionState() {
  /** A login is on its way. */
  const imIsLogining = ref(false);
  /** 1 after a successful login, 0 after a failed one. */
  const imLoginFlag = ref(0);
  /** 1 once a login has ended, either way. */
  const requestIm = ref(0);
  /** Logins that failed in a row. */
  const imConnection = ref(0);

  return {
    imIsLogining,
    imLoginFlag,
    requestIm,
    imConnection,
    /** A login was tried, and there is no connection. */
    isOffline: computed(() => requestIm.value === 1 && imLoginFlag.value === 0),
    changeIMLoginStatus: (isLogining: boolean) => void (imIsLogining.value = isLogining),
    updateImConnection: (failures: number) => void (imConnection.value = failures),
    loginEnded(isConnected: boolean) {
      imLoginFlag.value = isConnected ? 1 : 0;
      requestIm.value = 1;
    },
    clearConnection() {
      imIsLogining.value = false;
      imLoginFlag.value = requestIm.value = imConnection.value = 0;
    },
  };
}
