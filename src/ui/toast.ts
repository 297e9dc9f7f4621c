import { ElMessage } from 'element-plus';
import 'element-plus/es/components/message/style/css';

/** Tells something in passing. A newer one takes the place of what is shown. */
export function toast(message: string, type: 'info' | 'success' | 'warning' | 'error' = 'info', duration = 3000, offset?: number): void {
  ElMessage.closeAll();
  ElMessage({ message, type, duration, offset, customClass: 'add-friend-message' });
}
