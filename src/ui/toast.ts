import { ElMessage } from 'element-plus';
import 'element-plus/es/components/message/style/css';
import { onScopeDispose, ref, watch, type Ref } from 'vue';

/** Milliseconds. */
const REPEATED_TIME = 3000;

let repeat: ((message: string) => void) | undefined;

/** What toasts tell while the window is away, to be shown in another place: the newest, or nothing once it could be read. */
export function useRepeatedToast(isAway: () => boolean): Readonly<Ref<string>> {
  const repeated = ref('');
  let timer: ReturnType<typeof setTimeout>;
  const tell = (message: string) => {
    clearTimeout(timer);
    repeated.value = message;
    timer = setTimeout(() => (repeated.value = ''), REPEATED_TIME);
  };
  watch(isAway, (isNow) => (repeat = isNow ? tell : undefined), { flush: 'sync' });
  onScopeDispose(() => {
    clearTimeout(timer);
    repeat = undefined;
  });
  return repeated;
}

/** Tells something in passing. A newer one takes the place of what is shown. */
export function toast(message: string, type: 'info' | 'success' | 'warning' | 'error' = 'info', duration = 3000, offset?: number): void {
  repeat?.(message);
  ElMessage.closeAll();
  ElMessage({ message, type, duration, offset, customClass: 'add-friend-message' });
}
