import { ElMessage } from 'element-plus';
import 'element-plus/es/components/message/style/css';

let repeat: ((message: string) => void) | undefined;

/** From now on toasts are told in another place, too, because the window may be away; without one only here. */
export function repeatToasts(elsewhere?: (message: string) => void): void {
  repeat = elsewhere;
}

/** Tells something in passing. A newer one takes the place of what is shown. */
export function toast(message: string, type: 'info' | 'success' | 'warning' | 'error' = 'info', duration = 3000, offset?: number): void {
  repeat?.(message);
  ElMessage.closeAll();
  ElMessage({ message, type, duration, offset, customClass: 'add-friend-message' });
}
