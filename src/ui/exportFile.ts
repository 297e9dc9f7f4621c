import { MAIN_EVENTS } from '@/common/messages';
import { runtime } from '@/platform/runtime/renderer';

/** Saves bytes as a file where the person says, if they do. What file names can't hold is replaced. */
export async function exportFile(bytes: Uint8Array<ArrayBuffer>, name: string): Promise<void> {
  const address = URL.createObjectURL(new Blob([bytes]));
  const saved = runtime.ask(MAIN_EVENTS.SAVE_AS, address, name.replaceAll(/[\\/:*?"<>|]/g, '_'));
  await saved.finally(() => URL.revokeObjectURL(address));
}
