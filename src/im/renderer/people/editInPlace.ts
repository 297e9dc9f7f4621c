import { nextTick, ref, useTemplateRef } from 'vue';
import { goOnAt } from '@/ui/beginAt';

/**
 * For a text that a press on its `pen` turns into a `field`. Enter and leaving the field save it, unless `save` says that it
 * can't stay so; then it can be mended. While it is being saved, the field takes nothing. Whoever uses the keyboard goes on
 * in the line around the pen: there no key does anything, should they type on, and Tab leads to the pen.
 */
export function useEditInPlace(current: () => string, save: (text: string) => Promise<boolean>) {
  const text = ref('');
  const isEditing = ref(false);
  const isSaving = ref(false);
  const field = useTemplateRef<HTMLElement>('field');
  const pen = useTemplateRef<HTMLElement>('pen');

  async function edit(): Promise<void> {
    text.value = current();
    isEditing.value = true;
    await nextTick();
    field.value?.focus();
  }

  async function close(): Promise<void> {
    isEditing.value = false;
    await nextTick();
    const line = pen.value?.parentElement;
    if (line) line.tabIndex = -1;
    goOnAt(line);
  }

  async function leave(): Promise<void> {
    if (!isEditing.value || isSaving.value) return;
    isSaving.value = true;
    try {
      isEditing.value = !(await save(text.value));
    } finally {
      isSaving.value = false;
    }
    await nextTick();
    goOnAt(field.value);
  }

  async function submit(): Promise<void> {
    await leave();
    if (!isEditing.value) await close();
  }

  return { text, isEditing, isSaving, edit, close, leave, submit };
}
