import { i18n } from '@/langs';
import { toast } from '@/ui/toast';
import { quietly, SignedOut } from './database';

/** How messaging, contacts and groups tell something in passing. */
export function mesBox(text: string): void {
  toast(text, 'info', 2000);
}

/** For work that the person has started: what fails unexpectedly is told, too. */
export async function openly(work: Promise<unknown>): Promise<void> {
  work.catch((error: unknown) => error instanceof SignedOut || mesBox(i18n.t('OV_create_group_fail')));
  await quietly(work);
}
