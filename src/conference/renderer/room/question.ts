import { reactive, ref } from 'vue';
import { scopedLogger } from '@/framework/renderer';

const logger = scopedLogger('question', 'conference');

/** Something that the person agrees to or not. It stays until it is answered; others that come meanwhile are dropped. */
export function createQuestion() {
  const isOpen = ref(false);
  const text = ref('');
  let answered: (agrees: boolean) => void;

  return reactive({
    isOpen,
    text,
    answer(agrees: boolean): void {
      isOpen.value = false;
      answered(agrees);
    },
    /** Nothing: the question was dropped. */
    async ask(asked: string): Promise<boolean | undefined> {
      if (isOpen.value) {
        logger.info('another question is open');
        return undefined;
      }
      text.value = asked;
      isOpen.value = true;
      return new Promise((resolve) => (answered = resolve));
    },
  });
}

export type Question = ReturnType<typeof createQuestion>;
