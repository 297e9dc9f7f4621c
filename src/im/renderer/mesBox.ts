import { toast } from '@/ui/toast';

/** How messaging, contacts and groups tell something in passing. */
export function mesBox(text: string): void {
  toast(text, 'info', 2000);
}
