import { ElLoading } from 'element-plus';

/** Covers the whole window until the function that it gives is called. */
export function showLoadingMask(): () => void {
  const mask = ElLoading.service({ fullscreen: true, lock: true });
  return () => mask.close();
}
