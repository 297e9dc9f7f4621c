import { onScopeDispose, reactive, watch } from 'vue';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';
import { QUESTION_KINDS, type QuestionKind, type ToolletMessage, type ToolletMeta } from '../../../common/toollets';
import { tellError } from '../../components/tell';
import { onClassroomEvent } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';
import type { ImHandler } from '../live/imHandler';

/** `hides`: the questions whose place it takes. `isTimed`: it has a limit of time, and ends with the tool that asks. */
const KINDS: Record<QuestionKind, { hides: readonly QuestionKind[]; isTimed: boolean }> = {
  select: { hides: ['text'], isTimed: true },
  text: { hides: ['select'], isTimed: true },
  file: { hides: ['text', 'select'], isTimed: false },
  link: { hides: ['text', 'select', 'file'], isTimed: false },
};

const timed = QUESTION_KINDS.filter((kind) => KINDS[kind].isTimed);
const isKind = (type: unknown): type is QuestionKind => typeof type === 'string' && Object.hasOwn(KINDS, type);

export interface Question {
  /** That of its answer: sent again, it counts once. */
  id: string;
  meta: ToolletMeta;
  questionId: unknown;
  /** Seconds; those of pictures and links have all the time. */
  left?: number;
  /** Its answer is on the way, and the time stands still. */
  isAnswered: boolean;
}

/** The questions of the tutor's tools, one of a kind at a time. They end with the component that calls this. */
export function createQuestions({ sendToolletMessage }: Pick<ImHandler, 'sendToolletMessage'>) {
  const store = useClassroomStore();
  const open = reactive<Partial<Record<QuestionKind, Question>>>({});

  /** Whoever was away has as much time left as the others. */
  function ask({ meta, data }: ToolletMessage, late: number): void {
    const { type, timeLimit } = meta;
    if (!isKind(type)) return;
    for (const kind of KINDS[type].hides) delete open[kind];
    open[type] = {
      id: crypto.randomUUID(),
      meta,
      questionId: Object(data).questionId,
      left: KINDS[type].isTimed ? Math.max(0, Math.trunc(Number(timeLimit) / 1000 - late) || 0) : undefined,
      isAnswered: false,
    };
  }

  onClassroomEvent('Toollet.onStudentMessage', (message, late) => {
    const { channel, meta } = message;
    if (meta.action === 'open') return ask(message, late);
    if (channel !== 'Toollet.forceClose' && meta.action !== 'close') return undefined;
    for (const kind of timed) delete open[kind];
    return toast(i18n.t('KVT_Toollets_CloseTest'));
  });
  watch(
    () => store.endLiveStatus,
    () => {
      for (const kind of QUESTION_KINDS) delete open[kind];
    },
  );

  const timer = setInterval(() => {
    for (const kind of timed) {
      const question = open[kind];
      if (question?.left && !question.isAnswered) question.left--;
    }
  }, 1000);
  onScopeDispose(() => clearInterval(timer));

  return {
    open,

    close: (kind: QuestionKind) => void delete open[kind],

    /** True once the tutor's tool has it. What couldn't be sent can be sent again. */
    async answer(kind: QuestionKind, answer: Record<string, unknown>): Promise<boolean> {
      const question = open[kind]!;
      const { id, meta, questionId, left } = question;
      if (left === 0) {
        delete open[kind];
        tellError('KVT_Toollets_EndTest');
        return false;
      }
      question.isAnswered = true;
      const message = { channel: 'Toollet.studentInput', meta: { ...meta, to: 'teacher' }, data: { questionId, ...answer } } as const;
      const { code } = await sendToolletMessage(message, id).catch(() => ({ code: -1 }));
      if (code === 0) {
        if (open[kind] === question) delete open[kind];
        toast(i18n.t('KVT_Toollets_Success'), 'success');
        return true;
      }
      question.isAnswered = false;
      // The time it has taken isn't the student's.
      question.left = undefined;
      tellError('KVT_Toollets_Failure');
      return false;
    },
  };
}

export type Questions = ReturnType<typeof createQuestions>;
