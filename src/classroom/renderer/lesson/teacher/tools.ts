/*
 * Keeps the list of tools in step with the active language and carries messages both ways between
 * the students and `runtime`. Whatever a tool sends is passed to the students first, and the
 * outcome then goes back as a reply under the ids of the message.
 */
import { onScopeDispose, shallowRef, watch, type Ref } from 'vue';
import { i18n } from '@/langs';
import { runtime } from '@/platform/runtime/renderer';
import { toast } from '@/ui/toast';
import { CLASSROOM_EVENTS, CLASSROOM_MAIN_EVENTS } from '../../../common/messages';
import type { ToolletDescriptor } from '../../../common/toollets';
import { api } from '../../server/api';
import { onClassroomEvent } from '../../server/eventBus';
import type { ImHandler } from '../live/imHandler';
import { insist, whileNewest } from '../live/insist';

/** The list's part for this kind of client. */
const COMPUTER = '2';
/** There is no lesson yet, or no more. */
const NOT_SENT = { code: 1, studentsTotal: 0 };

/** The teaching tools of the open lesson, by their names in the active language, and their way to the students. */
export function useToollets({ sendToolletMessage }: Pick<ImHandler, 'sendToolletMessage'>): Readonly<Ref<readonly ToolletDescriptor[]>> {
  const toolList = shallowRef<readonly ToolletDescriptor[]>([]);

  watch(
    () => i18n.locale,
    async (_now, _before, onCleanup) => {
      // A change of language makes a request that is still running outdated. Without a list the
      // earlier one stays in place.
      const list = await insist(async () => (await api.requestToolletsList(COMPUTER)).data.toolsList, whileNewest(onCleanup));
      if (!list) return;
      toolList.value = list;
      runtime.send(CLASSROOM_MAIN_EVENTS.TOOL_LIST, list);
    },
    { immediate: true },
  );
  onClassroomEvent('Toollet.onTeacherMessage', (message) => runtime.send(CLASSROOM_MAIN_EVENTS.STUDENT_MESSAGE, message));
  for (const end of [
    runtime.on(CLASSROOM_EVENTS.TOOL_FAILED, () => toast(i18n.t('KVT_LiveToollet_OpenFailed'), 'error')),
    runtime.on(CLASSROOM_EVENTS.TOOL_MESSAGE, async (message) => {
      const { channel, meta } = message;
      // A failed send becomes code 1 with 0 students, so the tool gets its reply even then.
      const sent = await sendToolletMessage(message).catch(() => NOT_SENT);
      if (channel === 'Toollet.forceClose') return;
      // `Toollet.forceClose` is sent but not answered. Missing ids become empty strings.
      runtime.send(CLASSROOM_MAIN_EVENTS.TOOL_REPLY, { ...sent, toolId: meta.toolId ?? '', messageId: meta.messageId ?? '' });
    }),
  ]) {
    // Ties both listeners to the calling scope; without it they would outlive the page and answer
    // twice after the next call.
    onScopeDispose(end);
  }
  return toolList;
}
