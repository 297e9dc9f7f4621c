import { ref } from 'vue';
import { personalMark } from '../../components/personalMark';

/** A tip that each person can close for good. */
export function useClosableTip() {
  const isShown = ref(false);
  const closed = personalMark('closeDraftTipUserList');
  void closed.isSet().then((isClosed) => (isShown.value = !isClosed));

  async function close(): Promise<void> {
    isShown.value = false;
    await closed.set();
  }
  return { isShown, close };
}
