import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';

const log = scopedLogger('unexpected');

/** Milliseconds in which several failures of one action are told once. */
const PATIENCE = 3000;
let toldAt = -Infinity;

/**
 * Where everything ends that a person has started and that fails for no reason its code knows: logged, and told once. Vue
 * brings here what the handlers and watchers of views throw, also later: they need only give back their promise.
 */
export function unexpected(error: unknown): void {
  // Given up on purpose, such as by signing out.
  if (Object(error).name === 'AbortError') return;
  log.error('Failed:', error);
  if (performance.now() - toldAt < PATIENCE) return;
  toldAt = performance.now();
  toast(i18n.t('OV_create_group_fail'), 'error', PATIENCE);
}
