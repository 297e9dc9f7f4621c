import { onScopeDispose, ref } from 'vue';

/** Whether the computer has a network. */
export function useOnline() {
  const isOnline = ref(navigator.onLine);
  const look = () => (isOnline.value = navigator.onLine);
  for (const event of ['online', 'offline']) {
    addEventListener(event, look);
    onScopeDispose(() => removeEventListener(event, look));
  }
  return isOnline;
}
